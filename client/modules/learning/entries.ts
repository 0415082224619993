/**
 * What the home, a subject, a chapter and a batch offer, and the right that shows it: one table for students and staff
 * of schools and coaching institutes. A new screen is a new row; what it shows loads when it is needed.
 */
import type { TemplateResult } from 'lit-html';
import type { OrgType } from '../../../contract/records.ts';
import type { Right } from '../../../contract/rights.ts';
import { account } from '../../frame/session.ts';
import type { OpenBatch } from './courses/batches.ts';
import type { OpenSubject } from './courses/chapters.ts';
import type { OpenLesson } from './courses/lesson.ts';
import { showSubjects } from './courses/subjects.ts';
import type { Stats } from './home/stats.ts';
import { may } from './rights.ts';

interface Common {
  label: string;
  right: Right | readonly Right[];
  /** Shown in this kind of institute alone. */
  only?: OrgType;
}
/** Two figures on top of the home, which lead to what they count. */
export interface CounterEntry extends Common {
  place: 'counter';
  figures(stats: Stats): readonly string[];
  open(): unknown;
}
/** A row under "More". */
export interface MoreEntry extends Common {
  place: 'more';
  open(): unknown;
}
/** What is open where a tab stands. */
export interface Places {
  home: undefined;
  /** Beside a subject's chapters. */
  subject: OpenSubject;
  /** Of a chapter or a topic: `lesson.reply` has all that the server sent about it. */
  lesson: OpenLesson;
  /** Beside the chapters that a batch takes of a subject. */
  batch: OpenBatch;
}
export type View<Place extends keyof Places> = (open: Places[Place]) => TemplateResult;
export interface TabEntry<Place extends keyof Places = keyof Places> extends Common {
  place: Place;
  load(): Promise<View<Place>>;
}
type AnyTab = { [Place in keyof Places]: TabEntry<Place> }[keyof Places];
type Entry = CounterEntry | MoreEntry | AnyTab;

const entries: Entry[] = [
  {
    place: 'counter',
    label: 'Q&A',
    right: 'staff',
    figures: ({ grdList: [questions] }) => [`${questions?.pending ?? 0} Pending`, `${questions?.open ?? 0} Open`],
    open: async () => (await import('./questions/open.ts')).showOpenQuestions(),
  },

  {
    place: 'counter',
    label: 'Assignment',
    right: 'anyone',
    figures: ({ subLst: [assignments] }) => [`${assignments?.active ?? 0} Active`, `${assignments?.total ?? 0} Total`],
    open: async () =>
      may('student')
        ? (await import('./assignments/given.ts')).showGiven()
        : (await import('./assignments/handed-out.ts')).showHandedOut(),
  },
  {
    place: 'counter',
    label: 'Assessment',
    right: 'staff',
    figures({ schRes }) {
      const count = (state: string) => schRes.find(one => one.state === state)?.count ?? 0;
      return [`${count('D')} Draft`, `${count('P')} Published`];
    },
    open: async () => (await import('./exams/written.ts')).showWritten(),
  },

  {
    place: 'counter',
    label: 'Assessment',
    right: 'student',
    figures: ({ schRes }) => [`${schRes.at(-1)?.count ?? 0} Active`, `${schRes.at(-1)?.state ?? 0} Total`],
    open: async () => (await import('./exams/given.ts')).showGivenExams(),
  },

  { place: 'home', label: 'Subject', right: 'anyone', load: async () => showSubjects() },
  {
    place: 'home',
    label: 'Batch',
    right: 'staff',
    only: 'C',
    load: async () => (await import('./courses/batches.ts')).loadBatches(),
  },
  { place: 'home', label: 'More', right: 'admin', load: async () => (await import('./home/more.ts')).moreView },
  {
    place: 'more',
    label: 'Import',
    right: 'admin',
    open: async () => (await import('./courses/import.ts')).showImport(),
  },

  {
    place: 'subject',
    label: 'Chapter',
    right: 'anyone',
    load: async () => (await import('./courses/chapters.ts')).chaptersView,
  },
  {
    place: 'subject',
    label: 'Assessment',
    right: 'staff',
    only: 'C',
    load: async () => (await import('./tests/written.ts')).writtenTests,
  },
  {
    place: 'subject',
    label: 'Assesment',
    right: 'student',
    only: 'C',
    load: async () => (await import('./tests/given.ts')).givenView,
  },

  {
    place: 'lesson',
    label: 'Summary',
    right: 'anyone',
    load: async () => (await import('./courses/summaries.ts')).summariesView,
  },
  {
    place: 'lesson',
    label: 'Files',
    right: 'anyone',
    load: async () => (await import('./courses/files.ts')).filesView,
  },
  {
    place: 'lesson',
    label: 'Video',
    right: 'anyone',
    load: async () => (await import('./courses/videos.ts')).videosView,
  },
  {
    place: 'lesson',
    label: 'Q&A',
    right: 'anyone',
    load: async () => (await import('./questions/lesson.ts')).questionsView,
  },

  {
    place: 'batch',
    label: 'Chapter',
    right: 'staff',
    load: async () => (await import('./courses/batches.ts')).takenView,
  },
  {
    place: 'batch',
    label: 'Assessment',
    right: 'staff',
    only: 'C',
    load: async () => (await import('./tests/scheduled.ts')).scheduledTests,
  },
];

/** What this account finds in one place. */
export const shown = <Place extends Entry['place']>(place: Place) =>
  entries.filter(
    (entry): entry is Extract<Entry, { place: Place }> =>
      entry.place === place && (entry.only ?? account.otype) === account.otype && may(entry.right),
  );
