/** Makes the rows of a table the same as the list in an institute's file, and reports each change. */
import type { Institute } from '../institute-file.ts';
import { store } from '../store/store.ts';

/** What has been changed, a sentence for each change. The person who runs the server reads it. */
export type Report = string[];
/** The institute whose file is being applied. */
export interface InstituteInWork {
  id: number;
  headBranch: number;
  report: Report;
  /**
   * Whether the part of the file that is being applied, such as the polls, is the same as the last time. Then all
   * differences between the file and the stored records come from changes in the app, which have to stay.
   */
  isUnchanged?: boolean;
  /** The file as it was last applied. Undefined if there was none, or if this version can't read it. */
  lastFile?: Institute | undefined;
}
export interface NamedRow {
  id: number;
  name: string;
}

interface RowsToSync {
  table: string;
  /** The columns and values by which the rows are found, such as those of one class. */
  where: Record<string, number>;
  /** What the report calls a row, such as "the price" in "Added the price Annual Fee." */
  what: string;
  /** Whether the row with this name may be deleted. Left out if all may be. */
  mayRemove?(name: string): boolean;
}
type StoredRow = Record<string, string | number> & NamedRow;
function storedRowsOf({ table, where }: Pick<RowsToSync, 'table' | 'where'>) {
  const conditions = Object.keys(where).map(column => `${column} = ?`);
  return store.all<StoredRow>(
    `select * from ${table} where ${conditions.join(' and ')} order by id`,
    ...Object.values(where),
  );
}

/** Whether two words differ by one letter, or by two that have changed places, as "uint" and "unit". */
function isSlip(one: string, other: string) {
  let start = 0;
  while (start < one.length && one[start] === other[start]) start++;
  let end = 0;
  while (end < Math.min(one.length, other.length) - start && one.at(-1 - end) === other.at(-1 - end)) end++;
  const [left, right] = [one, other].map(word => word.slice(start, word.length - end)) as [string, string];
  return (left.length < 2 && right.length < 2) || (left.length === 2 && left === [...right].reverse().join(''));
}
/** Whether a word is neither a number nor a numeral, which tell "Test II" from "Test III". */
const isWord = (word: string) => /^[a-z]{3,}$/.test(word) && !/^[ivxl]+$/.test(word);
/**
 * Whether one name is the other with a typing mistake, as "Uint Test" for "Unit Test". Words of three letters have to be
 * equal: "Jan Test" and "Jun Test" are two exams.
 */
export function isMistyped(one: string, other: string) {
  const [words, otherWords] = [one, other].map(name => name.toLowerCase().split(/[\s.,-]+/)) as [string[], string[]];
  const differing = words.findIndex((word, index) => word !== otherWords[index]);
  if (words.length !== otherWords.length) return false;
  if (differing < 0) return true;
  const word = words[differing]!;
  const otherWord = otherWords[differing]!;
  const areOthersEqual = words.slice(differing + 1).join(' ') === otherWords.slice(differing + 1).join(' ');
  const isLongEnough = Math.max(word.length, otherWord.length) > 3;
  return areOthersEqual && isLongEnough && isWord(word) && isWord(otherWord) && isSlip(word, otherWord);
}
/**
 * Corrects the names of rows that had a typing mistake in the last file. Only rows in use need that, since `syncRows`
 * replaces all others. Otherwise the marks of "Uint Test" would keep this name, and "Unit Test" would have none.
 */
export function correctNames(
  { table, where, what }: RowsToSync,
  wanted: readonly string[],
  report: Report,
  isUnused: (id: number) => boolean,
) {
  const storedRows = storedRowsOf({ table, where });
  const unwanted = storedRows.filter(({ name }) => !wanted.includes(name));
  for (const name of wanted.filter(name => !storedRows.some(row => row.name === name))) {
    const row = unwanted.find(stored => isMistyped(stored.name, name) && !isUnused(stored.id));
    if (!row) continue;
    unwanted.splice(unwanted.indexOf(row), 1);
    store.change(table, row.id, { name });
    report.push(`Corrected ${what} ${row.name}: it is called ${name} now.`);
  }
}

/**
 * Makes the rows of a table the same as the `wanted` ones. A wanted row changes the row with the same name, or is added if
 * there is none. Rows that aren't wanted are deleted, unless they are in use. Callers leave out `isUnused` if
 * rows of the table can always be deleted.
 */
export function syncRows(
  { table, where, what, mayRemove = () => true }: RowsToSync,
  wanted: readonly Record<string, string | number>[],
  report: Report,
  isUnused: (id: number) => boolean = () => true,
) {
  const storedRows = storedRowsOf({ table, where });
  for (const row of wanted) {
    const storedRow = storedRows.find(({ name }) => name === row.name);
    const changes = Object.fromEntries(Object.entries(row).filter(([column, value]) => storedRow?.[column] !== value));
    if (!Object.keys(changes).length) continue;
    if (storedRow) store.change(table, storedRow.id, changes);
    else store.add(table, { ...where, ...changes });
    report.push(`${storedRow ? 'Changed' : 'Added'} ${what} ${row.name}.`);
  }
  const unwanted = storedRows.filter(({ name }) => !wanted.some(row => row.name === name));
  for (const { id, name } of unwanted.filter(({ name }) => mayRemove(name))) {
    if (isUnused(id)) {
      store.run(`delete from ${table} where id = ?`, id);
      report.push(`Removed ${what} ${name}.`);
    } else {
      report.push(`${what} ${name} is in use and stays.`);
    }
  }
}
