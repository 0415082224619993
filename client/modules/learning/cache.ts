/**
 * What the learning page keeps on the device: every list as it was last read, to be shown at once and without a
 * connection, and the topics that were opened last. Separately installed pages use the same tables, so their names and
 * columns stay.
 */
import { escapeName, joiner, readName } from '../../../contract/attachments.ts';
import type { Statement, Value } from '../../device/database.ts';
import { account } from '../../frame/session.ts';
import { ownRowsOf, rows, section, sql } from '../../kit/cache.ts';

/** Subjects, chapters, topics, summaries, files, videos, questions with their answers and comments, tests */
export type Kind = 'SUB' | 'CHAP' | 'TPC' | 'SUM' | 'NOT' | 'VDO' | 'QUES' | 'ANS' | 'CMNT' | 'TEST';
/** One row of a list: its ids, and the parts of its packed name. */
export interface KeptRow {
  id: string;
  key: string;
  parts: readonly (string | number | null)[];
  /** Names of classes and authors, each joined by ",". */
  classes?: string;
  authors?: string;
}

/** How rows are kept that consist of texts alone: field by field. */
export const inFields = <Row extends { id: string; key: string }>(fields: readonly (keyof Row)[]) => ({
  pack: (row: Row): KeptRow => ({
    id: row.id,
    key: row.key,
    parts: fields.map(field => row[field] as string | null),
  }),
  read: (_id: string, _key: string, parts: readonly string[]) =>
    Object.fromEntries(fields.map((field, at) => [field, parts[at] || null])) as unknown as Row,
});

const own = ownRowsOf('urole');
const tables = {
  Elearn:
    'pid char(30), cid char(30), cdid char(30), name char(800), type char(4), ovid char(30), bid char(20), ' +
    'secid char(20), urole char(1), mapid char(20), mapdid char(20), sid char(20), sdid char(20), clasAthr',
  ElearnRecent:
    'tid char(30), tdid char(30), name char(100), ovid char(30), bid char(20), secid char(20), urole char(1), ' +
    'sub char(50)',
};
async function createTables() {
  const outcomes = await sql([
    ...Object.entries(tables).map(([name, columns]) => ({
      sql: `CREATE TABLE IF NOT EXISTS ${name}(id integer primary key autoincrement, ${columns})`,
    })),
    { sql: "SELECT 1 FROM sqlite_master WHERE name = 'Elearn' AND sql LIKE '%clasAthr%'" },
  ]);
  // Tables of the time before.
  if (!outcomes.at(-1)?.rows.length) await sql([{ sql: 'ALTER TABLE Elearn ADD COLUMN clasAthr' }]);
}
/** Nothing is read or written before the tables are as they should be. */
const ready = createTables().catch(console.error);

const scope: Value[] = [account.member, account.branch, section, account.role];
const pack = (parts: KeptRow['parts']) => parts.map(part => escapeName(String(part ?? ''))).join('@@');

/** Puts the lists of one parent in the place of those that were kept: all in one step, so that none is there twice. */
export async function keepLists(parent: string | number, lists: Partial<Record<Kind, readonly KeptRow[]>>) {
  await ready;
  await sql(
    Object.entries(lists).flatMap(([type, list]): Statement[] => [
      {
        sql: `DELETE FROM Elearn WHERE pid = ? AND type = ? AND ${own.sql}`,
        values: [String(parent), type, ...own.values],
      },
      {
        sql: `INSERT INTO Elearn(pid, cid, cdid, name, type, clasAthr, ovid, bid, secid, urole)
          VALUES(?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
        each: list.map(({ id, key, parts, classes = '', authors = '' }) => [
          ...[String(parent), id, key, pack(parts), type],
          classes || authors ? classes + joiner + authors : '',
          ...scope,
        ]),
      },
    ]),
  ).catch(console.error);
}

interface Row {
  cid: string;
  cdid: string;
  name: string;
  type: Kind;
  clasAthr: string | null;
}
type Found = Omit<KeptRow, 'parts'> & { parts: string[] };
/** The kept lists of one parent; nothing when none of them has a row. */
export async function readLists(
  parent: string | number,
  kinds: readonly Kind[],
): Promise<Partial<Record<Kind, Found[]>> | undefined> {
  await ready;
  const found = await rows<Row>(
    `SELECT cid, cdid, name, type, clasAthr FROM Elearn WHERE pid = ? AND type IN (${kinds.map(() => '?')}) AND ${own.sql}
     ORDER BY id`,
    ...[String(parent), ...kinds, ...own.values],
  );
  if (!found.length) return undefined;
  const lists: Partial<Record<Kind, Found[]>> = {};
  for (const { cid, cdid, name, type, clasAthr } of found) {
    const [classes = '', authors = ''] = (clasAthr ?? '').split(joiner);
    lists[type] = [
      ...(lists[type] ?? []),
      { id: cid, key: cdid, parts: name.split('@@').map(readName), classes, authors },
    ];
  }
  return lists;
}

/* What a student opened and can look for. */

export interface Hit {
  id: string;
  key: string;
  name: string;
  /** Of its subject. */
  colour: string;
}
/** The chapters and topics that the device knows. Compared here: the database knows the case of Latin letters alone. */
export async function searchKept(text: string) {
  await ready;
  const found = await rows<Row & { pid: string }>(
    `SELECT pid, cid, cdid, name, type FROM Elearn WHERE type IN ('SUB', 'CHAP', 'TPC') AND ${own.sql} ORDER BY id`,
    ...own.values,
  );
  const of = (type: Kind) => found.filter(row => row.type === type);
  const part = ({ name }: Row, at: number) => readName(name.split('@@')[at] ?? '');
  const colours = new Map(of('SUB').map(row => [row.cid, part(row, 1)]));
  const subjects = new Map(of('CHAP').map(row => [row.cid, row.pid]));
  const hits = (type: Kind, subjectOf: (parent: string) => string | undefined) =>
    of(type)
      .map((row): Hit => {
        const colour = colours.get(subjectOf(row.pid) ?? '') ?? 'blueD';
        return { id: row.cid, key: row.cdid, name: part(row, 0), colour };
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
/** Remembers that a topic was opened, and answers those that were opened last, newest first, each once. */
export async function keepVisit({ id, key, name, subject }: Visit): Promise<Visit[]> {
  const latest = `SELECT max(id) FROM ElearnRecent WHERE ${own.sql} GROUP BY tid ORDER BY max(id) DESC LIMIT ${mostVisits}`;
  await ready;
  const outcomes = await sql([
    {
      sql: `INSERT INTO ElearnRecent(tid, tdid, name, sub, ovid, bid, secid, urole) VALUES(?, ?, ?, ?, ?, ?, ?, ?)`,
      values: [id, key, name, subject, ...scope],
    },
    {
      sql: `DELETE FROM ElearnRecent WHERE ${own.sql} AND id NOT IN (${latest})`,
      values: [...own.values, ...own.values],
    },
    {
      sql: `SELECT tid id, tdid key, name, sub subject FROM ElearnRecent WHERE ${own.sql} ORDER BY ElearnRecent.id DESC`,
      values: own.values,
    },
  ]);
  return (outcomes.at(-1)?.rows ?? []) as unknown as Visit[];
}
