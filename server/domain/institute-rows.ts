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
  const conditions = Object.keys(where).map(column => `${column} = ?`);
  const storedRows = store.all<Record<string, string | number> & NamedRow>(
    `select * from ${table} where ${conditions.join(' and ')} order by id`,
    ...Object.values(where),
  );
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
