/**
 * The courses of a branch, and who may see which part of them. Staff see the subjects of which they are authors, and
 * all subjects if they manage the courses. Students see the published chapters of the subjects that their class
 * studies; in a coaching institute only the chapters that are taught in their batch.
 */
import { escapeName } from '../../contract/attachments.ts';
import { plainName, withoutTypography } from '../../contract/names.ts';
import { orgTypes } from '../../contract/records.ts';
import { holds } from '../../contract/rights.ts';
import {
  type Batch,
  type Chapter,
  type StudiedSubject,
  type Topic,
  toColour,
  type WrittenSubject,
} from '../../contract/services/courses.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { noLastDay } from './clock.ts';
import { fullNameSql } from './names.ts';
import { leftBehindSql } from './places.ts';
import { isStaffSql } from './roles.ts';
import { idOfKey, signedKey } from './secrets.ts';

export const managesCourses = (caller: Caller) => holds(caller, 'learn');

/*
 * All statements below use these short names: `s` is a learning subject, `c` a chapter, `t` a topic, `m` material, `b`
 * a batch (a row of `section`), `e` a class or batch that the student attends, `a` an account, and `l` a link between
 * two records.
 */

/** The classes and batches that a student is in. */
export const attendedSql = '(select class, section from belongs where account = :account)';

const studiesSubjectSql = `exists (
  select 1 from subject_class l join ${attendedSql} e on e.class = l.class where l.learning_subject = s.id)`;
/** `:seesAll` is 1 for staff who manage the courses, and so see all subjects. */
const writesSubjectSql = `(:seesAll or exists (
  select 1 from subject_author l where l.learning_subject = s.id and l.account = :account))`;
/** Whether the caller may open a "learning_subject s". The statement needs the values of `sqlValues(caller)`. */
export const maySeeSubjectSql = ({ student }: Caller) =>
  `s.branch = :branch and s.removed = 0 and ${student ? studiesSubjectSql : writesSubjectSql}`;

const batchTakesChapterSql = `exists (
  select 1 from batch_chapter l join ${attendedSql} e on e.section = l.section where l.chapter = c.id)`;
/** Whether students who study a subject may read its "chapter c". */
const isForStudentsSql = ({ type }: Caller) =>
  type === orgTypes.coaching ? `c.published = 1 and ${batchTakesChapterSql}` : 'c.published = 1';
/** Whether the caller may open the "chapter c" of the "learning_subject s". */
export function maySeeChapterSql(caller: Caller) {
  const isThereSql = `c.removed = 0 and ${maySeeSubjectSql(caller)}`;
  return caller.student ? `${isThereSql} and ${isForStudentsSql(caller)}` : isThereSql;
}
/** The values for placeholders such as `:branch`, here and in the other files that ask what a caller may see. */
export const sqlValues = (caller: Caller) => ({
  account: caller.account,
  branch: caller.branch,
  head: caller.head,
  session: caller.academicSession,
  seesAll: Number(managesCourses(caller)),
});
/** Queries in which all these placeholders can be used. */
export const findAll = <Row>(caller: Caller, sql: string, values = {}) =>
  store.all<Row>(sql, { ...sqlValues(caller), ...values });
export const findOne = <Row>(caller: Caller, sql: string, values = {}) =>
  store.one<Row>(sql, { ...sqlValues(caller), ...values });

/** Whether a "class" belongs to the running academic session. The courses of a coaching institute have no session. */
export const classRunsSql = '(class.academic_session = :session or class.academic_session is null)';
/**
 * Whether a "class" is in use: it belongs to the running session, or students of an earlier year still wait in it to be
 * promoted, as in the first days of a new year.
 */
const classIsInUseSql = `(${classRunsSql} or class.id in (select class from (${leftBehindSql}) w))`;
/** The order of classes: those of the running session come first. */
const classOrderSql = 'class.academic_session <> :session, class.position, class.id';
/** The name of a "class". A class of another session has that session's name behind it, "7 (2026-27)". */
const classNameSql = `class.name || coalesce((
  select ' (' || name || ')' from academic_session where id = class.academic_session and id <> :session), '')`;
/** The tables of a chapter "c" with its subject "s". */
const chaptersSql = 'chapter c join learning_subject s on s.id = c.learning_subject';

/* Functions that find a record by its key. They return undefined if the caller may not see it. */

export interface LearningSubject {
  id: number;
  name: string;
  colour: string;
}
export const learningSubjectOf = (caller: Caller, key: string) =>
  findOne<LearningSubject>(
    caller,
    `select s.id, s.name, s.colour from learning_subject s where s.id = :id and ${maySeeSubjectSql(caller)}`,
    { id: idOfKey('learning subject', key) },
  );
export interface ChapterRecord {
  id: number;
  name: string;
  /** The id of the learning subject that has it. */
  subject: number;
}
export const chapterById = (caller: Caller, id: number | string | undefined) =>
  findOne<ChapterRecord>(
    caller,
    `select c.id, c.name, s.id subject from ${chaptersSql} where c.id = :id and ${maySeeChapterSql(caller)}`,
    { id },
  );
export const chapterOf = (caller: Caller, key: string) => chapterById(caller, idOfKey('chapter', key));
export interface TopicRecord {
  id: number;
  name: string;
  chapter: number;
}
export const topicOf = (caller: Caller, key: string) =>
  findOne<TopicRecord>(
    caller,
    `select t.id, t.name, t.chapter from ${chaptersSql} join topic t on t.chapter = c.id
     where t.id = :id and t.removed = 0 and ${maySeeChapterSql(caller)}`,
    { id: idOfKey('topic', key) },
  );
/** The kinds of a chapter's material. */
export type MaterialKind = 'summary' | 'file' | 'video';
/** The letters of the kinds in the table `material`. */
export const kindLetters = { summary: 'S', file: 'F', video: 'V' } as const;

/** A lesson is a whole chapter, or one topic of it. */
export interface Lesson {
  chapter: number;
  topic: number | null;
}
export function lessonOf(caller: Caller, key: string): Lesson | undefined {
  const chapter = chapterOf(caller, key);
  if (chapter) return { chapter: chapter.id, topic: null };
  const topic = topicOf(caller, key);
  return topic && { chapter: topic.chapter, topic: topic.id };
}
/** Whether an "account a" works in the branch. */
export const worksHereSql = `a.branch = :branch and a.active = 1 and ${isStaffSql('a')}`;
export const colleagueOf = (caller: Caller, key: string) =>
  findOne<{ id: number }>(caller, `select a.id from account a where a.id = :id and ${worksHereSql}`, {
    id: idOfKey('member', key),
  });

/* Lists. Subjects, chapters and topics stand in the order in which they were added. */

const isInChapterSql = 'm.chapter = c.id and m.removed = 0';
const isInSubjectSql = 'c.learning_subject = s.id and c.removed = 0';
/** Counts the files or videos of a "learning_subject s", in those of its chapters "c" that fulfil a condition. */
const countInSubjectSql = (kind: MaterialKind, conditionSql = 'true') =>
  `(select count(*) from chapter c join material m on ${isInChapterSql} and m.kind = '${kindLetters[kind]}'
    where ${isInSubjectSql} and ${conditionSql})`;
const countInChapterSql = (kind: MaterialKind) =>
  `(select count(*) from material m where ${isInChapterSql} and m.kind = '${kindLetters[kind]}')`;

/** A column with all names that a query finds, as a JSON list in the order of the query. */
const nameListSql = (query: string) => `(select json_group_array(name) from (${query}) n)`;
/** Turns such a list into one text, joined by ",". Commas within a name are escaped. */
const joinNames = (names: string | null) => (JSON.parse(names ?? '[]') as string[]).map(escapeName).join(',');
/** The names of the classes that study the "learning_subject s". */
const studyingClassesSql = `select ${classNameSql} name from subject_class l join class on class.id = l.class
  where l.learning_subject = s.id and ${classIsInUseSql} order by ${classOrderSql}`;
/** The names of the authors of the "learning_subject s". */
const authorsSql = `select ${fullNameSql} name from subject_author l
  join account a on a.id = l.account join person p on p.id = a.person
  where l.learning_subject = s.id and ${worksHereSql} order by l.id`;
/** The subjects on which a colleague can work. */
export const writtenSubjects = (caller: Caller) =>
  findAll<Omit<WrittenSubject, 'key'>>(
    caller,
    `select s.id, s.name, s.colour, (select count(*) from chapter c where ${isInSubjectSql}) chapters,
       ${countInSubjectSql('file')} files, ${countInSubjectSql('video')} videos,
       ${nameListSql(studyingClassesSql)} classes, ${nameListSql(authorsSql)} authors
     from learning_subject s where ${maySeeSubjectSql(caller)} order by s.id`,
  ).map(
    (row): WrittenSubject => ({
      ...row,
      key: signedKey('learning subject', row.id),
      colour: toColour(row.colour),
      classes: joinNames(row.classes),
      authors: joinNames(row.authors),
    }),
  );

/** The classes that study at least one of the caller's subjects. */
export const studyingClasses = (caller: Caller) =>
  findAll<{ id: number; name: string }>(
    caller,
    `select class.id, ${classNameSql} name from class where ${classIsInUseSql} and exists (
       select 1 from subject_class l join learning_subject s on s.id = l.learning_subject
       where l.class = class.id and ${maySeeSubjectSql(caller)})
     order by ${classOrderSql}`,
  );

/** The subjects of a student, with a row for each class or batch in which the student learns the subject. */
export function studiedSubjects(caller: Caller) {
  const isReadableSql = isForStudentsSql(caller);
  return findAll<Omit<StudiedSubject, 'key' | 'classKey' | 'sectionKey'>>(
    caller,
    `select s.id, s.name, s.colour, class.id classId, class.name className, b.id sectionId, b.name sectionName,
       (select count(*) from chapter c where ${isInSubjectSql} and ${isReadableSql}) chapters,
       ${countInSubjectSql('file', isReadableSql)} files, ${countInSubjectSql('video', isReadableSql)} videos
     from ${attendedSql} e join class on class.id = e.class left join section b on b.id = e.section
       join subject_class l on l.class = class.id join learning_subject s on s.id = l.learning_subject
     where s.branch = :branch and s.removed = 0 order by s.id, class.id, b.id`,
  ).map(
    (row): StudiedSubject => ({
      ...row,
      key: signedKey('learning subject', row.id),
      // Calls send the plain ids of classes and sections, so their keys are these ids.
      classKey: String(row.classId),
      sectionKey: row.sectionId === null ? null : String(row.sectionId),
    }),
  );
}

export const chaptersOf = (caller: Caller, subject: number) =>
  findAll<Omit<Chapter, 'key' | 'published'> & { published: number }>(
    caller,
    `select c.id, c.name, c.published, ${countInChapterSql('file')} files, ${countInChapterSql('video')} videos
     from ${chaptersSql} where s.id = :subject and ${maySeeChapterSql(caller)} order by c.id`,
    { subject },
  ).map((row): Chapter => ({ ...row, published: !!row.published, key: signedKey('chapter', row.id) }));

export const topicsOf = (chapter: number) =>
  store
    .all<Omit<Topic, 'key'>>('select id, name from topic where chapter = ? and removed = 0 order by id', chapter)
    .map((row): Topic => ({ ...row, key: signedKey('topic', row.id) }));

/**
 * The chapters and topics of a student's courses whose names contain a text. Upper and lower case make no difference.
 */
export function searchCourses(caller: Caller, text: string) {
  const wanted = withoutTypography(plainName(text));
  if (!wanted) return { chapters: [], topics: [] };
  const search = <Row extends { name: string }>(sql: string) =>
    // The names are compared here and not in SQL, because the database ignores case only for the letters A to Z.
    findAll<Row>(caller, sql).filter(({ name }) => withoutTypography(name).includes(wanted));
  return {
    chapters: search<{ name: string; id: number; colour: string }>(
      `select c.id, c.name, s.colour from ${chaptersSql} where ${maySeeChapterSql(caller)} order by s.id, c.id`,
    ).map(row => ({ ...row, key: signedKey('chapter', row.id) })),
    topics: search<{ name: string; id: number; colour: string }>(
      `select t.id, t.name, s.colour from ${chaptersSql} join topic t on t.chapter = c.id
       where t.removed = 0 and ${maySeeChapterSql(caller)} order by s.id, c.id, t.id`,
    ).map(row => ({ ...row, key: signedKey('topic', row.id) })),
  };
}

/** Whether a batch has ended. `dates` is its row in the table `batch`, which may have no last day. */
const hasBatchEndedSql = `(today() > coalesce(dates.ends, '${noLastDay}'))`;
/**
 * The running batches, and then those that have ended but have tests: staff still publish the right answers and look at
 * the results. Authors get only the batches of courses that study one of their subjects. The keys are plain ids.
 */
export const batchesOf = (caller: Caller) =>
  findAll<Omit<Batch, 'key' | 'classKey' | 'ended'> & { ended: number }>(
    caller,
    `select b.id, b.name, class.id classId, class.name className, ${hasBatchEndedSql} ended
     from section b join class on class.id = b.class left join batch dates on dates.section = b.id
     where b.branch = :branch and ${classRunsSql}
       and (not ${hasBatchEndedSql} or exists (select 1 from test where section = b.id))
       and (:seesAll or exists (select 1 from subject_class l join learning_subject s on s.id = l.learning_subject
         where l.class = class.id and ${maySeeSubjectSql(caller)}))
     order by ${hasBatchEndedSql}, class.position, class.id, b.id`,
  ).map((row): Batch => ({ ...row, ended: !!row.ended, key: String(row.id), classKey: String(row.classId) }));
export const subjectsOfClass = (caller: Caller, classId: number) =>
  findAll<{ id: number; name: string }>(
    caller,
    `select s.id, s.name from learning_subject s join subject_class l on l.learning_subject = s.id
     where l.class = :classId and ${maySeeSubjectSql(caller)} order by s.id`,
    { classId },
  ).map(row => ({ ...row, key: signedKey('learning subject', row.id) }));

/* Changes */

type Table = 'learning_subject' | 'chapter' | 'topic';
/**
 * Renames a record. A chapter or topic can be a copy from the head branch: the mark `changed` keeps its new name at the
 * next synchronisation. Names of subjects are not synchronised, so their table has no such mark.
 */
export const renameIn = (table: Table, id: number, name: string) =>
  store.change(table, id, table === 'learning_subject' ? { name } : { name, changed: 1 });
/** Hides a record. Its row is kept, because answers and results of students still refer to it. */
export const markRemoved = (table: Table | 'material', id: number) => store.change(table, id, { removed: 1 });
export const addSubject = ({ branch }: Caller, name: string, colour: string) =>
  store.add('learning_subject', { branch, name, colour });
export const addChapter = (subject: number, name: string) => store.add('chapter', { learning_subject: subject, name });
export const publishChapter = (id: number, isPublic: boolean) =>
  store.change('chapter', id, { published: Number(isPublic) });
export const addTopic = (chapter: number, name: string) => store.add('topic', { chapter, name });
