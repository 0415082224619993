/**
 * Tells students and staff apart. Hidden accounts, which no list of people shows, are neither. The functions that
 * return SQL take the alias of the table `account`.
 */
import { roles } from '../../contract/records.ts';

export const isStudent = ({ role }: { role: string }) => role === roles.student;

/** Staff, including administrators. */
export function isStaffSql(alias: string) {
  return `${alias}.role not in ('${roles.student}', '${roles.hidden}')`;
}
/** Staff except administrators. Administrators take the attendance of these colleagues and add them to chat groups. */
export function isColleagueSql(alias: string) {
  return `${alias}.role not in ('${roles.student}', '${roles.hidden}', '${roles.administrator}')`;
}
