/** Which students use the app, and reminders to students who don't. */
import { adds, reads, service } from '../service.ts';

/** Sent in place of a number of days: it stands for the whole academic session and the holidays before it. */
export const wholeSession = '400';
/** The periods in which a student should have signed in, by their number of days. */
export const periods = { '7': '7 Days', '15': '15 Days', '30': '30 Days', [wholeSession]: 'Session' } as const;
/** Sent in place of a section's key to ask for all sections. */
export const allPlaces = '-1';

export const loginService = service('dwrCoachingOVService', {
  /**
   * The rows depend on `place`:
   * - `allPlaces`: the sections. `idOrLastVisit` is the section's id, and `active` the number of its students who have
   *   signed in during the period.
   * - The `key` of a section: its students who have not signed in. `idOrLastVisit` is the day of the student's last visit.
   */
  logins: reads('getClsAccesCnt', 'admin', '$bid $session $otype place period', {
    rows: 'schRes: class? name idOrLastVisit? students#? classId? _ active#? key=xd3?',
  }),
  /** Reminds students by mail, and with `sms` by SMS as well. */
  remind: adds('sendAppMsg', 'admin', 'places[] period text:words1000 $eovid $otype $bid sms:yes $session'),
});
