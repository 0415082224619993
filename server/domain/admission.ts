/** Admission of students to a school. */
import type { Refusal } from '../../contract/service.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { addAccount, type Entered, moveTo } from './people.ts';
import type { Place } from './places.ts';

/** "20260007" after "20260006": ids of a year are counted in each branch. */
export function nextAdmissionId({ branch }: Caller, year: string) {
  const { last } = store.one<{ last: number | null }>(
    `select max(cast(substr(d.admission_id, 5) as integer)) last from details d join account a on a.id = d.account
     where a.branch = ? and d.admission_id glob ? and d.admission_id not glob '*[^0-9]*' and length(d.admission_id) < 13`,
    ...[branch, `${year}?*`],
  )!;
  return `${year}${String((last ?? 0) + 1).padStart(4, '0')}`;
}

/** The account of the new student, or why there is none. */
export const admit = (caller: Caller, place: Place, entered: Entered): number | Refusal =>
  store.transaction(() => {
    const { phone, first, last, admission_id } = entered;
    const isTaken = store.one(
      'select 1 from details d join account a on a.id = d.account where d.admission_id = ? and a.branch = ?',
      ...[admission_id, caller.branch],
    );
    if (isTaken) return { errorCode: 33 };
    const isHere = store.one(
      `select 1 from account a join person p on p.id = a.person where a.branch = ? and a.role = 'S' and a.active = 1
       and p.phone = ? and lower(p.first_name) = lower(?) and lower(coalesce(p.last_name, '')) = lower(?)`,
      ...[caller.branch, phone, first, last],
    );
    if (isHere) return { errorCode: 6001 };
    const student = addAccount(caller, 'S', entered);
    moveTo(student, place);
    return student;
  });
