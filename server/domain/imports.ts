/**
 * A branch copies subjects of Learn (`learning_subject`) from the head branch, alone or with their content. Each copy
 * has the id of its original in `source`.
 *
 * - "Import" (`take...`) copies what the branch chooses, and brings back copies that it has removed.
 * - "Sync" (`sync...`) adds what is new at the head branch and renews what has changed there. What the branch has
 *   changed or removed itself stays as it is.
 */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { classRunsSql, sqlValues } from './courses.ts';
import { isStaffSql } from './roles.ts';
import { idOfKey, signedKey } from './secrets.ts';

export interface HeadSubject {
  id: number;
  name: string;
  colour: string;
}
/** Whether the caller's branch can copy a "learning_subject s". The head branch copies nothing from itself. */
const canBeTakenSql = 's.branch = :head and s.branch <> :branch and s.removed = 0';

/** Finds a subject that the caller's branch can copy. */
export const headSubjectOf = (caller: Caller, key: string) =>
  store.one<HeadSubject>(
    `select s.id, s.name, s.colour from learning_subject s where s.id = :id and ${canBeTakenSql}`,
    { ...sqlValues(caller), id: idOfKey('learning subject', key) },
  );

interface Named {
  id: number;
  name: string;
}
/** The classes with subjects that the caller's branch can copy. */
export const headClasses = (caller: Caller) =>
  store.all<Named>(
    `select class.id, class.name from class where ${classRunsSql} and exists (select 1 from subject_class l
       join learning_subject s on s.id = l.learning_subject where l.class = class.id and ${canBeTakenSql})
     order by class.position, class.id`,
    sqlValues(caller),
  );

/** The copy that the branch has of a "learning_subject s" of the head branch. */
const copySql = 'select id from learning_subject where source = s.id and branch = :branch';
/** The subjects of a class at the head branch. `takenSql` is the condition for `taken`. */
const subjectsAtHead = (caller: Caller, classId: number, takenSql: string) =>
  store
    .all<Named & { taken: number }>(
      `select s.id, s.name, ${takenSql} taken
       from learning_subject s join subject_class l on l.learning_subject = s.id
       where l.class = :classId and ${canBeTakenSql} order by s.id`,
      { ...sqlValues(caller), classId },
    )
    .map(row => ({ ...row, key: signedKey('learning subject', row.id) }));
/**
 * The subjects of a class at the head branch. `taken` is 1 if the class studies this branch's copy of the subject. A copy
 * that the branch has removed doesn't count, nor one that only other classes study, so the subject can be copied again.
 */
export const headSubjects = (caller: Caller, classId: number) =>
  subjectsAtHead(
    caller,
    classId,
    `exists (${copySql} and removed = 0 and id in (select learning_subject from subject_class where class = :classId))`,
  );
/**
 * The same subjects, but `taken` is 1 if this branch has ever copied chapters of the subject. It is only a note for the
 * person, because content can be copied again and again.
 */
export const headContents = (caller: Caller, classId: number) => {
  const hasCopiedChapterSql = `exists (
    select 1 from chapter where source is not null and learning_subject = (${copySql}))`;
  return subjectsAtHead(caller, classId, hasCopiedChapterSql);
};

/**
 * The class :onlyClass and those that follow it in later academic sessions. The next session may have been prepared
 * already, and its class would find empty pages on the first day of the year.
 */
const classAndFollowingSql = `select c.id from class chosen join class c on c.branch = chosen.branch and c.name = chosen.name
  left join academic_session year on year.id = c.academic_session
  where chosen.id = :onlyClass and (c.id = chosen.id
    or year.starts > (select starts from academic_session where id = chosen.academic_session))`;
/** Lets the classes of a subject study its copy `id` too, or only one of them, and links the copy to their timetables. */
function takeClasses(id: number, source: number, onlyClass: Named | undefined) {
  const values = { id, source, onlyClass: onlyClass?.id ?? null };
  const isWantedSql = onlyClass ? `class in (${classAndFollowingSql})` : 'true';
  store.run(
    `insert into subject_class(learning_subject, class)
     select :id, class from subject_class where learning_subject = :source and ${isWantedSql}
     on conflict do nothing`,
    values,
  );
  store.run(
    `insert into subject_taught(learning_subject, subject)
     select :id, s.id from subject_taught taught join subject s on s.id = taught.subject
     where taught.learning_subject = :source and ${isWantedSql}
     on conflict do nothing`,
    values,
  );
}
/**
 * Copies a subject of the head branch, unless this branch has a copy, and returns the id of the copy. A new copy, and
 * one that this branch had removed, gets the classes, links to timetables and authors of the original. An earlier copy
 * only gets the class for which the subject was chosen: the head branch may have added it since.
 */
function takeSubject({ branch }: Caller, { id: source, name, colour }: HeadSubject, schoolClass: Named | undefined) {
  const copy = store.one<{ id: number; removed: number }>(
    'select id, removed from learning_subject where source = ? and branch = ?',
    source,
    branch,
  );
  if (copy && !copy.removed) {
    if (schoolClass) takeClasses(copy.id, source, schoolClass);
    return copy.id;
  }
  if (copy) store.change('learning_subject', copy.id, { removed: 0 });
  const id = copy?.id ?? store.add('learning_subject', { branch, name, colour, source });
  takeClasses(id, source, undefined);
  // Authors whom the branch had taken off the subject before it removed the copy become authors again.
  store.run('delete from former_author where learning_subject = ?', id);
  takeAuthors(id, source, branch);
  return id;
}
/**
 * Makes the original's authors who also work in this branch authors of the copy `id`, unless the branch has taken them
 * off it.
 */
const takeAuthors = (id: number, source: number, branch: number) =>
  store.run(
    `insert into subject_author(learning_subject, account)
     select :id, here.id from subject_author author join account there on there.id = author.account
       join account here on here.person = there.person and here.branch = :branch and here.active = 1
         and ${isStaffSql('here')}
     where author.learning_subject = :source
       and here.id not in (select account from former_author where learning_subject = :id)
     on conflict do nothing`,
    { id, branch, source },
  );
/** Copies the subjects that the branch has chosen for a class. Earlier versions of the app don't name the class. */
export const takeSubjects = (caller: Caller, subjects: readonly HeadSubject[], schoolClass: Named | undefined) =>
  store.transaction(() => {
    for (const subject of subjects) takeSubject(caller, subject, schoolClass);
  });

/** The subjects "s" of a branch that are copies, if their originals still exist. */
const findCopies = (branch: number, conditionSql = 'true') =>
  store.all<{ id: number; source: number }>(
    `select s.id, s.source from learning_subject s join learning_subject original on original.id = s.source
     where s.branch = ? and s.removed = 0 and original.removed = 0 and ${conditionSql}`,
    branch,
  );
export const syncAuthors = ({ branch }: Caller) =>
  store.transaction(() => {
    for (const { id, source } of findCopies(branch)) takeAuthors(id, source, branch);
  });

/* Content: first the chapters, then the topics and material of each chapter. */

/** `source` is a record of the head branch, `target` this branch's copy of it. */
interface Copying {
  source: number;
  target: number;
  /** Whether rows that this branch has removed are restored. */
  restoresRemoved: boolean;
}

/** What is copied from one table. `parent` is the column with the record to which a row belongs. */
interface CopiedTable {
  table: 'chapter' | 'topic' | 'material';
  parent: string;
  columns: string;
  /** Whether the table has a column `time`. A copy gets the time at which it is made. */
  hasTime?: boolean;
  /** Which rows "h" of the head branch can be copied. */
  isReadySql: string;
}
const chapters: CopiedTable = {
  table: 'chapter',
  parent: 'learning_subject',
  columns: 'name',
  // Unpublished chapters are not copied. If a copied one is unpublished later, its new content is not copied either.
  isReadySql: 'h.published = 1',
};
const topics: CopiedTable = { table: 'topic', parent: 'chapter', columns: 'name', isReadySql: 'true' };
const material: CopiedTable = {
  table: 'material',
  parent: 'chapter',
  columns: 'kind, title, text, link, size, duration, tag',
  hasTime: true,
  isReadySql: 'true',
};

/**
 * Copies the rows of one table that belong to `source`, so that they also belong to `target`. Returns the copied rows
 * with the ids of their originals.
 */
function copyRows(
  { table, parent, columns, hasTime, isReadySql }: CopiedTable,
  { source, target, restoresRemoved }: Copying,
) {
  const values = { source, target, now: now() };
  const offeredSql = `select h.id from ${table} h where h.${parent} = :source and h.removed = 0 and ${isReadySql}`;
  const isOfferedCopySql = `${parent} = :target and source in (${offeredSql})`;
  const timeColumn = hasTime ? ', time' : '';
  const timeValue = hasTime ? ', :now' : '';
  // Add the rows that were never copied.
  store.run(
    `insert into ${table}(${parent}, source, ${columns}${timeColumn})
     select :target, original.id, ${columns}${timeValue} from ${table} original where original.id in (${offeredSql})
       and not exists (select 1 from ${table} where source = original.id and ${parent} = :target)
     order by original.id`,
    values,
  );
  if (restoresRemoved) {
    // A restored row counts as unchanged, so the next statement updates it.
    store.run(`update ${table} set removed = 0, changed = 0 where ${isOfferedCopySql} and removed = 1`, values);
  }
  // Update the copies that this branch has not changed.
  store.run(
    `update ${table} set (${columns}) = (select ${columns} from ${table} original where original.id = ${table}.source)
     where ${isOfferedCopySql} and changed = 0 and removed = 0`,
    values,
  );
  return store.all<{ id: number; source: number; changed: number }>(
    `select id, source, changed from ${table} where ${isOfferedCopySql} and removed = 0`,
    values,
  );
}
/** Copies the chapters of a subject with all their content. */
function copyContent(subject: Copying) {
  for (const { id: chapterId, source } of copyRows(chapters, subject)) {
    const chapter = { source, target: chapterId, restoresRemoved: subject.restoresRemoved };
    copyRows(topics, chapter);
    for (const copy of copyRows(material, chapter)) {
      if (!copy.changed) copyTopicLinks(copy, chapterId);
    }
  }
}
/** Links the copy of a summary, file or video to this branch's copies of the original's topics. */
function copyTopicLinks({ id, source }: { id: number; source: number }, chapter: number) {
  store.run('delete from material_topic where material = ?', id);
  store.run(
    `insert into material_topic(material, topic) select :id, t.id from material_topic l
     join topic t on t.source = l.topic and t.chapter = :chapter where l.material = :source`,
    { id, chapter, source },
  );
}
export const takeContents = (caller: Caller, subjects: readonly HeadSubject[], schoolClass: Named) =>
  store.transaction(() => {
    for (const subject of subjects) {
      copyContent({ source: subject.id, target: takeSubject(caller, subject, schoolClass), restoresRemoved: true });
    }
  });
/**
 * Updates the copied content. Subjects without any copied chapter are skipped: the branch never asked for their
 * content.
 */
export const syncContents = ({ branch }: Caller) =>
  store.transaction(() => {
    const hasContentSql = 'exists (select 1 from chapter where learning_subject = s.id and source is not null)';
    for (const { id, source } of findCopies(branch, hasContentSql)) {
      copyContent({ source, target: id, restoresRemoved: false });
    }
  });

/* Links between the subjects of a class's timetable (`subject`) and the subjects of Learn that teach them. */

/** Whether a "subject" of a timetable is linked to a subject of Learn. */
const isLinkedSql = `exists (select 1 from subject_taught t join learning_subject s on s.id = t.learning_subject
  where t.subject = subject.id and s.branch = :branch and s.removed = 0)`;
/** Whether the class of this "subject" studies a subject of Learn with the same name, which needs no link. */
const hasSameNameSql = `exists (select 1 from subject_class l join learning_subject s on s.id = l.learning_subject
  where l.class = subject.class and s.branch = :branch and s.removed = 0 and s.name = subject.name)`;
const isUnlinkedSql = `not ${isLinkedSql} and not ${hasSameNameSql}`;
export const unlinkedClasses = (caller: Caller) =>
  store.all<Named>(
    `select class.id, class.name from class where class.branch = :head and ${classRunsSql}
       and exists (select 1 from subject where subject.class = class.id and ${isUnlinkedSql})
     order by class.position, class.id`,
    sqlValues(caller),
  );
export const unlinkedSubjects = (caller: Caller, classId: number) =>
  store.all<Named>(`select id, name from subject where class = :classId and ${isUnlinkedSql} order by id`, {
    ...sqlValues(caller),
    classId,
  });
/** Links each subject of the class's timetable to the subject of Learn at the same position of the other list. */
export const linkSubjects = (subjects: readonly Named[], learningSubjects: readonly Named[], classId: number) =>
  store.transaction(() => {
    for (const [index, subject] of subjects.entries()) {
      const learningSubject = learningSubjects[index]!.id;
      store.addIfMissing('subject_taught', { subject: subject.id, learning_subject: learningSubject });
      store.addIfMissing('subject_class', { learning_subject: learningSubject, class: classId });
    }
  });
