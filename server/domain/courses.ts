/**
 * The courses of a branch and who has which part of them. Staff work on the subjects that they write, whoever manages
 * the courses on all of them. Students read the published chapters of what their class studies; in a coaching institute
 * those that their batch takes.
 */
import { escapeName } from '../../contract/attachments.ts';
import { orgTypes } from '../../contract/records.ts';
import { holds } from '../../contract/rights.ts';
import {
  type Batch,
  type BatchChapter,
  type Candidate,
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
import { opaque, reveal } from './secrets.ts';

export const managesCourses = (caller: Caller) => holds(caller, 'learn');

/** The classes and batches that a student is in. */
export const attendedSql = '(select class, section from belongs where account = :account)';

const studiesSubjectSql = `exists (
  select 1 from subject_class l join ${attendedSql} e on e.class = l.class where l.learning_subject = s.id)`;
const writesSubjectSql = `(:all or exists (
  select 1 from subject_author w where w.learning_subject = s.id and w.account = :account))`;
/** Whether the caller may open the "learning_subject s" of a statement, which gets `sqlValues(caller)`. */
export const maySeeSubjectSql = ({ student }: Caller) =>
  `s.branch = :branch and s.removed = 0 and ${student ? studiesSubjectSql : writesSubjectSql}`;

const batchTakesChapterSql = `exists (
  select 1 from batch_chapter b join ${attendedSql} e on e.section = b.section where b.chapter = c.id)`;
/** Whether students read the "chapter c" of a subject that they study. */
const isForStudentsSql = ({ type }: Caller) =>
  type === orgTypes.coaching ? `c.published = 1 and ${batchTakesChapterSql}` : 'c.published = 1';
/** Whether the caller may open the "chapter c" of the "learning_subject s". */
export function maySeeChapterSql(caller: Caller) {
  const isThereSql = `c.removed = 0 and ${maySeeSubjectSql(caller)}`;
  return caller.student ? `${isThereSql} and ${isForStudentsSql(caller)}` : isThereSql;
}
/** What these conditions are given of their caller. */
export const sqlValues = (caller: Caller) => ({
  account: caller.account,
  branch: caller.branch,
  head: caller.head,
  session: caller.academicSession,
  /** Who manages the courses works on all subjects. */
  all: Number(managesCourses(caller)),
});
const findAll = <Row>(caller: Caller, sql: string, more = {}) => store.all<Row>(sql, { ...sqlValues(caller), ...more });
const findOne = <Row>(caller: Caller, sql: string, more = {}) => store.one<Row>(sql, { ...sqlValues(caller), ...more });

/** Whether a "class k" is one of the academic session that runs; the courses of a coaching institute belong to none. */
export const classRunsSql = '(k.academic_session = :session or k.academic_session is null)';
/** On the first days of a year a class of the last one has students as well, who wait there to be promoted. */
const classHasStudentsSql = `(${classRunsSql} or k.id in (select class from (${leftBehindSql}) w))`;
/** The name of a "class k", with its year when that is over. */
const classNameSql = `k.name || coalesce((
  select ' (' || name || ')' from academic_session where id = k.academic_session and id <> :session), '')`;
/** Chapters "c", each with its subject "s". */
const chaptersSql = 'chapter c join learning_subject s on s.id = c.learning_subject';

/* The records that ids stand for. */

export interface LearningSubject {
  id: number;
  name: string;
  colour: string;
}
export const learningSubjectOf = (caller: Caller, id: string) =>
  findOne<LearningSubject>(
    caller,
    `select s.id, s.name, s.colour from learning_subject s where s.id = :id and ${maySeeSubjectSql(caller)}`,
    { id: reveal('learning subject', id) },
  );
export interface ChapterRecord {
  id: number;
  name: string;
  /** The id of the learning subject that has it. */
  subject: number;
}
export const chapterOf = (caller: Caller, id: string) =>
  findOne<ChapterRecord>(
    caller,
    `select c.id, c.name, s.id subject from ${chaptersSql} where c.id = :id and ${maySeeChapterSql(caller)}`,
    { id: reveal('chapter', id) },
  );
export interface TopicRecord {
  id: number;
  name: string;
  chapter: number;
}
export const topicOf = (caller: Caller, id: string) =>
  findOne<TopicRecord>(
    caller,
    `select t.id, t.name, t.chapter from ${chaptersSql} join topic t on t.chapter = c.id
     where t.id = :id and t.removed = 0 and ${maySeeChapterSql(caller)}`,
    { id: reveal('topic', id) },
  );
/** What a chapter holds to read and see. */
export type MaterialKind = 'summary' | 'file' | 'video';
/** How the table keeps them. */
export const kindLetters = { summary: 'S', file: 'F', video: 'V' } as const;

/** What can be opened to read: a chapter, or one topic of it. */
export interface Lesson {
  chapter: number;
  topic: number | null;
}
export function lessonOf(caller: Caller, id: string): Lesson | undefined {
  const chapter = chapterOf(caller, id);
  if (chapter) return { chapter: chapter.id, topic: null };
  const topic = topicOf(caller, id);
  return topic && { chapter: topic.chapter, topic: topic.id };
}
/** Whether an "account a" works in the branch. */
const worksHereSql = `a.branch = :branch and a.active = 1 and ${isStaffSql('a')}`;
export const colleagueOf = (caller: Caller, id: string) =>
  findOne<{ id: number }>(caller, `select a.id from account a where a.id = :id and ${worksHereSql}`, {
    id: reveal('member', id),
  });

/** The tables of what a subject is linked to, by the kind of a link's id. */
const linkTables = { 'subject class': 'subject_class', 'subject author': 'subject_author' };
export const linkOf = (kind: keyof typeof linkTables) => (caller: Caller, id: string) =>
  findOne<{ id: number }>(
    caller,
    `select l.id from ${linkTables[kind]} l join learning_subject s on s.id = l.learning_subject
     where l.id = :id and s.branch = :branch`,
    { id: reveal(kind, id) },
  );
export const batchChapterOf = (caller: Caller, id: string) =>
  findOne<{ id: number }>(
    caller,
    'select l.id from batch_chapter l join section b on b.id = l.section where l.id = :id and b.branch = :branch',
    { id: reveal('batch chapter', id) },
  );

/* Lists, in the order in which people made them. */

const isInChapterSql = 'm.chapter = c.id and m.removed = 0';
const isInSubjectSql = 'c.learning_subject = s.id and c.removed = 0';
/** How many files, or videos, the chapters of a subject have that fulfil a condition. */
const countInSubjectSql = (kind: MaterialKind, condition = 'true') =>
  `(select count(*) from chapter c join material m on ${isInChapterSql} and m.kind = '${kindLetters[kind]}'
    where ${isInSubjectSql} and ${condition})`;
const countInChapterSql = (kind: MaterialKind) =>
  `(select count(*) from material m where ${isInChapterSql} and m.kind = '${kindLetters[kind]}')`;

/** Names as one text. A comma within a name is escaped, and divides nothing. */
const joinNames = (names: string | null) => (JSON.parse(names ?? '[]') as string[]).map(escapeName).join(',');
export const writtenSubjects = (caller: Caller) =>
  findAll<Omit<WrittenSubject, 'key'>>(
    caller,
    `select s.id, s.name, s.colour, (select count(*) from chapter c where ${isInSubjectSql}) chapters,
       ${countInSubjectSql('file')} files, ${countInSubjectSql('video')} videos,
       (select json_group_array(name) from (select ${classNameSql} name from subject_class l join class k on k.id = l.class
         where l.learning_subject = s.id and ${classHasStudentsSql} order by k.academic_session <> :session, k.position, k.id) n) classes,
       (select json_group_array(name) from (select ${fullNameSql} name from subject_author l join account a on a.id = l.account
         join person p on p.id = a.person where l.learning_subject = s.id and ${worksHereSql} order by l.id) n) authors
     from learning_subject s where ${maySeeSubjectSql(caller)} order by s.id`,
  ).map(
    (row): WrittenSubject => ({
      ...row,
      key: opaque('learning subject', row.id),
      colour: toColour(row.colour),
      classes: joinNames(row.classes),
      authors: joinNames(row.authors),
    }),
  );

/** The classes that study at least one of the caller's subjects. */
export const studyingClasses = (caller: Caller) =>
  findAll<{ id: number; name: string }>(
    caller,
    `select k.id, ${classNameSql} name from class k where ${classHasStudentsSql} and exists (select 1 from subject_class l
       join learning_subject s on s.id = l.learning_subject where l.class = k.id and ${maySeeSubjectSql(caller)})
     order by k.academic_session <> :session, k.position, k.id`,
  );

export function studiedSubjects(caller: Caller) {
  const isReadSql = isForStudentsSql(caller);
  return findAll<Omit<StudiedSubject, 'key' | 'classKey' | 'sectionKey'>>(
    caller,
    `select s.id, s.name, s.colour, k.id classId, k.name className, b.id sectionId, b.name sectionName,
       (select count(*) from chapter c where ${isInSubjectSql} and ${isReadSql}) chapters,
       ${countInSubjectSql('file', isReadSql)} files, ${countInSubjectSql('video', isReadSql)} videos
     from ${attendedSql} e join class k on k.id = e.class left join section b on b.id = e.section
       join subject_class l on l.class = k.id join learning_subject s on s.id = l.learning_subject
     where s.branch = :branch and s.removed = 0 order by s.id, k.id, b.id`,
  ).map(
    (row): StudiedSubject => ({
      ...row,
      key: opaque('learning subject', row.id),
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
  ).map((row): Chapter => ({ ...row, published: !!row.published, key: opaque('chapter', row.id) }));

export const topicsOf = (chapter: number) =>
  store
    .all<Omit<Topic, 'key'>>('select id, name from topic where chapter = ? and removed = 0 order by id', chapter)
    .map((row): Topic => ({ ...row, key: opaque('topic', row.id) }));

/** The chapters and topics of a student's courses whose names contain a text, in capital or small letters. */
export function searchCourses(caller: Caller, text: string) {
  const wanted = text.trim().toLowerCase();
  if (!wanted) return { chapters: [], topics: [] };
  const found = <Row extends { name: string }>(sql: string) =>
    // Compared here, as the database only knows the small letters of the Latin alphabet.
    findAll<Row>(caller, sql).filter(({ name }) => name.toLowerCase().includes(wanted));
  return {
    chapters: found<{ name: string; id: number; colour: string }>(
      `select c.id, c.name, s.colour from ${chaptersSql} where ${maySeeChapterSql(caller)} order by s.id, c.id`,
    ).map(row => ({ ...row, key: opaque('chapter', row.id) })),
    topics: found<{ name: string; id: number; colour: string }>(
      `select t.id, t.name, s.colour from ${chaptersSql} join topic t on t.chapter = c.id
       where t.removed = 0 and ${maySeeChapterSql(caller)} order by s.id, c.id, t.id`,
    ).map(row => ({ ...row, key: opaque('topic', row.id) })),
  };
}

/* What can be linked to a subject or a batch, and what is. */

interface LinkRow {
  id: number;
  name: string;
  /** None for what is not linked. */
  linkId: number | null;
}
const linkKey = (kind: string, id: number | null) => (id === null ? null : opaque(kind, id));
export const classCandidates = (caller: Caller, subject: number) =>
  findAll<LinkRow>(
    caller,
    `select k.id, k.name, l.id linkId from class k
       left join subject_class l on l.class = k.id and l.learning_subject = :subject
     where k.branch = :head and ${classRunsSql} order by k.position, k.id`,
    { subject },
  ).map((row): Candidate => ({ ...row, key: String(row.id), link: linkKey('subject class', row.linkId) }));
export const authorCandidates = (caller: Caller, subject: number) =>
  findAll<LinkRow>(
    caller,
    `select a.id, ${fullNameSql} name, l.id linkId from account a join person p on p.id = a.person
       left join subject_author l on l.account = a.id and l.learning_subject = :subject
     where ${worksHereSql} order by name, a.id`,
    { subject },
  ).map((row): Candidate => ({ ...row, key: opaque('member', row.id), link: linkKey('subject author', row.linkId) }));

/** The batches that run. A teacher has those of the courses whose subjects the teacher writes. */
export const batchesOf = (caller: Caller) =>
  findAll<Omit<Batch, 'key' | 'classKey'>>(
    caller,
    `select b.id, b.name, k.id classId, k.name className from section b join class k on k.id = b.class
       left join batch r on r.section = b.id
     where b.branch = :branch and ${classRunsSql} and today() <= coalesce(r.ends, '${noLastDay}')
       and (:all or exists (select 1 from subject_class l join learning_subject s on s.id = l.learning_subject
         where l.class = k.id and ${maySeeSubjectSql(caller)}))
     order by k.position, k.id, b.id`,
  ).map((row): Batch => ({ ...row, key: String(row.id), classKey: String(row.classId) }));
export const subjectsOfClass = (caller: Caller, classId: number) =>
  findAll<{ id: number; name: string }>(
    caller,
    `select s.id, s.name from learning_subject s join subject_class l on l.learning_subject = s.id
     where l.class = :classId and ${maySeeSubjectSql(caller)} order by s.id`,
    { classId },
  ).map(row => ({ ...row, key: opaque('learning subject', row.id) }));
export const batchChapters = (caller: Caller, batch: number, subject: number) =>
  findAll<Omit<BatchChapter, 'key' | 'link'>>(
    caller,
    `select c.id, c.name, l.id linkId from chapter c
       left join batch_chapter l on l.chapter = c.id and l.section = :batch
     where c.learning_subject = :subject and c.removed = 0 order by c.id`,
    { batch, subject },
  ).map(
    (row): BatchChapter => ({
      ...row,
      key: opaque('chapter', row.id),
      link: linkKey('batch chapter', row.linkId),
    }),
  );

/** The class's own subjects that were taught by this one are free as well: the office can link them to another. */
export const unlinkClass = (id: number) =>
  store.transaction(() => {
    store.run(
      `delete from subject_taught where (learning_subject, subject) in (select l.learning_subject, u.id
         from subject_class l join subject u on u.class = l.class where l.id = ?)`,
      id,
    );
    store.run('delete from subject_class where id = ?', id);
  });

/* What is written */

type Table = 'learning_subject' | 'chapter' | 'topic';
/** What was taken over from the head branch and has `changed` here, keeps its name when the two are brought up to date. */
export const renameIn = (table: Table, id: number, name: string) =>
  store.change(table, id, table === 'learning_subject' ? { name } : { name, changed: 1 });
/** The row stays: what was learned with it still refers to it. */
export const markRemoved = (table: Table | 'material', id: number) => store.change(table, id, { removed: 1 });
export const addSubject = ({ branch }: Caller, name: string, colour: string) =>
  store.add('learning_subject', { branch, name, colour });
export const addChapter = (subject: number, name: string) => store.add('chapter', { learning_subject: subject, name });
export const publishChapter = (id: number, isPublic: boolean) =>
  store.change('chapter', id, { published: Number(isPublic) });
export const addTopic = (chapter: number, name: string) => store.add('topic', { chapter, name });

/** Links two records, named by their columns. What is linked already keeps its link. Answers the id of the link. */
export function linkOnce(table: 'subject_class' | 'subject_author' | 'batch_chapter', ends: Record<string, number>) {
  const columns = Object.keys(ends);
  const values = Object.values(ends);
  store.run(`insert into ${table}(${columns}) values (?, ?) on conflict do nothing`, ...values);
  const found = store.one<{ id: number }>(`select id from ${table} where ${columns.join(' = ? and ')} = ?`, ...values)!;
  return store.noteAdded(table, found.id);
}
export function linkAuthor(subject: number, account: number) {
  store.run('delete from former_author where learning_subject = ? and account = ?', subject, account);
  return linkOnce('subject_author', { learning_subject: subject, account });
}
export function unlinkAuthor(id: number) {
  store.run(
    `insert into former_author(learning_subject, account)
     select learning_subject, account from subject_author where id = ? on conflict do nothing`,
    id,
  );
  store.run('delete from subject_author where id = ?', id);
}
export const unlinkChapter = (id: number) => store.run('delete from batch_chapter where id = ?', id);
