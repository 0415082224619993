/** Sends SMS to numbers, classes and batches, and lists those that a branch has sent. */
import { isPhone } from '../../contract/phones.ts';
import { holds } from '../../contract/rights.ts';
import { messageService } from '../../contract/services/messages.ts';
import type { Caller } from '../domain/accounts.ts';
import { classOf } from '../domain/classes.ts';
import { wireTime } from '../domain/clock.ts';
import { contactsIn, contactsOf, countSms, sendSms, smsOf } from '../domain/messages.ts';
import { placeOf } from '../domain/places.ts';
import { invalid } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

serve(messageService, {
  count: caller => ({ count: countSms(caller) }),
  messages: (caller, page) => ({
    rows: smsOf(caller, page).map(({ id, time, text, used, balance }) => ({
      id,
      date: wireTime(time),
      text,
      used,
      balance,
    })),
  }),
  send(caller, { audience, text, to }) {
    const numbers = numbersOf(caller, audience, to);
    if (!numbers) return invalid;
    const refusal = sendSms(caller.branch, numbers, text);
    return refusal ?? {};
  },
});

type AudienceKind = 'everybody' | 'students' | 'staff' | 'class' | 'place' | 'numbers';
/**
 * The numbers that an SMS goes to. `to` is a list of numbers, "9000000001,9000000002", or the id of a class or place.
 * Undefined when the call is not valid, or when the caller may not write to these people.
 */
function numbersOf(caller: Caller, audience: AudienceKind, to: string) {
  if (audience === 'numbers') {
    const numbers = to.split(',').filter(Boolean);
    return numbers.every(isPhone) ? numbers : undefined;
  }
  // With the right to enquiries alone, callers can write to single numbers, but not to whole groups.
  if (!holds(caller, 'addSms')) return undefined;
  return contactsFor(caller, audience, to)?.map(({ phone }) => phone);
}
function contactsFor(caller: Caller, audience: Exclude<AudienceKind, 'numbers'>, to: string) {
  if (audience === 'class') {
    const addressedClass = classOf(caller, to);
    return addressedClass && contactsIn(caller, addressedClass.id);
  }
  if (audience !== 'place') return contactsOf({ branch: caller.branch, who: audience });
  const place = placeOf(caller, to);
  return place && contactsIn(caller, place.class, place);
}
