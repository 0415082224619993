/**
 * Everything that the home leads to, and the right that shows it: one table for students, staff and administrators of
 * schools and coaching institutes. A new screen is a new row.
 */
import type { TemplateResult } from 'lit-html';
import type { OrgType } from '../../../contract/records.ts';
import { account } from '../../frame/session.ts';
import { driveView } from './drive.ts';
import { feedView, homeworkView } from './feed.ts';
import { type Counter, may } from './office.ts';

interface Common {
  label: string;
  /** "everyone", "student", or a token of the access string; administrators hold every token. */
  right: string;
  /** Shown in this kind of institute alone. */
  only?: OrgType;
}
/** A number over its label; it can lead to what it counts. */
export interface CounterEntry extends Common {
  place: 'counter';
  figure: Counter;
  /** An amount, which schools see shortened. */
  money?: boolean;
  open?(): unknown;
}
/** A button of the quick-add bar, or a row under "More". */
export interface ActionEntry extends Common {
  place: 'add' | 'more';
  open(): unknown;
}
/** A tab shows its view, or opens a screen. */
export interface TabEntry extends Common {
  place: 'tab';
  view?(): TemplateResult;
  open?(): unknown;
}
type Entry = CounterEntry | ActionEntry | TabEntry;

const entries: Entry[] = [
  { place: 'counter', label: 'Batch', right: 'mnMnu_1', figure: 'sections', only: 'C' },
  { place: 'counter', label: 'Student', right: 'mnMnu_2', figure: 'students' },
  { place: 'counter', label: 'Staff', right: 'mnMnu_3', figure: 'staff' },
  { place: 'counter', label: 'Dues', right: 'mnMnu_4', figure: 'dues', money: true },
  { place: 'counter', label: 'Enquiry', right: 'mnMnu_5', figure: 'enquiries' },
  { place: 'counter', label: 'Earning', right: 'mnMnu_6', figure: 'earning', money: true },
  { place: 'counter', label: 'Expense', right: 'mnMnu_7', figure: 'expense', money: true },
  { place: 'counter', label: 'SMS', right: 'mnMnu_8', figure: 'sms' },
  { place: 'counter', label: 'Logins', right: 'mnMnu_37', figure: 'logins', only: 'S' },

  { place: 'add', label: 'Notice', right: 'mnMnu_17', open: async () => (await import('./notices.ts')).writeNotice() },

  { place: 'tab', label: 'Activity', right: 'everyone', view: feedView },
  { place: 'tab', label: 'Homework', right: 'student', only: 'S', view: homeworkView },
  { place: 'tab', label: 'Drive', right: 'everyone', only: 'S', view: driveView },
  {
    place: 'tab',
    label: 'Slots',
    right: 'everyone',
    only: 'C',
    open: async () => (await import('./slots.ts')).showSlots(),
  },

  {
    place: 'more',
    label: 'Branch',
    right: 'mnMnu_19',
    only: 'C',
    open: async () => (await import('./branches.ts')).showBranches(),
  },
  { place: 'more', label: 'Notice', right: 'mnMnu_21', open: async () => (await import('./notices.ts')).showNotices() },
];

/** What this account finds in one place of its home. */
export const shown = <Place extends Entry['place']>(place: Place) =>
  entries.filter(
    (entry): entry is Extract<Entry, { place: Place }> =>
      entry.place === place && (entry.only ?? account.otype) === account.otype && may(entry.right),
  );
