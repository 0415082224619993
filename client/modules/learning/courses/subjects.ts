/** The subjects that staff write or a student learns: as the server tells them, and as the device keeps them. */
import { readColour, readSessionDays } from '../../../../contract/services/courses.ts';
import { account, isStudent } from '../../../frame/session.ts';
import { store } from '../../../kit/draw.ts';
import type { CallOptions } from '../../../remote/remote.ts';
import { type KeptRow, keepLists, readLists } from '../cache.ts';
import { createKeptReading } from '../reading.ts';
import { learnRight } from '../rights.ts';
import { courses } from './server.ts';

export interface Subject {
  id: string;
  /** Names it in calls. */
  key: string;
  name: string;
  colour: string;
  /** Chapters, files, videos */
  counts: readonly number[];
  classes: string;
  authors: string;
}

const toKept = ({ id, key, name, colour, counts, classes, authors }: Subject): KeptRow => ({
  id,
  key,
  parts: [name, colour, ...counts],
  classes,
  authors,
});
async function kept(): Promise<Subject[] | undefined> {
  const found = await readLists('-1', ['SUB']);
  return found?.SUB?.map(({ id, key, parts: [name = '', colour = '', ...counts], classes = '', authors = '' }) => ({
    id,
    key,
    name,
    colour,
    counts: counts.map(Number),
    classes,
    authors,
  }));
}

/** The classes in their order at school, as the server last told it. */
let order: readonly string[] = [];
export const classOrder = () => order;
async function fetchWritten(options: CallOptions): Promise<Subject[]> {
  const { subjects, classes, manages } = await courses.subjects({}, options);
  learnRight(manages);
  order = classes.map(({ name }) => name);
  return subjects.map(({ id, key, name, colour, classes, authors, chapters, files, videos }) => ({
    id: String(id),
    key,
    name,
    colour: readColour(colour),
    counts: [chapters, files, videos],
    classes,
    authors,
  }));
}

let session = '';
/** First and last day of the academic session; nothing before the server has told them, or where there is none. */
export const sessionDates = () => readSessionDays(session);

let asks = true;
/** Whether the institute wants questions about lessons from its students. */
export const mayAsk = () => asks;

/** One tile for each subject. The class stands with it where there is only one in which the student has it. */
async function fetchStudied(options: CallOptions): Promise<Subject[]> {
  const reply = await courses.studiedSubjects({}, options);
  session = reply.session ?? '';
  asks = reply.asks;
  const found = new Map<string, Subject>();
  for (const { id: subId, key, name, colour, className, sectionName, chapters, files, videos } of reply.subjects) {
    const id = String(subId);
    const classes = found.has(id) ? '' : [className, sectionName].filter(Boolean).join('-');
    found.set(id, { id, key, name, colour, counts: [chapters, files, videos], classes, authors: '' });
  }
  return [...found.values()];
}

/** As students read it, "Science (7-B)". */
export const titleOf = ({ name, classes }: Subject) => (classes ? `${name} (${classes})` : name);

export const subjects = createKeptReading<readonly Subject[]>('subjects');
/** A student's class as others read it, "7-B": of several courses the one that learns the subject of this name. */
export const classIn = (subject: string) =>
  subjects.value?.find(({ name }) => name === subject)?.classes ||
  [account.className, account.sectionName].filter(Boolean).join('-');
/** What the list on the home is narrowed to. */
export const narrowed = store({ search: '', class: '' });
export const showAll = () => {
  Object.assign(narrowed, { search: '', class: '' });
};
/** Loads them anew; search and filter begin again, as they show. */
export function loadSubjects() {
  showAll();
  return subjects.value
    ? subjects.refresh()
    : subjects.open({
        fetch: isStudent ? fetchStudied : fetchWritten,
        keep: list => keepLists('-1', { SUB: list.map(toKept) }),
        kept,
      });
}
/** Tries once more when there is nothing to show. */
export const loadMissing = () => subjects.missing && subjects.refresh();

/** After something in one of them changed. */
export const refreshSubjects = () => subjects.refresh();
