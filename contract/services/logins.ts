/** Who of the students uses the app, and reminders to those who don't. */
import { adds, reads, service } from '../service.ts';

/** Days; the last stands for the whole session. */
export const periods = { '7': '7 Days', '15': '15 Days', '30': '30 Days', '400': 'Session' } as const;

export const loginService = service('dwrCoachingOVService', {
  /**
   * With "-1" a row for each section, which `key` opens; with such a key its students who have not signed in, and when
   * they `last` did.
   */
  logins: reads('getClsAccesCnt', 'admin', '$bid $session $otype place period', {
    rows: 'schRes: class? name last? students#? classId? _ active#? key=xd3?',
  }),
  /** By mail, and by `sms` too. */
  remind: adds('sendAppMsg', 'admin', 'places[] period text:words1000 $eovid $otype $bid sms:yes $session'),
});
