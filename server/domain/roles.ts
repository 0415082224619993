/**
 * Tells students and staff apart. The functions that return SQL take the alias of the table `account`. Hidden accounts
 * are neither students nor staff.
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
