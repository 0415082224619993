/** Brings rows in line with what an institute's file says, and tells what was done. */
import { store } from '../store/store.ts';

/** What was done, in words for whoever runs the server. */
export type Report = string[];
/** The institute that is brought in line, with its head branch. */
export interface InstituteInWork {
  id: number;
  headBranch: number;
  report: Report;
  /** The file is as it was: what it doesn't name was renamed in the app, and stays. */
  isUnchanged?: boolean;
}
export interface NamedRow {
  id: number;
  name: string;
}

/** Rows of a table as they should be: those that are known by the same name are changed, the others come and go. */
export function syncRows(
  { table, where, what }: { table: string; where: Record<string, number>; what: string },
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
    const known = before.find(({ name }) => name === row.name);
    const changes = Object.fromEntries(Object.entries(row).filter(([column, value]) => known?.[column] !== value));
    if (!Object.keys(changes).length) continue;
    if (known) store.change(table, known.id, changes);
    else store.add(table, { ...where, ...changes });
    report.push(`${known ? 'Changed' : 'Added'} ${what} ${row.name}.`);
  }
  for (const { id, name } of before.filter(({ name }) => !wanted.some(row => row.name === name))) {
    if (mayRemove(id)) {
      store.run(`delete from ${table} where id = ?`, id);
      report.push(`Removed ${what} ${name}.`);
    } else {
      report.push(`${what} ${name} is in use and stays.`);
    }
  }
}
