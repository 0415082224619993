/**
 * The entries of the home: every screen that can be opened from it, with the right that an account needs. The one table
 * serves students, staff and administrators of schools and coaching institutes. The code refers to an entry by its name,
 * as `addNotice`; people see its label.
 */
import type { TemplateResult } from 'lit-html';
import { type OrgType, orgTypes } from '../../../contract/records.ts';
import { type Right, websiteEditors } from '../../../contract/rights.ts';
import { account, isSchool } from '../../frame/session.ts';
import { tell } from '../../frame/shell.ts';
import type { IconName } from '../../kit/icons.ts';
import { type MenuItem, showMenu } from '../../kit/screens.ts';
import type { MenuEntry } from '../../kit/side-menu.ts';
import { driveView } from './drive/drive.ts';
import { leaveFolder } from './drive/open-folder.ts';
import { feedView, homeworkView } from './feed/feed.ts';
import { type Figure, may } from './institute.ts';
import { setWayFinder } from './ways.ts';

const { school, coaching } = orgTypes;

interface EntryBase {
  label: string;
  /** The right that an account needs. Of several rights, one is enough. */
  right: Right | readonly Right[];
  /** The kind of institute that has the entry. Without it both kinds do. */
  only?: OrgType;
}
/** A number at the top of the home, with its label below it. With `open` a tap leads to what the number counts. */
export interface CounterEntry extends EntryBase {
  place: 'counter';
  figure: Figure;
  /** The number is an amount of money. Schools see it shortened, as "1.2 L". */
  money?: boolean;
  open?(): unknown;
}
/** A button of the quick-add bar, or a row under "More". */
export interface ActionEntry<Place = 'add' | 'more'> extends EntryBase {
  place: Place;
  open(): unknown;
  /** A line below the label, for an entry whose label alone would mislead. */
  note?: string;
  /** The label in the side menu of a wide window, if it differs from `label`. */
  menuLabel?: string;
  /** The screens of an entry that has several. The side menu lists them, while `open` asks which one to open. */
  entries?: readonly MenuEntry[];
}
/** An icon button beside the title of the home. */
export interface HeadingEntry extends EntryBase {
  place: 'heading';
  icon: IconName;
  open(): unknown;
}
/** A tab of the home. It shows its `view`, or opens a screen. */
export interface TabEntry extends EntryBase {
  place: 'tab';
  view?(): TemplateResult;
  /** Returns to where the `view` begins, as a click in the side menu does. */
  restart?(): unknown;
  open?(): unknown;
}
type Entry = HeadingEntry | CounterEntry | ActionEntry<'add'> | ActionEntry<'more'> | TabEntry;

const openLedger = (type: 'earning' | 'expense') => async () => (await import('./ledger/ledger.ts')).showToday(type);

/**
 * One entry for several screens: a phone asks which one to open, and the side menu of a wide window lists them.
 * `inMenu` is for a group whose screens people know in another order in the side menu.
 */
const screenGroup = (label: string, items: Record<string, MenuItem>, inMenu = items) => ({
  label,
  open: () => showMenu(Object.values(items), label),
  entries: Object.entries(inMenu).map(([name, { label, run }]) => ({ name, label, open: run })),
});
const loadClasses = () => import('./classes/classes.ts');
const loadMeetings = () => import('./meetings/meetings.ts');
const setUpScreens = {
  classes: { label: 'Class', run: async () => (await loadClasses()).showClasses() },
  subjects: { label: 'Subject', run: async () => (await loadClasses()).showSubjects() },
  sections: { label: 'Section', run: async () => (await loadClasses()).showSections() },
};

const entries = {
  search: {
    place: 'heading',
    label: 'Search',
    icon: 'search',
    right: 'search',
    only: school,
    open: async () => (await import('./people/search.ts')).searchPeople(),
  },

  batches: {
    place: 'counter',
    label: 'Batch',
    right: 'batches',
    figure: 'sections',
    only: coaching,
    open: async () => (await import('./batches/batches.ts')).showBatches(),
  },
  students: {
    place: 'counter',
    label: 'Student',
    right: 'students',
    figure: 'students',
    open: async () => (await import('./people/students.ts')).showStudents(),
  },
  staff: {
    place: 'counter',
    label: 'Staff',
    right: 'colleagues',
    figure: 'staff',
    open: async () => (await import('./people/staff.ts')).showStaff(),
  },
  dues: {
    place: 'counter',
    label: 'Dues',
    right: 'dues',
    figure: 'dues',
    money: true,
    open: async () => (await import('./fees/dues.ts')).showDues(),
  },
  enquiries: {
    place: 'counter',
    label: 'Enquiry',
    right: 'enquiries',
    figure: 'enquiries',
    open: async () => (await import('./enquiries/enquiries.ts')).showEnquiries(),
  },
  earnings: {
    place: 'counter',
    label: 'Earning',
    right: 'earnings',
    figure: 'earning',
    money: true,
    open: openLedger('earning'),
  },
  expenses: {
    place: 'counter',
    label: 'Expense',
    right: 'expenses',
    figure: 'expense',
    money: true,
    open: openLedger('expense'),
  },
  sms: {
    place: 'counter',
    label: 'SMS',
    right: 'sentSms',
    figure: 'sms',
    open: async () => (await import('./messages/track.ts')).showTrack(),
  },
  logins: {
    place: 'counter',
    label: 'Logins',
    right: 'admin',
    figure: 'logins',
    only: school,
    open: async () => (await import('./logins/logins.ts')).showLogins(),
  },

  addEnquiry: {
    place: 'add',
    label: 'Enquiry',
    right: 'addEnquiry',
    open: async () => (await import('./enquiries/adding.ts')).addEnquiry(),
  },
  addStudent: {
    place: 'add',
    label: 'Student',
    right: 'addStudent',
    open: async () => (await import('./people/admission.ts')).admitStudent(),
  },
  addFee: {
    place: 'add',
    label: 'Fee',
    right: 'addFee',
    open: async () => (await import('./fees/collection.ts')).collectFees(),
  },
  addBooking: {
    place: 'add',
    label: 'Finance',
    right: 'addBooking',
    open: async () => (await import('./ledger/booking.ts')).addBooking(),
  },
  addNotice: {
    place: 'add',
    label: 'Notice',
    right: 'addNotice',
    open: async () => (await import('./notices/notices.ts')).writeNotice(),
  },
  addSms: {
    place: 'add',
    label: 'SMS',
    right: 'addSms',
    only: coaching,
    open: async () => (await import('./messages/compose.ts')).composeSms(),
  },
  addBatch: {
    place: 'add',
    label: 'Batch',
    right: 'addBatch',
    only: coaching,
    open: async () => (await import('./batches/batches.ts')).chooseCourseForNewBatch(),
  },

  activity: { place: 'tab', label: 'Activity', right: 'anyone', view: feedView },
  homework: { place: 'tab', label: 'Homework', right: 'student', only: school, view: homeworkView },
  drive: { place: 'tab', label: 'Drive', right: 'anyone', only: school, view: driveView, restart: leaveFolder },
  slots: {
    place: 'tab',
    label: 'Slots',
    right: 'anyone',
    only: coaching,
    open: async () => (await import('./timetable/slots.ts')).showSlots(),
  },

  classWork: {
    place: 'more',
    label: 'Attendance, homework, marks',
    note: 'In the chat, beside each class',
    right: 'staff',
    open: () => tell('openModule', 'Chat'),
  },
  ownLeave: {
    place: 'more',
    label: 'Leave Application',
    right: 'student',
    open: async () => (await import('./leave/leave.ts')).showOwnLeave(),
  },
  calendar: {
    place: 'more',
    label: 'Calendar',
    right: 'calendar',
    only: school,
    open: async () => (await import('./calendar/calendar.ts')).showCalendar(),
  },
  promotion: {
    place: 'more',
    label: 'Promote Students',
    right: 'promotion',
    only: school,
    open: async () => (await import('./sessions/next-class.ts')).showNextClass(),
  },
  meetings: {
    place: 'more',
    right: 'meetings',
    only: school,
    ...screenGroup('PTM', {
      areas: { label: 'Area', run: async () => (await loadMeetings()).showAreas() },
      cycles: { label: 'Cycle', run: async () => (await loadMeetings()).showCycles() },
    }),
  },
  sessions: {
    place: 'more',
    label: 'Session',
    right: 'sessions',
    only: school,
    open: async () => (await import('./sessions/sessions.ts')).showSessions(),
  },
  setUp: {
    place: 'more',
    right: 'setUp',
    only: school,
    menuLabel: 'Setup',
    ...screenGroup('Set up', setUpScreens, {
      classes: setUpScreens.classes,
      sections: setUpScreens.sections,
      subjects: setUpScreens.subjects,
    }),
  },
  profile: {
    place: 'more',
    label: 'Profile',
    right: 'anyone',
    open: async () => (await import('./people/own-profile.ts')).showOwnProfile(),
  },
  branches: {
    place: 'more',
    label: 'Branch',
    right: 'branches',
    only: coaching,
    open: async () => (await import('./branches/branches.ts')).showBranches(),
  },
  courses: {
    place: 'more',
    label: 'Course',
    right: 'courses',
    only: coaching,
    open: async () => (await import('./classes/classes.ts')).showClasses(),
  },
  receipts: {
    place: 'more',
    label: isSchool ? 'Fee Summary' : 'Fee Receipt',
    right: 'student',
    open: async () => (await import('./fees/receipts.ts')).showReceipts(),
  },
  routes: {
    place: 'more',
    label: 'Vehicle Tracking',
    right: 'buses',
    only: school,
    open: async () => (await import('./routes/routes.ts')).showRoutes(),
  },
  suggestionBox: {
    place: 'more',
    label: 'Suggestion Box',
    right: 'student',
    open: async () => (await import('./suggestions/box.ts')).openSuggestionBox(),
  },
  ownResults: {
    place: 'more',
    label: 'Exam',
    right: 'student',
    open: async () => (await import('./results/results.ts')).showOwnResults(),
  },
  ownMeetings: {
    place: 'more',
    label: 'PTM',
    right: 'student',
    open: async () => (await import('./results/results.ts')).showOwnMeetings(),
  },
  notices: {
    place: 'more',
    label: 'Notice',
    right: 'notices',
    open: async () => (await import('./notices/notices.ts')).showNotices(),
  },
  finance: {
    place: 'more',
    right: 'finance',
    ...screenGroup('Finance', {
      monthly: { label: 'Monthly', run: async () => (await import('./ledger/ledger.ts')).showMonth() },
      ...(!isSchool && {
        batches: { label: 'Batch Wise', run: async () => (await import('./fees/batch-income.ts')).chooseBatchIncome() },
      }),
      deletion: {
        label: 'Delete',
        danger: true,
        run: async () => (await import('./ledger/deletion.ts')).showDeletion(),
      },
    }),
  },
  suggestions: {
    place: 'more',
    label: 'Suggestion',
    right: 'suggestions',
    open: async () => (await import('./suggestions/suggestions.ts')).showSuggestions(),
  },
  website: {
    place: 'more',
    label: 'Website',
    right: websiteEditors,
    only: school,
    open: async () => (await import('../website/website.ts')).showWebsite(),
  },
  checkIn: {
    place: 'more',
    label: 'Smart Attendance',
    note: 'Where and when staff check in',
    right: 'admin',
    only: school,
    open: async () => (await import('./check-in/check-in.ts')).showCheckIn(),
  },
} satisfies Record<string, Entry>;

export type EntryName = keyof typeof entries;
type NamedEntry<E = Entry> = E & { name: EntryName };
const allEntries = Object.entries<Entry>(entries).map(([name, entry]) => ({ ...entry, name }) as NamedEntry);
/** Whether this kind of institute has an entry, and the account has the right to it. */
const isShown = ({ only, right }: Entry) => (!only || only === account.type) && may(right);

/** The entries that this account sees in one place of its home, as "more". */
export const shownEntries = <Place extends Entry['place']>(place: Place) =>
  allEntries.filter(entry => entry.place === place && isShown(entry)) as NamedEntry<Extract<Entry, { place: Place }>>[];

// Other screens open an entry by its name: `wayTo('addStudent')`.
setWayFinder(name => (isShown(entries[name]) ? (entries[name] as Entry).open : undefined));
