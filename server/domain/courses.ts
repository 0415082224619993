/**
 * The courses of a branch and who has which part of them. Staff work on the subjects that they write, whoever manages
 * the courses on all of them. Students read the published chapters of what their class studies; in a coaching institute
 * those that their batch takes.
 */
import { escapeName } from '../../contract/attachments.ts';
import { holds } from '../../contract/rights.ts';
import type {
  Batch,
  BatchChapter,
  Candidate,
  Chapter,
  StudiedSubject,
  Topic,
  WrittenSubject,
} from '../../contract/services/courses.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { fullName } from './names.ts';
import { leftBehind } from './places.ts';
import { opaque, reveal } from './secrets.ts';

export const managesCourses = (caller: Caller) => holds(caller, 'learn');

/** The classes and batches that a student is in. */
export const attended = '(select class, section from belongs where account = :account)';
/** Conditions for "learning_subject s" and "chapter c", and their values. */
export const subjectFor = ({ student }: Caller) =>
  `s.branch = :branch and s.removed = 0 and ${
    student
      ? `exists (select 1 from subject_class l join ${attended} e on e.class = l.class where l.learning_subject = s.id)`
      : '(:all or exists (select 1 from subject_author w where w.learning_subject = s.id and w.account = :account))'
  }`;
export const chapterFor = (caller: Caller) =>
  `c.removed = 0 and ${subjectFor(caller)}${caller.student ? ` and c.published = 1 ${taken(caller)}` : ''}`;
const taken = ({ type }: Caller) =>
  type === 'C'
    ? `and exists (select 1 from batch_chapter b join ${attended} e on e.section = b.section where b.chapter = c.id)`
    : '';
export const valuesOf = (caller: Caller) => ({
  account: caller.account,
  branch: caller.branch,
  head: caller.head,
  session: caller.academicSession,
  all: Number(managesCourses(caller)),
});
const all = <Row>(caller: Caller, sql: string, more = {}) => store.all<Row>(sql, { ...valuesOf(caller), ...more });
const one = <Row>(caller: Caller, sql: string, more = {}) => store.one<Row>(sql, { ...valuesOf(caller), ...more });

/** The classes of the running session; those of a coaching institute belong to none. */
const current = '(k.academic_session = :session or k.academic_session is null)';
/** On the first days of a year also those of the last one, as long as students wait there to be promoted. */
const studying = `(${current} or k.id in (select class from (${leftBehind}) w))`;
const withYear = `k.name || coalesce((
  select ' (' || name || ')' from academic_session where id = k.academic_session and id <> :session), '')`;
const chapters = 'chapter c join learning_subject s on s.id = c.learning_subject';

/* The records that ids stand for. */

export interface LearningSubject {
  id: number;
  name: string;
  colour: string;
}
export const learningSubjectOf = (caller: Caller, id: string) =>
  one<LearningSubject>(
    caller,
    `select s.id, s.name, s.colour from learning_subject s where s.id = :id and ${subjectFor(caller)}`,
    { id: reveal('learning subject', id) },
  );
export interface ChapterRecord {
  id: number;
  name: string;
  /** Its learning subject. */
  subject: number;
}
export const chapterOf = (caller: Caller, id: string) =>
  one<ChapterRecord>(
    caller,
    `select c.id, c.name, s.id subject from ${chapters} where c.id = :id and ${chapterFor(caller)}`,
    { id: reveal('chapter', id) },
  );
export interface TopicRecord {
  id: number;
  name: string;
  chapter: number;
}
export const topicOf = (caller: Caller, id: string) =>
  one<TopicRecord>(
    caller,
    `select t.id, t.name, t.chapter from ${chapters} join topic t on t.chapter = c.id
     where t.id = :id and t.removed = 0 and ${chapterFor(caller)}`,
    { id: reveal('topic', id) },
  );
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
/** Staff of the branch. */
const staff = "a.branch = :branch and a.active = 1 and a.role not in ('S', 'I')";
export const colleagueOf = (caller: Caller, id: string) =>
  one<{ id: number }>(caller, `select a.id from account a where a.id = :id and ${staff}`, { id: reveal('member', id) });

const links = { 'subject class': 'subject_class', 'subject author': 'subject_author' };
export const linkOf = (kind: keyof typeof links) => (caller: Caller, id: string) =>
  one<{ id: number }>(
    caller,
    `select l.id from ${links[kind]} l join learning_subject s on s.id = l.learning_subject
     where l.id = :id and s.branch = :branch`,
    { id: reveal(kind, id) },
  );
export const batchChapterOf = (caller: Caller, id: string) =>
  one<{ id: number }>(
    caller,
    'select l.id from batch_chapter l join section b on b.id = l.section where l.id = :id and b.branch = :branch',
    { id: reveal('batch chapter', id) },
  );

/* Lists, in the order in which people made them. */

const live = 'm.chapter = c.id and m.removed = 0';
const ofSubject = 'from chapter c where c.learning_subject = s.id and c.removed = 0';
const inSubject = (kind: string, which = '') =>
  `(select count(*) from chapter c join material m on ${live} and m.kind = '${kind}'
    where c.learning_subject = s.id and c.removed = 0 ${which})`;
const inChapter = (kind: string) => `(select count(*) from material m where ${live} and m.kind = '${kind}')`;
const keyOf = (kind: string, id: number | null) => (id === null ? null : opaque(kind, id));

/** Names as one text; a comma within a name divides nothing. */
const listed = (names: string | null) => (JSON.parse(names ?? '[]') as string[]).map(escapeName).join(',');
export const writtenSubjects = (caller: Caller) =>
  all<Omit<WrittenSubject, 'key'>>(
    caller,
    `select s.id, s.name, '@@' || s.colour colour, (select count(*) ${ofSubject}) chapters,
       ${inSubject('F')} files, ${inSubject('V')} videos,
       (select json_group_array(name) from (select ${withYear} name from subject_class l join class k on k.id = l.class
         where l.learning_subject = s.id and ${studying} order by k.academic_session <> :session, k.position, k.id) n) classes,
       (select json_group_array(name) from (select ${fullName} name from subject_author l join account a on a.id = l.account
         join person p on p.id = a.person where l.learning_subject = s.id and ${staff} order by l.id) n) authors
     from learning_subject s where ${subjectFor(caller)} order by s.id`,
  ).map(
    (row): WrittenSubject => ({
      ...row,
      key: opaque('learning subject', row.id),
      classes: listed(row.classes),
      authors: listed(row.authors),
    }),
  );

/** The classes that study at least one of the caller's subjects. */
export const studyingClasses = (caller: Caller) =>
  all<{ id: number; name: string }>(
    caller,
    `select k.id, ${withYear} name from class k where ${studying} and exists (select 1 from subject_class l
       join learning_subject s on s.id = l.learning_subject where l.class = k.id and ${subjectFor(caller)})
     order by k.academic_session <> :session, k.position, k.id`,
  );

export function studiedSubjects(caller: Caller) {
  const read = `and c.published = 1 ${taken(caller)}`;
  return all<Omit<StudiedSubject, 'key' | 'classKey' | 'sectionKey'>>(
    caller,
    `select s.id, s.name, s.colour, k.id classId, k.name className, b.id sectionId, b.name sectionName,
       (select count(*) ${ofSubject} ${read}) chapters,
       ${inSubject('F', read)} files, ${inSubject('V', read)} videos
     from ${attended} e join class k on k.id = e.class left join section b on b.id = e.section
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
  all<Omit<Chapter, 'key' | 'published'> & { published: number }>(
    caller,
    `select c.id, c.name, c.published, ${inChapter('F')} files, ${inChapter('V')} videos
     from ${chapters} where s.id = :subject and ${chapterFor(caller)} order by c.id`,
    { subject },
  ).map((row): Chapter => ({ ...row, published: !!row.published, key: opaque('chapter', row.id) }));

export const topicsOf = (chapter: number) =>
  store
    .all<Omit<Topic, 'key'>>('select id, name from topic where chapter = ? and removed = 0 order by id', chapter)
    .map((row): Topic => ({ ...row, key: opaque('topic', row.id) }));

/** What of a student's courses bears a text in its name, whatever its case. */
export function searchCourses(caller: Caller, text: string) {
  const wanted = text.trim().toLowerCase();
  if (!wanted) return { chapters: [], topics: [] };
  const found = <Row extends { name: string }>(sql: string) =>
    // The database only knows the case of Latin letters.
    all<Row>(caller, sql).filter(({ name }) => name.toLowerCase().includes(wanted));
  return {
    chapters: found<{ name: string; id: number; colour: string }>(
      `select c.id, c.name, s.colour from ${chapters} where ${chapterFor(caller)} order by s.id, c.id`,
    ).map(row => ({ ...row, key: opaque('chapter', row.id) })),
    topics: found<{ name: string; id: number; colour: string }>(
      `select t.id, t.name, s.colour from ${chapters} join topic t on t.chapter = c.id
       where t.removed = 0 and ${chapterFor(caller)} order by s.id, c.id, t.id`,
    ).map(row => ({ ...row, key: opaque('topic', row.id) })),
  };
}

/* What can be linked to a subject or a batch, and what is. */

interface LinkRow {
  id: number;
  name: string;
  linkId: number | null;
}
const candidate =
  (link: string, key: (id: number) => string = String) =>
  (row: LinkRow): Candidate => ({
    ...row,
    key: key(row.id),
    link: keyOf(link, row.linkId),
  });
export const classCandidates = (caller: Caller, subject: number) =>
  all<LinkRow>(
    caller,
    `select k.id, k.name, l.id linkId from class k
       left join subject_class l on l.class = k.id and l.learning_subject = :subject
     where k.branch = :head and ${current} order by k.position, k.id`,
    { subject },
  ).map(candidate('subject class'));
export const authorCandidates = (caller: Caller, subject: number) =>
  all<LinkRow>(
    caller,
    `select a.id, ${fullName} name, l.id linkId from account a join person p on p.id = a.person
       left join subject_author l on l.account = a.id and l.learning_subject = :subject
     where ${staff} order by name, a.id`,
    { subject },
  ).map(candidate('subject author', id => opaque('member', id)));

/** The batches that run; a teacher's are those whose subjects the teacher writes. */
export const batchesOf = (caller: Caller) =>
  all<Omit<Batch, 'key' | 'classKey'>>(
    caller,
    `select b.id, b.name, k.id classId, k.name className from section b join class k on k.id = b.class
       left join batch r on r.section = b.id
     where b.branch = :branch and ${current} and today() <= coalesce(r.ends, '9999')
       and (:all or exists (select 1 from subject_class l join learning_subject s on s.id = l.learning_subject
         where l.class = k.id and ${subjectFor(caller)}))
     order by k.position, k.id, b.id`,
  ).map((row): Batch => ({ ...row, key: String(row.id), classKey: String(row.classId) }));
export const subjectsOfClass = (caller: Caller, studied: number) =>
  all<{ id: number; name: string }>(
    caller,
    `select s.id, s.name from learning_subject s join subject_class l on l.learning_subject = s.id
     where l.class = :studied and ${subjectFor(caller)} order by s.id`,
    { studied },
  ).map(row => ({ ...row, key: opaque('learning subject', row.id) }));
export const batchChapters = (caller: Caller, batch: number, subject: number) =>
  all<Omit<BatchChapter, 'key' | 'link'>>(
    caller,
    `select c.id, c.name, l.id linkId from chapter c
       left join batch_chapter l on l.chapter = c.id and l.section = :batch
     where c.learning_subject = :subject and c.removed = 0 order by c.id`,
    { batch, subject },
  ).map(
    (row): BatchChapter => ({
      ...row,
      key: opaque('chapter', row.id),
      link: keyOf('batch chapter', row.linkId),
    }),
  );

/** With a class go its subjects that the course taught: they can be linked anew. */
export const unlinkClass = (link: number) =>
  store.transaction(() => {
    store.run(
      `delete from subject_taught where (learning_subject, subject) in (select l.learning_subject, u.id
         from subject_class l join subject u on u.class = l.class where l.id = ?)`,
      link,
    );
    store.run('delete from subject_class where id = ?', link);
  });

/* What is written */

type Table = 'learning_subject' | 'chapter' | 'topic';
export const renameIn = (table: Table, id: number, name: string) =>
  store.run(
    `update ${table} set name = ?${table === 'learning_subject' ? '' : ', changed = 1'} where id = ?`,
    name,
    id,
  );
/** What was learned with it stays. */
export const removeFrom = (table: Table | 'material', id: number) =>
  store.run(`update ${table} set removed = 1 where id = ?`, id);
export const addSubject = ({ branch }: Caller, name: string, colour: string) =>
  store.add('learning_subject', { branch, name, colour });
export const addChapter = (subject: number, name: string) => store.add('chapter', { learning_subject: subject, name });
export const publishChapter = (id: number, isPublic: boolean) =>
  store.run('update chapter set published = ? where id = ?', Number(isPublic), id);
export const addTopic = (chapter: number, name: string) => store.add('topic', { chapter, name });

/** Links two records once: what is linked already keeps its link. */
export function link(table: 'subject_class' | 'subject_author' | 'batch_chapter', ends: Record<string, number>) {
  const columns = Object.keys(ends);
  const values = Object.values(ends);
  store.run(`insert into ${table}(${columns}) values (?, ?) on conflict do nothing`, ...values);
  const found = store.one<{ id: number }>(`select id from ${table} where ${columns.join(' = ? and ')} = ?`, ...values)!;
  return store.isAdding(table, found.id);
}
export function linkAuthor(subject: number, account: number) {
  store.run('delete from former_author where learning_subject = ? and account = ?', subject, account);
  return link('subject_author', { learning_subject: subject, account });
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
