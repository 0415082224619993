/**
 * Taking courses over from the head branch. Each record remembers what it was copied from. To bring them up to date adds
 * what is new and what has changed there, and leaves alone whatever the branch has changed or removed itself. To take them
 * over again also brings back what it removed.
 */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { opaque, reveal } from './secrets.ts';

export interface HeadSubject {
  id: number;
  name: string;
  colour: string;
}
/** The head branch takes nothing over from itself. */
const ofHead = 's.branch = :head and s.branch <> :branch and s.removed = 0';
const valuesOf = ({ branch, head, academicSession: session }: Caller, more = {}) => ({
  branch,
  head,
  session,
  ...more,
});
const current = '(k.academic_session = :session or k.academic_session is null)';

export const headSubjectOf = (caller: Caller, id: string) =>
  store.one<HeadSubject>(
    `select s.id, s.name, s.colour from learning_subject s where s.id = :id and ${ofHead}`,
    valuesOf(caller, { id: reveal('learning subject', id) }),
  );

interface Named {
  id: number;
  name: string;
}
export const headClasses = (caller: Caller) =>
  store.all<Named>(
    `select k.id, k.name from class k where ${current} and exists (select 1 from subject_class l
       join learning_subject s on s.id = l.learning_subject where l.class = k.id and ${ofHead}) order by k.position, k.id`,
    valuesOf(caller),
  );

/** The copy that the branch has of a subject, and whether its content came along. */
const copy = 'select id from learning_subject where source = s.id and branch = :branch';
const hasContent = `exists (select 1 from chapter where source is not null and learning_subject = (${copy}))`;
export const headSubjects = (caller: Caller, studied: number, what: 'subject' | 'content') =>
  store
    .all<Named & { taken: number }>(
      `select s.id, s.name, ${what === 'subject' ? `exists (${copy} and removed = 0)` : hasContent} taken
       from learning_subject s join subject_class l on l.learning_subject = s.id
       where l.class = :studied and ${ofHead} order by s.id`,
      valuesOf(caller, { studied }),
    )
    .map(row => ({ ...row, key: opaque('learning subject', row.id) }));

/** The branch's own copy of a subject: the one that it has, or with classes and authors a new one or that it removed. */
function takeSubject(caller: Caller, { id: source, name, colour }: HeadSubject) {
  const { branch } = caller;
  const found = store.one<{ id: number; removed: number }>(
    'select id, removed from learning_subject where source = ? and branch = ?',
    source,
    branch,
  );
  if (found && !found.removed) return found.id;
  const id = found?.id ?? store.add('learning_subject', { branch, name, colour, source });
  store.run('update learning_subject set removed = 0 where id = ?', id);
  for (const [table, column] of [
    ['subject_class', 'class'],
    ['subject_taught', 'subject'],
  ]) {
    store.run(
      `insert into ${table}(learning_subject, ${column})
       select ?, ${column} from ${table} where learning_subject = ? on conflict do nothing`,
      id,
      source,
    );
  }
  store.run('delete from former_author where learning_subject = ?', id);
  takeAuthors(id, source, branch);
  return id;
}
/** Authors of the head branch write here too when they are on this branch's staff. */
const takeAuthors = (id: number, source: number, branch: number) =>
  store.run(
    `insert into subject_author(learning_subject, account)
     select ?, own.id from subject_author w join account a on a.id = w.account
       join account own on own.person = a.person and own.branch = ? and own.active = 1 and own.role not in ('S', 'I')
     where w.learning_subject = ? and own.id not in (select account from former_author where learning_subject = ?)
     on conflict do nothing`,
    id,
    branch,
    source,
    id,
  );
export const takeSubjects = (caller: Caller, subjects: readonly HeadSubject[]) =>
  store.transaction(() => {
    for (const subject of subjects) takeSubject(caller, subject);
  });

const copies = (branch: number, which = '') =>
  store.all<{ id: number; source: number }>(
    `select s.id, s.source from learning_subject s join learning_subject h on h.id = s.source
     where s.branch = ? and s.removed = 0 and h.removed = 0 ${which}`,
    branch,
  );
export const syncAuthors = ({ branch }: Caller) =>
  store.transaction(() => {
    for (const { id, source } of copies(branch)) takeAuthors(id, source, branch);
  });

/* Content: chapters, then what belongs to them. */

interface Step {
  table: 'chapter' | 'topic' | 'material';
  parent: string;
  columns: string;
}
const steps: Step[] = [
  { table: 'chapter', parent: 'learning_subject', columns: 'name' },
  { table: 'topic', parent: 'chapter', columns: 'name' },
  { table: 'material', parent: 'chapter', columns: 'kind, title, text, link, size, duration, tag' },
];
/** Drafts of the head branch stay there, also what is written in a chapter that was taken back after it was copied. */
const ready = { chapter: 'and h.published = 1', topic: '', material: '' };

/** Copies or renews the records under one parent, and answers which is the copy of which. */
function take({ table, parent, columns }: Step, source: number, target: number, again: boolean) {
  const time = table === 'material' ? ', time' : '';
  const values = { source, target, now: now() };
  const offered = `select h.id from ${table} h where h.${parent} = :source and h.removed = 0 ${ready[table]}`;
  store.run(
    `insert into ${table}(${parent}, source, ${columns}${time})
     select :target, h.id, ${columns}${time && ', :now'} from ${table} h where h.id in (${offered})
       and not exists (select 1 from ${table} where source = h.id and ${parent} = :target) order by h.id`,
    values,
  );
  if (again) {
    store.run(
      `update ${table} set removed = 0, changed = 0 where ${parent} = :target and removed = 1 and source in (${offered})`,
      values,
    );
  }
  store.run(
    `update ${table} set (${columns}) = (select ${columns} from ${table} h where h.id = ${table}.source)
     where ${parent} = :target and changed = 0 and removed = 0 and source in (${offered})`,
    values,
  );
  return store.all<{ id: number; source: number; changed: number }>(
    `select id, source, changed from ${table} where ${parent} = :target and removed = 0 and source in (${offered})`,
    values,
  );
}
function takeContent(subject: number, source: number, again = false) {
  const [chapters, topics, material] = steps as [Step, Step, Step];
  for (const chapter of take(chapters, source, subject, again)) {
    take(topics, chapter.source, chapter.id, again);
    for (const { id, source: from, changed } of take(material, chapter.source, chapter.id, again)) {
      if (changed) continue;
      store.run('delete from material_topic where material = ?', id);
      store.run(
        `insert into material_topic(material, topic) select ?, t.id from material_topic l
         join topic t on t.source = l.topic and t.chapter = ? where l.material = ?`,
        id,
        chapter.id,
        from,
      );
    }
  }
}
export const importContent = (caller: Caller, subjects: readonly HeadSubject[]) =>
  store.transaction(() => {
    for (const subject of subjects) takeContent(takeSubject(caller, subject), subject.id, true);
  });
/** Only of subjects whose content was taken over before. */
export const syncContent = ({ branch }: Caller) =>
  store.transaction(() => {
    const which = 'and exists (select 1 from chapter where learning_subject = s.id and source is not null)';
    for (const { id, source } of copies(branch, which)) takeContent(id, source);
  });

/* The subjects of a class's timetable, which a branch's courses teach. */

/** Nothing is to do for a subject whose name the class studies already. */
const pending = `not exists (select 1 from subject_taught t join learning_subject s on s.id = t.learning_subject
    where t.subject = u.id and s.branch = :branch and s.removed = 0)
  and not exists (select 1 from subject_class l join learning_subject s on s.id = l.learning_subject
    where l.class = u.class and s.branch = :branch and s.removed = 0 and s.name = u.name)`;
export const pendingClasses = (caller: Caller) =>
  store.all<Named>(
    `select k.id, k.name from class k where k.branch = :head and ${current}
       and exists (select 1 from subject u where u.class = k.id and ${pending}) order by k.position, k.id`,
    valuesOf(caller),
  );
export const pendingSubjects = (caller: Caller, studied: number) =>
  store.all<Named>(
    `select u.id, u.name from subject u where u.class = :studied and ${pending} order by u.id`,
    valuesOf(caller, { studied }),
  );
export const tieSubjects = (subjects: readonly Named[], targets: readonly Named[], studied: number) =>
  store.transaction(() => {
    for (const [at, subject] of subjects.entries()) {
      const target = targets[at]!.id;
      store.run(
        'insert into subject_taught(subject, learning_subject) values (?, ?) on conflict do nothing',
        subject.id,
        target,
      );
      store.run(
        'insert into subject_class(learning_subject, class) values (?, ?) on conflict do nothing',
        target,
        studied,
      );
    }
  });
