/**
 * Who of a branch's accounts is meant, in SQL by the name that a statement gives the table. Hidden accounts belong to
 * nobody whom people know: they are neither students nor staff.
 */
import { roles } from '../../contract/records.ts';

export const isStudent = ({ role }: { role: string }) => role === roles.student;

/** Staff with the administrators. */
export function isStaffSql(account: string) {
  return `${account}.role not in ('${roles.student}', '${roles.hidden}')`;
}
/** Staff without the administrators, who take their attendance and add them to groups. */
export function isColleagueSql(account: string) {
  return `${account}.role not in ('${roles.student}', '${roles.hidden}', '${roles.administrator}')`;
}
