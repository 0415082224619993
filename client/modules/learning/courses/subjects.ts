/**
 * Reads the subjects from the server and caches them on the device. Students get the subjects that they learn.
 * Staff get those of which they are authors, or all subjects if they manage the courses.
 */
import { readColour, readSessionDays } from '../../../../contract/services/courses.ts';
import { account, isStudent } from '../../../frame/session.ts';
import { store } from '../../../kit/draw.ts';
import type { CallOptions } from '../../../remote/remote.ts';
import { type KeptRow, keepLists, readLists } from '../cache.ts';
import { createCachedReading } from '../reading.ts';
import { setManagesCourses } from '../rights.ts';
import { courses } from './server.ts';

export interface Subject {
  id: string;
  /** The signed key that calls send for this subject. */
  key: string;
  name: string;
  colour: string;
  chapters: number;
  files: number;
  videos: number;
  /** For students, their own class: "7-B". For staff, the names of all classes that study the subject: "6,7". */
  classes: string;
  /** For staff, the names of the colleagues who write the subject: "Asha Rao,Ravi Sen". Empty for students. */
  authors: string;
}

/** Cached lists are stored under the id of their parent. The list of subjects, which has no parent, has this id. */
const parentOfSubjects = '-1';
const toKeptRow = ({ id, key, name, colour, chapters, files, videos, classes, authors }: Subject): KeptRow => ({
  id,
  key,
  parts: [name, colour, chapters, files, videos],
  classes,
  authors,
});
async function readKept(): Promise<Subject[] | undefined> {
  const cached = await readLists(parentOfSubjects, ['subjects']);
  return cached?.subjects?.map(({ id, key, parts, classes = '', authors = '' }) => {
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

/** The names of the classes in the order in which the school lists them, as last read from the server. */
let classesInOrder: readonly string[] = [];
export const classOrder = () => classesInOrder;
/** Fetches the subjects for staff. */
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
/**
 * The first and last day of the academic session. Empty until the subjects have loaded, and where there is no session.
 */
export const sessionDates = () => readSessionDays(sessionText);

let isAskingAllowed = true;
/** Whether students may ask questions about lessons, which each institute decides. */
export const mayAsk = () => isAskingAllowed;

/**
 * Fetches the subjects for a student. The reply has a row for each batch in which the student learns a subject, but the
 * list shows the subject once. If there are several batches, none is shown beside its name.
 */
async function fetchStudied(options: CallOptions): Promise<Subject[]> {
  const reply = await courses.studiedSubjects({}, options);
  sessionText = reply.session ?? '';
  isAskingAllowed = reply.asks;
  const byId = new Map<number, Subject>();
  for (const { id, className, sectionName, key, name, colour, chapters, files, videos } of reply.subjects) {
    const isInSeveralBatches = byId.has(id);
    const classes = isInSeveralBatches ? '' : [className, sectionName].filter(Boolean).join('-');
    byId.set(id, { id: String(id), key, name, colour, chapters, files, videos, classes, authors: '' });
  }
  return [...byId.values()];
}

/** A subject's title on a student's screens, "Science (7-B)". */
export const titleOf = ({ name, classes }: Subject) => (classes ? `${name} (${classes})` : name);

export const subjects = createCachedReading<readonly Subject[]>('subjects');
/**
 * The class in which this student learns a subject, "7-B". A student of a coaching institute can be in several classes.
 * If the subject is learnt in several or isn't in the list, this is the class of the account.
 */
export const classIn = (subjectName: string) =>
  subjects.value?.find(({ name }) => name === subjectName)?.classes ||
  [account.className, account.sectionName].filter(Boolean).join('-');
/** The search text and the class by which the home's list of subjects is filtered. */
export const subjectFilter = store({ search: '', class: '' });
export const clearFilter = () => {
  Object.assign(subjectFilter, { search: '', class: '' });
};
/** Reads the subjects again, and clears the search and the class filter. */
export function loadSubjects() {
  clearFilter();
  return subjects.value
    ? subjects.refresh()
    : subjects.open({
        fetch: isStudent ? fetchStudied : fetchWritten,
        writeCache: list => keepLists(parentOfSubjects, { subjects: list.map(toKeptRow) }),
        readCache: readKept,
      });
}
/** Reads the subjects again if there are none to show: the server could not be reached, and the cache was empty. */
export const loadMissing = () => subjects.missing && subjects.refresh();

/** To be called after a change within a subject: the list shows how many chapters, files and videos each one has. */
export const refreshSubjects = () => subjects.refresh();
