/**
 * What the learning page keeps on the device: every list as it was last read, to be shown at once and without a
 * connection, and the topics that were opened last.
 */
import { escapeName, joiner, readName } from '../../../contract/attachments.ts';
import { rowFromTexts, rowToTexts } from '../../../contract/replies.ts';
import type { Row as RowOf } from '../../../contract/service.ts';
import { lessons, visits } from '../../../contract/tables.ts';
import type { Statement } from '../../device/database.ts';
import { account } from '../../frame/session.ts';
import { ownRowsOf, prepareTables, rows, section, sql } from '../../kit/cache.ts';

/**
 * What a kept list has: subjects, chapters, topics, summaries, files, videos, questions with their answers and
 * comments, tests.
 */
export type Kind = 'SUB' | 'CHAP' | 'TPC' | 'SUM' | 'NOT' | 'VDO' | 'QUES' | 'ANS' | 'CMNT' | 'TEST';
/** One row of a list: its ids, and its other values, which lie together in the column of names. */
export interface KeptRow {
  id: string;
  key: string;
  parts: readonly (string | number | null)[];
  /** Names of classes and authors, each joined by ",". */
  classes?: string;
  authors?: string;
}

/** How rows of a method's table are kept: column by column. */
export const inColumns = <const S extends string>(columns: S) => ({
  pack: (row: RowOf<S> & { id: string; key: string }): KeptRow => ({
    id: row.id,
    key: row.key,
    parts: rowToTexts(columns, row),
  }),
  read: (_id: string, _key: string, parts: readonly string[]) => rowFromTexts(columns, parts),
});

/** The condition for rows of the open account. */
const own = ownRowsOf(lessons);
const { columns } = lessons;
/** Nothing is read or written before the tables are as they should be. */
const ready = prepareTables([lessons, visits]).catch(console.error);

/** Whose rows they are. */
const scope = {
  [columns.member]: account.member,
  [columns.branch]: account.branch,
  [columns.section]: section,
  [columns.role]: account.role,
};
const pack = (parts: KeptRow['parts']) => parts.map(part => escapeName(String(part ?? ''))).join('@@');

const { parent: parentColumn, id, key, names, type, about } = columns;
const columnNames = [parentColumn, id, key, names, type, about, ...Object.keys(scope)];
/**
 * Puts the lists of one parent in the place of those that were kept before: in one step, so that no row is there twice.
 */
export async function keepLists(parent: string | number, lists: Partial<Record<Kind, readonly KeptRow[]>>) {
  await ready;
  await sql(
    Object.entries(lists).flatMap(([type, list]): Statement[] => [
      {
        sql: `DELETE FROM ${lessons.name} WHERE ${columns.parent} = ? AND ${columns.type} = ? AND ${own.sql}`,
        values: [String(parent), type, ...own.values],
      },
      {
        sql: `INSERT INTO ${lessons.name}(${columnNames}) VALUES(${columnNames.map(() => '?')})`,
        each: list.map(({ id, key, parts, classes = '', authors = '' }) => [
          String(parent),
          id,
          key,
          pack(parts),
          type,
          classes || authors ? classes + joiner + authors : '',
          ...Object.values(scope),
        ]),
      },
    ]),
  ).catch(console.error);
}

interface Row {
  parent: string;
  id: string;
  key: string;
  names: string;
  type: Kind;
  about: string | null;
}
type Found = Omit<KeptRow, 'parts'> & { parts: string[] };
/** The kept lists of one parent. Nothing when all of them are empty. */
export async function readLists(
  parent: string | number,
  kinds: readonly Kind[],
): Promise<Partial<Record<Kind, Found[]>> | undefined> {
  await ready;
  const found = await rows<Row>(
    `SELECT ${lessons.all} FROM ${lessons.name}
     WHERE ${columns.parent} = ? AND ${columns.type} IN (${kinds.map(() => '?')}) AND ${own.sql} ORDER BY rowid`,
    String(parent),
    ...kinds,
    ...own.values,
  );
  if (!found.length) return undefined;
  const lists: Partial<Record<Kind, Found[]>> = {};
  for (const { id, key, names, type, about } of found) {
    const [classes = '', authors = ''] = (about ?? '').split(joiner);
    lists[type] = [...(lists[type] ?? []), { id, key, parts: names.split('@@').map(readName), classes, authors }];
  }
  return lists;
}

/* What a student has opened and can search */

export interface Hit {
  id: string;
  key: string;
  name: string;
  /** Of its subject. */
  colour: string;
}
/**
 * The chapters and topics that the device knows. Names are compared here: the database knows only the case of Latin
 * letters.
 */
export async function searchKept(text: string) {
  await ready;
  const found = await rows<Row>(
    `SELECT ${lessons.all} FROM ${lessons.name}
     WHERE ${columns.type} IN ('SUB', 'CHAP', 'TPC') AND ${own.sql} ORDER BY rowid`,
    ...own.values,
  );
  const rowsOf = (type: Kind) => found.filter(row => row.type === type);
  const part = ({ names }: Row, at: number) => readName(names.split('@@')[at] ?? '');
  const colours = new Map(rowsOf('SUB').map(row => [row.id, part(row, 1)]));
  const subjects = new Map(rowsOf('CHAP').map(row => [row.id, row.parent]));
  const hits = (type: Kind, subjectOf: (parent: string) => string | undefined) =>
    rowsOf(type)
      .map((row): Hit => {
        const colour = colours.get(subjectOf(row.parent) ?? '') ?? 'blueD';
        return { id: row.id, key: row.key, name: part(row, 0), colour };
      })
      // A topic is kept with its chapter, and with each topic of it that was opened.
      .filter(
        ({ id, name }, at, all) => name.toLowerCase().includes(text) && all.findIndex(one => one.id === id) === at,
      );
  return { chapters: hits('CHAP', subject => subject), topics: hits('TPC', chapter => subjects.get(chapter)) };
}

export interface Visit {
  id: string;
  key: string;
  name: string;
  subject: string;
}
const mostVisits = 25;
const visited = [
  visits.columns.id,
  visits.columns.key,
  visits.columns.name,
  visits.columns.subject,
  ...Object.keys(scope),
];
/** Remembers that a topic was opened, and answers those that were opened last, newest first, each once. */
export async function keepVisit({ id, key, name, subject }: Visit): Promise<Visit[]> {
  const latest = `SELECT max(rowid) FROM ${visits.name} WHERE ${own.sql}
    GROUP BY ${visits.columns.id} ORDER BY max(rowid) DESC LIMIT ${mostVisits}`;
  await ready;
  const outcomes = await sql([
    {
      sql: `INSERT INTO ${visits.name}(${visited}) VALUES(${visited.map(() => '?')})`,
      values: [id, key, name, subject, ...Object.values(scope)],
    },
    {
      sql: `DELETE FROM ${visits.name} WHERE ${own.sql} AND rowid NOT IN (${latest})`,
      values: [...own.values, ...own.values],
    },
    {
      sql: `SELECT ${visits.all} FROM ${visits.name} WHERE ${own.sql} ORDER BY rowid DESC`,
      values: own.values,
    },
  ]);
  return (outcomes.at(-1)?.rows ?? []) as unknown as Visit[];
}
