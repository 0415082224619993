/** Things that an office names: classes, folders and the like. No two beside each other bear the same name. */
import { activityCodes } from '../../contract/codes.ts';
import { store } from '../store/store.ts';

export const wholeName = (first: string | null, last: string | null) => [first, last].filter(Boolean).join(' ');
/** The whole name of a person, by the name that a statement gives the table. */
export const nameOfSql = (person: string) =>
  `trim(coalesce(${person}.first_name, '') || ' ' || coalesce(${person}.last_name, ''))`;
/** The whole name where the statement calls the table p. */
export const fullNameSql = nameOfSql('p');
/** Many people have a number before they have given a name. */
export const nameOrNumberSql = `coalesce(nullif(${fullNameSql}, ''), p.phone)`;
export const nameOfAccount = (id: number) =>
  store.one<{ name: string }>(
    `select ${fullNameSql} name from account a join person p on p.id = a.person where a.id = ?`,
    id,
  )!.name;
/** What the institute of a branch is called. */
export const instituteOf = (branch: number) =>
  store.one<{ name: string }>(
    'select name from organisation where id = (select organisation from branch where id = ?)',
    branch,
  )!.name;
export const duplicate = { errorCode: activityCodes.duplicate };
const inUse = { errorCode: activityCodes.inUse };

/** The name without blanks around it, or nothing when it is none. */
export function readName(typed: string, longest = 50) {
  const name = typed.trim();
  return name && name.length <= longest ? name : undefined;
}

type Table = 'class' | 'section' | 'subject' | 'cycle' | 'academic_session';
/** Whether another one beside it, where these columns are the same, bears the name. */
export function isTaken(table: Table, name: string, beside: Record<string, number | null>, except = 0) {
  // PostgreSQL finds what "is" a value by reading all.
  const columns = Object.entries(beside).map(
    ([column, value]) => `and ${column} ${value === null ? 'is null' : '= ?'}`,
  );
  const values = Object.values(beside).filter(value => value !== null);
  return !!store.one(
    `select 1 from ${table} where lower(name) = lower(?) and id <> ? ${columns.join(' ')}`,
    name,
    except,
    ...values,
  );
}

export const rename = (table: Table, id: number, name: string) =>
  store.run(`update ${table} set name = ? where id = ?`, name, id);

/** Tables whose rows go with the record that they belong to: that is used only where something refers to them. */
const tablesWithin = ['subject', 'chat_group', 'class_fee', 'term_exam'];
/** Tables that only say what a class learns, and who teaches it: they don't keep it from being deleted. */
const linkTables = ['subject_class', 'subject_taught', 'term_maximum', 'chat_member'];

/** Whether anything refers to a record, in whatever table it stands. */
export function isUsed(table: string, id: number): boolean {
  const references = store.referencesTo(table).filter(({ name }) => !linkTables.includes(name));
  return references.some(({ name, column }) =>
    tablesWithin.includes(name)
      ? store.all<{ id: number }>(`select id from ${name} where ${column} = ?`, id).some(one => isUsed(name, one.id))
      : store.one(`select 1 from ${name} where ${column} = ? limit 1`, id),
  );
}
/** Deletes a record that nothing depends on. */
export function removeUnused(table: Table, id: number) {
  if (isUsed(table, id)) return inUse;
  // The institute's file has made these rows, and makes them anew.
  if (table === 'class') store.run('delete from term_exam where class = ?', id);
  if (table === 'subject') store.run('delete from term_maximum where subject = ?', id);
  store.run(`delete from ${table} where id = ?`, id);
  return {};
}
