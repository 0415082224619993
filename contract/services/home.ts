/** The home of an institute. Schools and coaching institutes read it differently, so it has two tables. */
import type { Role } from '../records.ts';
import { as, type ReplyOf, reads, service, valued } from '../service.ts';

/** `session` is the chosen academic session and the own section, joined by "@@"; "null" asks for the running session. */
const homeParams = '$bid $hbid day $otype $eovid $role session';
/** Not when a student's access is held for unpaid dues; null for staff. */
const mayEnter = valued('yes?', 'sa');
/** The head branch is an office: the students are in other branches. */
const isOffice = valued('yes?', 'ofc');
/** Only those that the caller may see have a value. Section and batch are one thing, as are class and course. */
const figures = 'sections#? students#? staff#? dues? enquiries#? earning? expense? sms#? logins#?';

export const schoolHome = service(
  'dwrCoachingOVService',
  {
    home: reads('getSlots', 'anyone', homeParams, {
      role: as<Role>(),
      mayEnter,
      isOffice,
      /** The outstanding fee, and the opaque form that a payment carries. */
      owed: as<string | null>('bal'),
      owedKey: as<string | null>('xbal'),
      access: as<string | null>(),
      figures: `maxList: ${figures}`,
      sessions: 'subLst: id name starts ends _ _ current:1/0?',
      /** `subjects`: how many each has; `untaught`: how many of its groups nobody teaches yet. */
      classes: 'subMrk: id name subjects# untaught#',
      /** For who promotes students: how many should be in this year's classes and are not. */
      waiting: valued('number?', 'lft'),
      /** What a student can pay for beside the fee. */
      payables: 'schRes: name _ about? amount item=xd sum=xd4',
    }),
  },
  'Orvell',
  'S',
);
export type SchoolHome = ReplyOf<typeof schoolHome, 'home'>;
export const coachingHome = service(
  'dwrCoachingOVService',
  {
    home: reads('getSlots', 'anyone', homeParams, {
      mayEnter,
      isOffice,
      access: as<string | null>(),
      /** Weekday of the requested day: 0 is Sunday. */
      weekday: valued('number', 'xl'),
      figures: `maxList: ${figures}`,
      lessons: 'schRes: teacher course subject time teacherId batch',
      /** For the administrator: the courses with the number of their batches, whenever they run. */
      courses: 'subMrk: id name batches#',
    }),
  },
  'Orvell',
  'C',
);
export type CoachingHome = ReplyOf<typeof coachingHome, 'home'>;
