/**
 * Everything that the home leads to, and the right that shows it: one table for students, staff and administrators of
 * schools and coaching institutes. A new screen is a new row.
 */
import type { TemplateResult } from 'lit-html';
import type { OrgType } from '../../../contract/records.ts';
import { type Right, websiteEditors } from '../../../contract/rights.ts';
import { account, isSchool } from '../../frame/session.ts';
import type { IconName } from '../../kit/icons.ts';
import { type MenuItem, showMenu } from '../../kit/screens.ts';
import type { MenuEntry } from '../../kit/side-menu.ts';
import { driveView } from './drive/drive.ts';
import { feedView, homeworkView } from './feed/feed.ts';
import { type Figure, may } from './institute.ts';

interface Common {
  label: string;
  right: Right | readonly Right[];
  /** Shown in this kind of institute alone. */
  only?: OrgType;
}
/** A number over its label; it can lead to what it counts. */
export interface CounterEntry extends Common {
  place: 'counter';
  figure: Figure;
  /** An amount, which schools see shortened. */
  money?: boolean;
  open?(): unknown;
}
/** A button of the quick-add bar, or a row under "More". */
export interface ActionEntry extends Common {
  place: 'add' | 'more';
  open(): unknown;
  /** Another name for it in the menu of a wide window. */
  menu?: string;
  /** What `open` lets choose from. */
  entries?: readonly MenuEntry[];
}
/** A drawing beside the title. */
export interface HeadingEntry extends Common {
  place: 'heading';
  icon: IconName;
  open(): unknown;
}
/** A tab shows its view, or opens a screen. */
export interface TabEntry extends Common {
  place: 'tab';
  view?(): TemplateResult;
  open?(): unknown;
}
type Entry = HeadingEntry | CounterEntry | ActionEntry | TabEntry;

const ledger = (type: 'Earning' | 'Expense') => async () => (await import('./ledger/ledger.ts')).showToday(type);

/** Several screens behind one name: a phone asks which, a menu with more room shows them. */
const several = (label: string, items: readonly MenuItem[]) => ({
  label,
  open: () => showMenu(items, label),
  entries: items.map(({ label, run }) => ({ label, open: run })),
});
const classes = () => import('./classes/classes.ts');
const meetings = () => import('./meetings/meetings.ts');
const setUp = several('Set up', [
  { label: 'Class', run: async () => (await classes()).showClasses() },
  { label: 'Subject', run: async () => (await classes()).showSubjects() },
  { label: 'Section', run: async () => (await classes()).showSections() },
]);
export const chooseSetUp = setUp.open;

const entries: Entry[] = [
  {
    place: 'heading',
    label: 'Search',
    icon: 'search',
    right: 'mnMnu_36',
    only: 'S',
    open: async () => (await import('./people/search.ts')).searchPeople(),
  },

  {
    place: 'counter',
    label: 'Batch',
    right: 'mnMnu_1',
    figure: 'sections',
    only: 'C',
    open: async () => (await import('./batches/batches.ts')).showBatches(),
  },
  {
    place: 'counter',
    label: 'Student',
    right: 'mnMnu_2',
    figure: 'students',
    open: async () => (await import('./people/students.ts')).showStudents(),
  },
  {
    place: 'counter',
    label: 'Staff',
    right: 'mnMnu_3',
    figure: 'staff',
    open: async () => (await import('./people/staff.ts')).showStaff(),
  },
  {
    place: 'counter',
    label: 'Dues',
    right: 'mnMnu_4',
    figure: 'dues',
    money: true,
    open: async () => (await import('./fees/dues.ts')).showDues(),
  },
  {
    place: 'counter',
    label: 'Enquiry',
    right: 'mnMnu_5',
    figure: 'enquiries',
    open: async () => (await import('./enquiries/enquiries.ts')).showEnquiries(),
  },
  { place: 'counter', label: 'Earning', right: 'mnMnu_6', figure: 'earning', money: true, open: ledger('Earning') },
  { place: 'counter', label: 'Expense', right: 'mnMnu_7', figure: 'expense', money: true, open: ledger('Expense') },
  {
    place: 'counter',
    label: 'SMS',
    right: 'mnMnu_8',
    figure: 'sms',
    open: async () => (await import('./messages/track.ts')).showTrack(),
  },
  {
    place: 'counter',
    label: 'Logins',
    right: 'admin',
    figure: 'logins',
    only: 'S',
    open: async () => (await import('./logins/logins.ts')).showLogins(),
  },

  {
    place: 'add',
    label: 'Enquiry',
    right: 'mnMnu_9',
    open: async () => (await import('./enquiries/adding.ts')).addEnquiry(),
  },
  {
    place: 'add',
    label: 'Student',
    right: 'mnMnu_10',
    open: async () => (await import('./people/admission.ts')).admitStudent(),
  },
  {
    place: 'add',
    label: 'Fee',
    right: 'mnMnu_16',
    open: async () => (await import('./fees/collection.ts')).collectFees(),
  },
  {
    place: 'add',
    label: 'Finance',
    right: 'mnMnu_18',
    open: async () => (await import('./ledger/booking.ts')).addBooking(),
  },
  {
    place: 'add',
    label: 'Notice',
    right: 'mnMnu_17',
    open: async () => (await import('./notices/notices.ts')).writeNotice(),
  },
  {
    place: 'add',
    label: 'SMS',
    right: 'mnMnu_15',
    only: 'C',
    open: async () => (await import('./messages/compose.ts')).composeSms(),
  },
  {
    place: 'add',
    label: 'Batch',
    right: 'mnMnu_12',
    only: 'C',
    open: async () => (await import('./batches/batches.ts')).chooseCourse(),
  },

  { place: 'tab', label: 'Activity', right: 'anyone', view: feedView },
  { place: 'tab', label: 'Homework', right: 'student', only: 'S', view: homeworkView },
  { place: 'tab', label: 'Drive', right: 'anyone', only: 'S', view: driveView },
  {
    place: 'tab',
    label: 'Slots',
    right: 'anyone',
    only: 'C',
    open: async () => (await import('./timetable/slots.ts')).showSlots(),
  },

  {
    place: 'more',
    label: 'Calendar',
    right: 'mnMnu_35',
    only: 'S',
    open: async () => (await import('./calendar/calendar.ts')).showCalendar(),
  },
  {
    place: 'more',
    label: 'Promote Students',
    right: 'mnMnu_34',
    only: 'S',
    open: async () => (await import('./sessions/next-class.ts')).promoteStudents(),
  },
  {
    place: 'more',
    right: 'mnMnu_33_1',
    only: 'S',
    ...several('PTM', [
      { label: 'Area', run: async () => (await meetings()).showAreas() },
      { label: 'Cycle', run: async () => (await meetings()).showCycles() },
    ]),
  },
  {
    place: 'more',
    label: 'Session',
    right: 'mnMnu_29',
    only: 'S',
    open: async () => (await import('./sessions/sessions.ts')).showSessions(),
  },
  { place: 'more', right: 'mnMnu_20_1', only: 'S', menu: 'Setup', ...setUp },
  {
    place: 'more',
    label: 'Profile',
    right: 'anyone',
    open: async () => (await import('./people/own-profile.ts')).showOwnProfile(),
  },
  {
    place: 'more',
    label: 'Branch',
    right: 'mnMnu_19',
    only: 'C',
    open: async () => (await import('./branches/branches.ts')).showBranches(),
  },
  {
    place: 'more',
    label: 'Course',
    right: 'mnMnu_20',
    only: 'C',
    open: async () => (await import('./classes/classes.ts')).showClasses(),
  },
  {
    place: 'more',
    label: isSchool ? 'Fee Summary' : 'Fee Receipt',
    right: 'student',
    open: async () => (await import('./fees/receipts.ts')).showReceipts(),
  },
  {
    place: 'more',
    label: 'Vehicle Tracking',
    right: 'chlTrkBtn',
    only: 'S',
    open: async () => (await import('./routes/routes.ts')).showRoutes(),
  },
  {
    place: 'more',
    label: 'Suggestion Box',
    right: 'student',
    open: async () => (await import('./suggestions/box.ts')).openSuggestionBox(),
  },
  {
    place: 'more',
    label: 'Exam',
    right: 'student',
    open: async () => (await import('./results/results.ts')).showOwnResults(),
  },
  {
    place: 'more',
    label: 'PTM',
    right: 'student',
    open: async () => (await import('./results/results.ts')).showOwnMeetings(),
  },
  {
    place: 'more',
    label: 'Notice',
    right: 'mnMnu_21',
    open: async () => (await import('./notices/notices.ts')).showNotices(),
  },
  {
    place: 'more',
    right: 'mnMnu_23',
    ...several('Finance', [
      { label: 'Monthly', run: async () => (await import('./ledger/ledger.ts')).showMonth() },
      ...(isSchool
        ? []
        : [{ label: 'Batch Wise', run: async () => (await import('./fees/collections.ts')).chooseCollections() }]),
      { label: 'Delete', danger: true, run: async () => (await import('./ledger/deletion.ts')).deleteRecords() },
    ]),
  },
  {
    place: 'more',
    label: 'Suggestion',
    right: 'mnMnu_24',
    open: async () => (await import('./suggestions/suggestions.ts')).showSuggestions(),
  },
  {
    place: 'more',
    label: 'Website',
    right: websiteEditors,
    only: 'S',
    open: async () => (await import('../website/website.ts')).showWebsite(),
  },
  {
    place: 'more',
    label: 'Smart Attendance',
    right: 'admin',
    only: 'S',
    open: async () => (await import('./attendance/check-in.ts')).showCheckIn(),
  },
  {
    place: 'more',
    label: 'Leave Application',
    right: 'student',
    open: async () => (await import('./leave/leave.ts')).showOwnLeave(),
  },
];

/** What this account finds in one place of its home. */
export const shown = <Place extends Entry['place']>(place: Place) =>
  entries.filter(
    (entry): entry is Extract<Entry, { place: Place }> =>
      entry.place === place && (entry.only ?? account.type) === account.type && may(entry.right),
  );
