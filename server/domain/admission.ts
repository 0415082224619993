/** Admission of students to a school. */
import { activityCodes } from '../../contract/codes.ts';
import { roles } from '../../contract/records.ts';
import type { Refusal } from '../../contract/service.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { chargeForClass } from './fees.ts';
import { duplicate } from './names.ts';
import { addAccount, type Entered, findNamesake, moveTo } from './people.ts';
import type { Place } from './places.ts';

/**
 * The next free admission id of a year: "20260007" follows "20260006". Each branch has its own numbering. Ids that
 * an office has typed in another form don't count, nor do numbers that are too long for an integer of the database.
 */
export function nextAdmissionId({ branch }: Caller, year: string) {
  const { last } = store.one<{ last: number | null }>(
    `select max(cast(substr(d.admission_id, 5) as integer)) last from details d join account a on a.id = d.account
     where a.branch = ? and d.admission_id like ? and ltrim(d.admission_id, '0123456789') = ''
       and length(d.admission_id) < 13`,
    branch,
    // The year and at least one more digit.
    `${year}_%`,
  )!;
  return `${year}${String((last ?? 0) + 1).padStart(4, '0')}`;
}

/** Adds a student to a class or section. Returns the id of the new account, or why the student was refused. */
export const admit = (caller: Caller, place: Place, entered: Entered, withAdmissionFee: boolean): number | Refusal =>
  store.transaction(() => {
    const isTaken = store.one(
      'select 1 from details d join account a on a.id = d.account where d.admission_id = ? and a.branch = ?',
      entered.admission_id,
      caller.branch,
    );
    if (isTaken) return { errorCode: activityCodes.admissionIdTaken };
    if (findNamesake(caller, 'students', entered)) return duplicate;
    const student = addAccount(caller, roles.student, entered);
    moveTo(caller, student, place);
    // Without the admission fee, new students pay the same as students who come from another class.
    chargeForClass([student], place.class, withAdmissionFee ? 'admission' : 'new year');
    return student;
  });
