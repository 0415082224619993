/** The home of an institute. Schools and coaching institutes read it differently, so each has its own call. */
import { orgTypes, type Role } from '../records.ts';
import { as, type ReplyOf, reads, service, valued } from '../service.ts';

/** Sent when no academic session was chosen: the server takes the current one. Coaching institutes always send it. */
export const noneChosen = 'null';
/**
 * Joins the ids of the chosen session and of the account's section into the text that calls send, "12@@34". Our server
 * ignores the section.
 */
export const joinSessionAndSection = (session: string | undefined, section: string | null) =>
  `${session ?? noneChosen}@@${section ?? ''}`;
/** Reads the id of the chosen session, "12", from the text "12@@34". */
export const sessionFromText = (text: string) => text.split('@@')[0];

/** The parameters of both `home` methods. The text for `session` comes from `joinSessionAndSection`. */
const homeParams = '$bid $hbid day $otype $eovid $role session';
/** Whether a student may open the other modules. With too many unpaid dues only Activity stays open. Null for staff. */
const mayEnter = valued('yes?', 'sa');
/** Whether the branch is only the office of the institute, whose students are all in other branches. */
const isOffice = valued('yes?', 'ofc');
/**
 * The numbers at the top of the home. Each is null without the right to see it. Coaching institutes have the number of
 * their batches in `sections`. `earning` and `expense` are those of the requested day, `sms` is how many SMS the branch
 * has ever sent, and `logins` how many students have signed in recently.
 */
const figures = 'sections#? students#? staff#? dues? enquiries#? earning? expense? sms#? logins#?';

export const schoolHome = service(
  'dwrCoachingOVService',
  {
    home: reads('getSlots', 'anyone', homeParams, {
      role: as<Role>(),
      mayEnter,
      isOffice,
      /** The outstanding fee in rupees, and the key with which its payment is started. */
      owed: as<string | null>('bal'),
      owedKey: as<string | null>('xbal'),
      /** The text with the account's rights, which `rights.ts` explains. */
      access: as<string | null>(),
      figures: `maxList: ${figures}`,
      sessions: 'subLst: id name starts ends _ _ current:1/0?',
      /** `subjects` is the number of subjects, `untaught` the number of chat groups that have no teacher yet. */
      classes: 'subMrk: id name subjects# untaught#',
      /** How many students still have to be promoted to this year's classes. Null without the right to promote them. */
      waiting: valued('number?', 'lft'),
      /**
       * What a student can pay for online beside the fee, such as a trip. `item` names it on the payment page, and
       * the payment is started with `key`.
       */
      payables: 'schRes: name _ about? amount item=xd key=xd4',
    }),
  },
  { onlyFor: orgTypes.school },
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
      /** The lessons of the requested day. */
      lessons: 'schRes: teacher course subject time teacherId batch',
      /** The courses with the number of all their batches, past ones too. Only administrators get them. */
      courses: 'subMrk: id name batches#',
    }),
  },
  { onlyFor: orgTypes.coaching },
);
export type CoachingHome = ReplyOf<typeof coachingHome, 'home'>;
