/** The subjects that staff write or a student learns: as the server tells them, and as the device keeps them. */
import { readColour, readSessionDays } from '../../../../contract/services/courses.ts';
import { account, isStudent } from '../../../frame/session.ts';
import { store } from '../../../kit/draw.ts';
import type { CallOptions } from '../../../remote/remote.ts';
import { type KeptRow, keepLists, readLists } from '../cache.ts';
import { createKeptReading } from '../reading.ts';
import { setManagesCourses } from '../rights.ts';
import { courses } from './server.ts';

export interface Subject {
  id: string;
  /** Names it in calls. */
  key: string;
  name: string;
  colour: string;
  chapters: number;
  files: number;
  videos: number;
  /** For staff the names of classes and authors, each escaped and joined by ",". For students their class, "7-B". */
  classes: string;
  authors: string;
}

/** Lists are kept with what they belong to: subjects belong to nothing. */
const ofHome = '-1';
const toKeptRow = ({ id, key, name, colour, chapters, files, videos, classes, authors }: Subject): KeptRow => ({
  id,
  key,
  parts: [name, colour, chapters, files, videos],
  classes,
  authors,
});
async function readKept(): Promise<Subject[] | undefined> {
  const found = await readLists(ofHome, ['SUB']);
  return found?.SUB?.map(({ id, key, parts, classes = '', authors = '' }) => {
    const [name = '', colour = '', chapters, files, videos] = parts;
    return {
      id,
      key,
      name,
      colour,
      chapters: Number(chapters),
      files: Number(files),
      videos: Number(videos),
      classes,
      authors,
    };
  });
}

/** The classes in their order at school, as the server last told it. */
let classesInOrder: readonly string[] = [];
export const classOrder = () => classesInOrder;
async function fetchWritten(options: CallOptions): Promise<Subject[]> {
  const { subjects, classes, manages } = await courses.subjects({}, options);
  setManagesCourses(manages);
  classesInOrder = classes.map(({ name }) => name);
  return subjects.map(({ id, key, name, colour, classes, authors, chapters, files, videos }) => ({
    id: String(id),
    key,
    name,
    colour: readColour(colour),
    chapters,
    files,
    videos,
    classes,
    authors,
  }));
}

let sessionText = '';
/** First and last day of the academic session; nothing before the server has told them, or where there is none. */
export const sessionDates = () => readSessionDays(sessionText);

let wantsQuestions = true;
/** Whether the institute wants questions about lessons from its students. */
export const mayAsk = () => wantsQuestions;

/** One tile for each subject. A student who has it in two batches reads none of them beside its name. */
async function fetchStudied(options: CallOptions): Promise<Subject[]> {
  const reply = await courses.studiedSubjects({}, options);
  sessionText = reply.session ?? '';
  wantsQuestions = reply.asks;
  const byId = new Map<string, Subject>();
  for (const { id: number, className, sectionName, key, name, colour, chapters, files, videos } of reply.subjects) {
    const id = String(number);
    const classes = byId.has(id) ? '' : [className, sectionName].filter(Boolean).join('-');
    byId.set(id, { id, key, name, colour, chapters, files, videos, classes, authors: '' });
  }
  return [...byId.values()];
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
export const endNarrowing = () => {
  Object.assign(narrowed, { search: '', class: '' });
};
/** Loads them anew; search and filter begin again, as they show. */
export function loadSubjects() {
  endNarrowing();
  return subjects.value
    ? subjects.refresh()
    : subjects.open({
        fetch: isStudent ? fetchStudied : fetchWritten,
        keep: list => keepLists(ofHome, { SUB: list.map(toKeptRow) }),
        kept: readKept,
      });
}
/** Asks once more where neither the server nor the device had any. */
export const loadMissing = () => subjects.missing && subjects.refresh();

/** The list counts what is in each subject: it is old after something there has changed. */
export const refreshSubjects = () => subjects.refresh();
