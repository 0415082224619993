/** The home of an institute. Schools and coaching institutes read it differently, so it has two tables. */
import type { Role } from '../records.ts';
import { as, method, service } from '../service.ts';

/** `session` is the chosen academic session and the own section, joined by "@@"; "null" asks for the running session. */
const homeParams = '$bid $hbid day $otype $eovid $role session';
/** Only those that the caller may see have a value. Section and batch are one thing, as are class and course. */
const figures = 'sections? students? staff? dues? enquiries? earning? expense? sms? logins?';

export const schoolHome = service(
  'dwrCoachingOVService',
  {
    getSlots: method('anyone', homeParams, {
      role: as<Role>(),
      /** "N" when a student's access is held for unpaid dues. */
      sa: as<'Y' | 'N' | null>(),
      /** The outstanding fee, and the opaque form that a payment carries. */
      bal: as<string | null>(),
      xbal: as<string | null>(),
      access: as<string | null>(),
      maxList: figures,
      subLst: 'id name starts ends _ _ current?',
      subMrk: 'id name',
      /** What a student can pay for beside the fee. */
      schRes: 'name _ about? amount item=xd sum=xd4',
    }),
  },
  'Orvell',
  'S',
);
export const coachingHome = service(
  'dwrCoachingOVService',
  {
    getSlots: method('anyone', homeParams, {
      access: as<string | null>(),
      /** Weekday of the requested day: 0 is Sunday. */
      xl: as<string>(),
      maxList: figures,
      schRes: 'teacher course subject time teacherId batch',
      /** For the administrator: the courses with the number of their batches, whenever they run. */
      subMrk: 'id name batches',
    }),
  },
  'Orvell',
  'C',
);
