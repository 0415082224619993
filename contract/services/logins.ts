/** Who of the students uses the app, and reminders to those who don't. */
import { adds, reads, service } from '../service.ts';

/** In the place of a number of days: since the academic session began, with the holidays before it. */
export const wholeSession = '400';
/** Within how many days students should have signed in. */
export const periods = { '7': '7 Days', '15': '15 Days', '30': '30 Days', [wholeSession]: 'Session' } as const;
/** In the place of a section's key. */
export const allPlaces = '-1';

export const loginService = service('dwrCoachingOVService', {
  /**
   * With `allPlaces` a row for each section, which `key` opens; with such a key its students who have not signed in, and when
   * they `last` did.
   */
  logins: reads('getClsAccesCnt', 'admin', '$bid $session $otype place period', {
    rows: 'schRes: class? name last? students#? classId? _ active#? key=xd3?',
  }),
  /** By mail, and by `sms` too. */
  remind: adds('sendAppMsg', 'admin', 'places[] period text:words1000 $eovid $otype $bid sms:yes $session'),
});
