/**
 * Who uses which course: the classes that study a subject, its authors, and the chapters that are taught in a batch.
 * `courses.ts` explains the short names in the SQL.
 */
import type { BatchChapter, Candidate } from '../../contract/services/courses.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { classRunsSql, findAll, findOne, worksHereSql } from './courses.ts';
import { fullNameSql } from './names.ts';
import { idOfKey, signedKey } from './secrets.ts';

/** The tables with the links of a subject, by the kind of id that calls send for a link. */
const linkTables = { 'subject class': 'subject_class', 'subject author': 'subject_author' };
/** Makes the function that finds a link of this kind by its id. */
export const linkOf = (kind: keyof typeof linkTables) => (caller: Caller, key: string) =>
  findOne<{ id: number }>(
    caller,
    `select l.id from ${linkTables[kind]} l join learning_subject s on s.id = l.learning_subject
     where l.id = :id and s.branch = :branch`,
    { id: idOfKey(kind, key) },
  );
/** Finds the link between a batch and a chapter that is taught there. */
export const batchChapterOf = (caller: Caller, key: string) =>
  findOne<{ id: number }>(
    caller,
    'select l.id from batch_chapter l join section b on b.id = l.section where l.id = :id and b.branch = :branch',
    { id: idOfKey('batch chapter', key) },
  );

/* The classes, authors and chapters that can be linked to a subject or a batch, with the links that exist. */

interface LinkRow {
  /** The id of the class or account, not that of the link. */
  id: number;
  name: string;
  /** Null if there is no link. */
  linkId: number | null;
}
const keyOfLink = (kind: string, id: number | null) => (id === null ? null : signedKey(kind, id));
/** Calls name a class by its plain id, so that is its `key` here. */
export const classCandidates = (caller: Caller, subject: number) =>
  findAll<LinkRow>(
    caller,
    `select class.id, class.name, l.id linkId from class
       left join subject_class l on l.class = class.id and l.learning_subject = :subject
     where class.branch = :head and ${classRunsSql} order by class.position, class.id`,
    { subject },
  ).map((row): Candidate => ({ ...row, key: String(row.id), linkKey: keyOfLink('subject class', row.linkId) }));
export const authorCandidates = (caller: Caller, subject: number) =>
  findAll<LinkRow>(
    caller,
    `select a.id, ${fullNameSql} name, l.id linkId from account a join person p on p.id = a.person
       left join subject_author l on l.account = a.id and l.learning_subject = :subject
     where ${worksHereSql} order by lower(${fullNameSql}), a.id`,
    { subject },
  ).map(
    (row): Candidate => ({
      ...row,
      key: signedKey('member', row.id),
      linkKey: keyOfLink('subject author', row.linkId),
    }),
  );

export const batchChapters = (caller: Caller, batch: number, subject: number) =>
  findAll<Omit<BatchChapter, 'key' | 'linkKey'>>(
    caller,
    `select c.id, c.name, l.id linkId from chapter c
       left join batch_chapter l on l.chapter = c.id and l.section = :batch
     where c.learning_subject = :subject and c.removed = 0 order by c.id`,
    { batch, subject },
  ).map(
    (row): BatchChapter => ({
      ...row,
      key: signedKey('chapter', row.id),
      linkKey: keyOfLink('batch chapter', row.linkId),
    }),
  );

/**
 * Ends the link between a class and a learning subject. Subjects of the class's timetable that were linked to the same
 * learning subject lose that link too, so that the office can link them to another one.
 */
export const unlinkClass = (linkId: number) =>
  store.transaction(() => {
    store.run(
      `delete from subject_taught where (learning_subject, subject) in (select l.learning_subject, subject.id
         from subject_class l join subject on subject.class = l.class where l.id = ?)`,
      linkId,
    );
    store.run('delete from subject_class where id = ?', linkId);
  });

/**
 * Links two records, unless they are linked already, and returns the link's id. `ids` has the ids of both records by
 * column, as `{ section: 5, chapter: 12 }`.
 */
export function linkOnce(table: 'subject_class' | 'subject_author' | 'batch_chapter', ids: Record<string, number>) {
  const columns = Object.keys(ids);
  const values = Object.values(ids);
  store.run(`insert into ${table}(${columns.join(',')}) values (?, ?) on conflict do nothing`, ...values);
  const isThisLinkSql = columns.map(column => `${column} = ?`).join(' and ');
  const link = store.one<{ id: number }>(`select id from ${table} where ${isThisLinkSql}`, ...values)!;
  // `store.run` doesn't note what it adds, but `domain/replies.ts` has to see when somebody deletes the link again.
  return store.noteAdded(table, link.id);
}
export function linkAuthor(subject: number, account: number) {
  store.run('delete from former_author where learning_subject = ? and account = ?', subject, account);
  return linkOnce('subject_author', { learning_subject: subject, account });
}
/** Notes who was taken off a subject, so that "Sync Authors" doesn't bring the author back. */
export function unlinkAuthor(linkId: number) {
  store.run(
    `insert into former_author(learning_subject, account)
     select learning_subject, account from subject_author where id = ? on conflict do nothing`,
    linkId,
  );
  store.run('delete from subject_author where id = ?', linkId);
}
export const unlinkChapter = (linkId: number) => store.run('delete from batch_chapter where id = ?', linkId);
