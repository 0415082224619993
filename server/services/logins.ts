/** Which students use the app, and reminders to the "silent" ones, who have not opened it for some time. */
import { allPlaces, loginService, periods } from '../../contract/services/logins.ts';
import type { Caller } from '../domain/accounts.ts';
import { lastSilentDay, silentStudentsIn } from '../domain/logins.ts';
import { contactsOfAccounts, sendMail, sendSms } from '../domain/messages.ts';
import { canSend } from '../domain/outbox.ts';
import { allPlacesOf, placeOf } from '../domain/places.ts';
import { invalid, nobodyChosen, notAllowed, refuse } from '../domain/refusals.ts';
import { idOfKey, signedKey } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';

const isPeriod = (text: string): text is keyof typeof periods => Object.hasOwn(periods, text);
const placeByKey = (caller: Caller, key: string) => placeOf(caller, idOfKey('place', key) ?? '');

const allSignedIn = refuse('They have all signed in');
const noMail = refuse('None of them has given a mail address');
const noMailServer = refuse('This server can not send mails');

serve(loginService, {
  logins(caller, { session, place: key, period }) {
    if (!isPeriod(period)) return invalid;
    const lastDay = lastSilentDay(caller, period, session);
    // The rows are either sections or the students of one section. So `idOrLastVisit` is a section's id, or the day on
    // which a student last opened the app.
    if (key === allPlaces) {
      return {
        rows: allPlacesOf(caller, session).map(place => ({
          class: place.className,
          name: place.name ?? '',
          idOrLastVisit: place.id,
          students: place.students,
          classId: place.class,
          active: place.students - silentStudentsIn(caller, place, lastDay, session).length,
          key: signedKey('place', place.id),
        })),
      };
    }
    const place = placeByKey(caller, key);
    if (!place) return notAllowed;
    // Only the rows of sections have these columns.
    const emptyColumns = { class: null, students: null, classId: null, active: null, key: null };
    return {
      rows: silentStudentsIn(caller, place, lastDay, session).map(({ name, lastVisit }) => ({
        ...emptyColumns,
        name,
        idOrLastVisit: lastVisit,
      })),
    };
  },

  remind(caller, { places: keys, period, text, sms, session }) {
    if (!isPeriod(period)) return invalid;
    if (!keys.length) return nobodyChosen;
    const lastDay = lastSilentDay(caller, period, session);
    const silent = keys.flatMap(key => {
      const place = placeByKey(caller, key);
      return place ? silentStudentsIn(caller, place, lastDay, session) : [];
    });
    if (!silent.length) return allSignedIn;
    const contacts = contactsOfAccounts(silent.map(({ account }) => account));
    const addresses = canSend('mail') ? contacts.flatMap(({ mail }) => mail ?? []) : [];
    if (sms) {
      const numbers = contacts.map(({ phone }) => phone);
      const refusal = sendSms(caller.branch, numbers, text);
      if (refusal) return refusal;
    } else if (!addresses.length) {
      return canSend('mail') ? noMail : noMailServer;
    }
    // Those who get an SMS are reminded by mail as well.
    return sendMail(caller.branch, addresses, text) ?? {};
  },
});
