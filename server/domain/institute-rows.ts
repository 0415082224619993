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
   * Whether the part of the file that is being applied, such as the classes, is the same as the last time. Then records
   * that the file doesn't name were added or renamed in the app, and have to stay.
   */
  isUnchanged?: boolean;
  /** The file as it was last applied. Undefined if there was none, or if this version can't read it. */
  lastFile?: Institute | undefined;
}
export interface NamedRow {
  id: number;
  name: string;
}

/**
 * Makes the rows of `table` that meet `where` the same as the `wanted` ones. Rows are compared by their names:
 * wanted rows are added, or changed if the table has a row with the name. All other rows are deleted if `mayRemove`
 * allows it. With `removable`, rows with other names than these stay too. The report calls a row by `what` and its name,
 * such as "the price Annual Fee".
 */
export function syncRows(
  {
    table,
    where,
    what,
    removable,
  }: { table: string; where: Record<string, number>; what: string; removable?: readonly string[] | undefined },
  wanted: readonly Record<string, string | number>[],
  report: Report,
  mayRemove: (id: number) => boolean = () => true,
) {
  const conditions = Object.keys(where).map(column => `${column} = ?`);
  const before = store.all<Record<string, string | number> & NamedRow>(
    `select * from ${table} where ${conditions.join(' and ')} order by id`,
    ...Object.values(where),
  );
  for (const row of wanted) {
    const storedRow = before.find(({ name }) => name === row.name);
    const changes = Object.fromEntries(Object.entries(row).filter(([column, value]) => storedRow?.[column] !== value));
    if (!Object.keys(changes).length) continue;
    if (storedRow) store.change(table, storedRow.id, changes);
    else store.add(table, { ...where, ...changes });
    report.push(`${storedRow ? 'Changed' : 'Added'} ${what} ${row.name}.`);
  }
  const unwanted = before.filter(({ name }) => !wanted.some(row => row.name === name));
  for (const { id, name } of unwanted.filter(({ name }) => removable?.includes(name) ?? true)) {
    if (mayRemove(id)) {
      store.run(`delete from ${table} where id = ?`, id);
      report.push(`Removed ${what} ${name}.`);
    } else {
      report.push(`${what} ${name} is in use and stays.`);
    }
  }
}
