/** Brings rows in line with what an institute's file says, and tells what was done. */
import { store } from '../store/store.ts';

/** What was done, in words. */
export type Report = string[];
export interface Place {
  id: number;
  head: number;
  report: Report;
  /** The file says the same as before, so what it doesn't name has got another name in the app, and keeps what it has. */
  follows?: boolean;
}
export interface Row {
  id: number;
  name: string;
}

/** Rows of a table as they should be: those that are known by the same name are changed, the others come and go. */
export function settle(
  { table, where, what }: { table: string; where: Record<string, number>; what: string },
  wanted: readonly Record<string, string | number>[],
  report: Report,
  mayGo: (id: number) => boolean = () => true,
) {
  const place = Object.entries(where);
  const condition = place.map(([column]) => `${column} = ?`).join(' and ');
  const values = place.map(([, value]) => value);
  const before = store.all<Record<string, string | number> & Row>(
    `select * from ${table} where ${condition} order by id`,
    ...values,
  );
  for (const row of wanted) {
    const known = before.find(({ name }) => name === row.name);
    const columns = Object.keys(row).filter(column => known?.[column] !== row[column]);
    if (!columns.length) continue;
    const given = columns.map(column => row[column]!);
    if (known) {
      store.run(
        `update ${table} set ${columns.map(column => `${column} = ?`).join(', ')} where id = ?`,
        ...given,
        known.id,
      );
    } else {
      store.insert(
        `insert into ${table}(${[...Object.keys(where), ...columns].join(', ')})
         values (${[...values, ...given].map(() => '?').join(', ')})`,
        ...values,
        ...given,
      );
    }
    report.push(`${known ? 'Changed' : 'Added'} ${what} ${row.name}.`);
  }
  for (const { id, name } of before.filter(({ name }) => !wanted.some(row => row.name === name))) {
    if (mayGo(id)) store.run(`delete from ${table} where id = ?`, id);
    report.push(mayGo(id) ? `Removed ${what} ${name}.` : `${what} ${name} is in use and stays.`);
  }
}
