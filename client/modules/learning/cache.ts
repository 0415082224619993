/**
 * The learning page's cache on the device. It has every list as the server last sent it, so that lists show at once and
 * without a connection, and the topics that the student opened last.
 */
import { escapeName, joiner, unescapeName } from '../../../contract/attachments.ts';
import { rowFromTexts, rowToTexts } from '../../../contract/replies.ts';
import type { Row as ReplyRow } from '../../../contract/service.ts';
import { colours } from '../../../contract/services/courses.ts';
import { learningRows, openedTopics } from '../../../contract/tables.ts';
import type { Statement } from '../../device/database.ts';
import { account } from '../../frame/session.ts';
import { ownerConditionOf, prepareTables, rows, sql, storedSection } from '../../kit/cache.ts';
import { nameContains } from '../../kit/search.ts';

/** The cached lists, with the codes that tell their rows apart in the table. */
const typeCodes = {
  subjects: 'SUB',
  chapters: 'CHAP',
  topics: 'TPC',
  summaries: 'SUM',
  files: 'NOT',
  videos: 'VDO',
  questions: 'QUES',
  answers: 'ANS',
  comments: 'CMNT',
  tests: 'TEST',
} as const;
export type ListName = keyof typeof typeCodes;
/** One row of a cached list. */
export interface KeptRow {
  id: string;
  /** The signed key that calls send for the record. */
  key: string;
  /** All other values of the row, which the table has joined in one column. */
  parts: readonly (string | number | null)[];
  /** The names of a subject's classes and of its authors, joined by ",". */
  classes?: string;
  authors?: string;
}

/** Converts rows of a server reply to cached rows and back. The `parts` have all `columns`, also the id and the key. */
export const converterFor = <const S extends string>(columns: S) => ({
  pack: (row: ReplyRow<S> & { id: string; key: string }): KeptRow => ({
    id: row.id,
    key: row.key,
    parts: rowToTexts(columns, row),
  }),
  unpack: (parts: readonly string[]) => rowFromTexts(columns, parts),
});

/** The condition for the rows of the open account: all accounts of a device share the tables. */
const ownerCondition = ownerConditionOf(learningRows);
const { columns } = learningRows;
/** Resolves when the tables exist with all their columns. All functions that read or write the tables wait for this. */
const tablesReady = prepareTables([learningRows, openedTopics]).catch(console.error);

/** A row of the table `learningRows`, which has the rows of all cached lists. */
interface StoredRow {
  /**
   * The record to which the list belongs. Chapters have the id of their subject here, and summaries that of their lesson:
   * "12" for the chapter with this id, "t12" for the topic. The list of subjects has "-1".
   */
  parent: string;
  id: string;
  key: string;
  joinedParts: string;
  type: (typeof typeCodes)[ListName];
  /** The classes and authors of a subject. */
  about: string | null;
}
/** The columns that say to which account a row belongs, with the values of the open account. */
const accountColumns = {
  [columns.member]: account.member,
  [columns.branch]: account.branch,
  [columns.section]: storedSection(),
  [columns.role]: account.role,
};
const partJoiner = '@@';
const joinParts = (parts: KeptRow['parts']) => parts.map(part => escapeName(String(part ?? ''))).join(partJoiner);
const splitParts = (joinedParts: string) => joinedParts.split(partJoiner).map(unescapeName);

const columnNames = [
  columns.parent,
  columns.id,
  columns.key,
  columns.joinedParts,
  columns.type,
  columns.about,
  ...Object.keys(accountColumns),
];
/**
 * Caches the lists of one parent, such as the topics and files of a chapter. Each list replaces the cached one of the
 * same name, in one transaction, so that no row is there twice.
 */
export async function keepLists(parent: string | number, lists: Partial<Record<ListName, readonly KeptRow[]>>) {
  await tablesReady;
  const entries = Object.entries(lists) as [ListName, readonly KeptRow[]][];
  await sql(
    entries.flatMap(([name, list]): Statement[] => [
      {
        sql: `DELETE FROM ${learningRows.name} WHERE ${columns.parent} = ? AND ${columns.type} = ? AND ${ownerCondition.sql}`,
        values: [String(parent), typeCodes[name], ...ownerCondition.values],
      },
      {
        sql: `INSERT INTO ${learningRows.name}(${columnNames}) VALUES(${columnNames.map(() => '?')})`,
        each: list.map(({ id, key, parts, classes = '', authors = '' }) => [
          String(parent),
          id,
          key,
          joinParts(parts),
          typeCodes[name],
          classes || authors ? classes + joiner + authors : '',
          ...Object.values(accountColumns),
        ]),
      },
    ]),
  ).catch(console.error);
}

type ReadRow = Omit<KeptRow, 'parts'> & { parts: string[] };
function toReadRow({ id, key, joinedParts, about }: StoredRow): ReadRow {
  const [classes = '', authors = ''] = (about ?? '').split(joiner);
  return { id, key, parts: splitParts(joinedParts), classes, authors };
}
/** The cached lists of one parent, or undefined when none of them has a row. */
export async function readLists(
  parent: string | number,
  listNames: readonly ListName[],
): Promise<Partial<Record<ListName, ReadRow[]>> | undefined> {
  await tablesReady;
  const storedRows = await rows<StoredRow>(
    `SELECT ${learningRows.selectList} FROM ${learningRows.name}
     WHERE ${columns.parent} = ? AND ${columns.type} IN (${listNames.map(() => '?')}) AND ${ownerCondition.sql} ORDER BY rowid`,
    String(parent),
    ...listNames.map(name => typeCodes[name]),
    ...ownerCondition.values,
  );
  if (!storedRows.length) return undefined;
  const lists: Partial<Record<ListName, ReadRow[]>> = {};
  for (const name of listNames) {
    const rowsOfList = storedRows.filter(({ type }) => type === typeCodes[name]);
    if (rowsOfList.length) lists[name] = rowsOfList.map(toReadRow);
  }
  return lists;
}

/* Search without a connection, and the topics that were opened last */

/** A chapter or topic that a search has found. */
export interface Hit {
  id: string;
  key: string;
  name: string;
  /** The colour of its subject. */
  colour: string;
}
/**
 * The cached chapters and topics whose names contain a text, which is given in lower case. The names are compared here
 * and not in SQL, because the database ignores case only for the letters A to Z.
 */
export async function searchCache(text: string) {
  await tablesReady;
  const storedRows = await rows<StoredRow>(
    `SELECT ${learningRows.selectList} FROM ${learningRows.name}
     WHERE ${columns.type} IN (?, ?, ?) AND ${ownerCondition.sql} ORDER BY rowid`,
    typeCodes.subjects,
    typeCodes.chapters,
    typeCodes.topics,
    ...ownerCondition.values,
  );
  const rowsOf = (name: ListName) => storedRows.filter(row => row.type === typeCodes[name]);
  const partAt = ({ joinedParts }: StoredRow, index: number) => splitParts(joinedParts)[index] ?? '';
  // The parts of a subject begin with its name and its colour.
  const colourOfSubject = new Map(rowsOf('subjects').map(row => [row.id, partAt(row, 1)]));
  const subjectOfChapter = new Map(rowsOf('chapters').map(row => [row.id, row.parent]));
  // Each lesson is cached with all topics of its chapter. So a topic can have several rows: one with its chapter as the
  // parent, and one for each topic that was opened, as "t12". Only the first leads to the subject.
  const subjectOfTopic = new Map(
    rowsOf('topics')
      .filter(({ parent }) => subjectOfChapter.has(parent))
      .map(({ id, parent }) => [id, subjectOfChapter.get(parent)]),
  );
  const hits = (name: ListName, subjectOf: (row: StoredRow) => string | undefined) =>
    rowsOf(name)
      .map((row): Hit => {
        // The subject of a cached chapter or topic may itself not be cached: then the first colour is shown.
        const colour = colourOfSubject.get(subjectOf(row) ?? '') ?? colours[0];
        return { id: row.id, key: row.key, name: partAt(row, 0), colour };
      })
      .filter(({ name }) => nameContains(name, text))
      .filter(({ id }, index, all) => all.findIndex(hit => hit.id === id) === index);
  return {
    chapters: hits('chapters', ({ parent }) => parent),
    topics: hits('topics', ({ id }) => subjectOfTopic.get(id)),
  };
}

/** A topic that the student has opened, with the name of its subject. */
export interface Visit {
  id: string;
  key: string;
  name: string;
  subject: string;
}
const mostOpenedTopics = 25;
const topicColumns = [
  openedTopics.columns.id,
  openedTopics.columns.key,
  openedTopics.columns.name,
  openedTopics.columns.subject,
  ...Object.keys(accountColumns),
];
/** Records that a topic was opened. Returns the topics that were opened last, each once and the newest first. */
export async function keepVisit({ id, key, name, subject }: Visit): Promise<Visit[]> {
  const latestRowsSql = `SELECT max(rowid) FROM ${openedTopics.name} WHERE ${ownerCondition.sql}
    GROUP BY ${openedTopics.columns.id} ORDER BY max(rowid) DESC LIMIT ${mostOpenedTopics}`;
  await tablesReady;
  const outcomes = await sql([
    {
      sql: `INSERT INTO ${openedTopics.name}(${topicColumns}) VALUES(${topicColumns.map(() => '?')})`,
      values: [id, key, name, subject, ...Object.values(accountColumns)],
    },
    {
      sql: `DELETE FROM ${openedTopics.name} WHERE ${ownerCondition.sql} AND rowid NOT IN (${latestRowsSql})`,
      values: [...ownerCondition.values, ...ownerCondition.values],
    },
    {
      sql: `SELECT ${openedTopics.selectList} FROM ${openedTopics.name} WHERE ${ownerCondition.sql} ORDER BY rowid DESC`,
      values: ownerCondition.values,
    },
  ]);
  return (outcomes.at(-1)?.rows ?? []) as unknown as Visit[];
}
