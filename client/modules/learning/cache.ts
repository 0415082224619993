/**
 * What the learning page keeps on the device: every list as it was last read, to be shown at once and without a
 * connection, and the topics that were opened last. Separately installed pages use the same tables, so their names and
 * columns stay.
 */
import { escapeName, joiner, readName } from '../../../contract/attachments.ts';
import type { Statement, Value } from '../../device/database.ts';
import { account } from '../../frame/session.ts';
import { ownRowsOf, rows, section, sql } from '../../kit/cache.ts';

/** Subjects, chapters, topics, summaries, files, videos, questions */
export type Kind = 'SUB' | 'CHAP' | 'TPC' | 'SUM' | 'NOT' | 'VDO' | 'QUES';
/** One row of a list: its ids, and the parts of its packed name. */
export interface KeptRow {
  id: string;
  key: string;
  parts: readonly (string | number | null)[];
  /** Names of classes and authors, each joined by ",". */
  classes?: string;
  authors?: string;
}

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
  await sql(
    Object.entries(tables).map(([name, columns]) => ({
      sql: `CREATE TABLE IF NOT EXISTS ${name}(id integer primary key autoincrement, ${columns})`,
    })),
  );
  // Tables of the time before.
  const [found] = await rows("SELECT 1 FROM sqlite_master WHERE name = 'Elearn' AND sql LIKE '%clasAthr%'");
  if (!found) await sql([{ sql: 'ALTER TABLE Elearn ADD COLUMN clasAthr' }]);
}
/** Nothing is read or written before the tables are as they should be. */
const ready = createTables().catch(console.error);

const scope: Value[] = [account.ovid, account.bid, section, account.role];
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
