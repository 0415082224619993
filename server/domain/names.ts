/** Names of people, classes, sections and subjects. Two sections of a class, for example, can't have the same name. */
import { activityCodes } from '../../contract/codes.ts';
import { store } from '../store/store.ts';

export const fullName = (first: string | null, last: string | null) => [first, last].filter(Boolean).join(' ');
/** SQL for a person's full name, where the table `person` has this alias. */
export const fullNameSqlOf = (alias: string) =>
  `trim(coalesce(${alias}.first_name, '') || ' ' || coalesce(${alias}.last_name, ''))`;
/** SQL for a person's full name, where the alias of the table `person` is `p`. */
export const fullNameSql = fullNameSqlOf('p');
/** SQL for the full name, or for the phone number of somebody who has not entered a name yet. */
export const nameOrNumberSql = `coalesce(nullif(${fullNameSql}, ''), p.phone)`;
export const nameOfAccount = (id: number) =>
  store.one<{ name: string }>(
    `select ${fullNameSql} name from account a join person p on p.id = a.person where a.id = ?`,
    id,
  )!.name;
/** The name of the institute that a branch belongs to. */
export const instituteNameOf = (branch: number) =>
  store.one<{ name: string }>(
    'select name from organisation where id = (select organisation from branch where id = ?)',
    branch,
  )!.name;
export const duplicate = { errorCode: activityCodes.duplicate };
const inUse = { errorCode: activityCodes.inUse };

/** The typed name without blanks around it, or undefined when it is empty or too long. */
export function readName(typed: string, longest = 50) {
  const name = typed.trim();
  return name && name.length <= longest ? name : undefined;
}

type Table = 'class' | 'section' | 'subject' | 'cycle' | 'academic_session';
/**
 * Whether another row has the name already. Only rows with the values of `within` count: { class: 4 } looks at the
 * sections of one class. When a row is renamed, `except` is its id, because it may keep its name.
 */
export function isNameTaken(table: Table, name: string, within: Record<string, number | null>, except = 0) {
  // "is ?" would fit null and numbers alike, but PostgreSQL reads the whole table for it.
  const conditions = Object.entries(within).map(
    ([column, value]) => `and ${column} ${value === null ? 'is null' : '= ?'}`,
  );
  const values = Object.values(within).filter(value => value !== null);
  return !!store.one(
    `select 1 from ${table} where lower(name) = lower(?) and id <> ? ${conditions.join(' ')}`,
    name,
    except,
    ...values,
  );
}

export const rename = (table: Table, id: number, name: string) =>
  store.run(`update ${table} set name = ? where id = ?`, name, id);

/**
 * The rows of these tables belong to a class, section or subject, and are deleted with it, unless they are in use
 * themselves. So a class can be deleted with its chat group, but not when the group has messages.
 */
const dependentTables = ['subject', 'chat_group', 'class_fee', 'term_exam'];
/**
 * These tables only say what a class learns, who teaches it, what its maximum marks are, which enquiries of other years
 * it lists and which of its messages were deleted. Their rows never keep a record from being deleted.
 */
const linkTables = ['subject_class', 'subject_taught', 'term_maximum', 'enquiry_class', 'chat_member', 'chat_erasure'];

/** Whether a row of any table refers to the record. */
export function isUsed(table: string, id: number): boolean {
  const references = store.referencesTo(table).filter(reference => !linkTables.includes(reference.table));
  return references.some(reference => {
    const rowsSql = `from ${reference.table} where ${reference.column} = ?`;
    const isDeletedToo = dependentTables.includes(reference.table);
    if (!isDeletedToo) return !!store.one(`select 1 ${rowsSql} limit 1`, id);
    return store.all<{ id: number }>(`select id ${rowsSql}`, id).some(row => isUsed(reference.table, row.id));
  });
}
/** Deletes a record, or refuses because it is in use. */
export function removeUnused(table: Table, id: number) {
  if (isUsed(table, id)) return inUse;
  // The exams of a class and the maximum marks of a subject come from the institute's file, so no work is lost. Unlike
  // the other rows that belong to the record, the database doesn't delete them by itself.
  if (table === 'class') store.run('delete from term_exam where class = ?', id);
  if (table === 'subject') store.run('delete from term_maximum where subject = ?', id);
  store.run(`delete from ${table} where id = ?`, id);
  return {};
}
