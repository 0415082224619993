/** The home of an institute. Schools and coaching institutes read it differently, so it has two tables. */
import { orgTypes, type Role } from '../records.ts';
import { as, type ReplyOf, reads, service, valued } from '../service.ts';

/** Where no academic session was chosen, the one that runs is meant. A coaching institute has none. */
export const noneChosen = 'null';
/** The chosen session and the own section travel as one text. */
export const toSessionText = (session: string | undefined, section: string | null) =>
  `${session ?? noneChosen}@@${section ?? ''}`;
export const sessionIn = (text: string) => text.split('@@')[0];

/** `session` is written by `toSessionText`. */
const homeParams = '$bid $hbid day $otype $eovid $role session';
/** False for a student who is kept out for unpaid dues; null for staff. */
const mayEnter = valued('yes?', 'sa');
/** The head branch is an office: the students are in other branches. */
const isOffice = valued('yes?', 'ofc');
/** The others are null for who may not see them. `sections` are a coaching institute's batches. */
const figures = 'sections#? students#? staff#? dues? enquiries#? earning? expense? sms#? logins#?';

export const schoolHome = service(
  'dwrCoachingOVService',
  {
    home: reads('getSlots', 'anyone', homeParams, {
      role: as<Role>(),
      mayEnter,
      isOffice,
      /** The outstanding fee, and the key by which it is paid. */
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
  orgTypes.school,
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
  orgTypes.coaching,
);
export type CoachingHome = ReplyOf<typeof coachingHome, 'home'>;
