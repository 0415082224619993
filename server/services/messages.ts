/** Sends SMS to numbers, classes and batches, and lists those that a branch has sent. */
import { isPhone } from '../../contract/phones.ts';
import { holds } from '../../contract/rights.ts';
import { messageService } from '../../contract/services/messages.ts';
import type { Audience } from '../../contract/topics.ts';
import type { Caller } from '../domain/accounts.ts';
import { classOf } from '../domain/classes.ts';
import { wireTime } from '../domain/clock.ts';
import { contactsOf, countSms, sendSms, smsOf } from '../domain/messages.ts';
import { classGroupsOf, placeOf } from '../domain/places.ts';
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
  return audiencesOf(caller, audience, to)?.flatMap(group => contactsOf(group).map(({ phone }) => phone));
}
function audiencesOf(caller: Caller, audience: Exclude<AudienceKind, 'numbers'>, to: string): Audience[] | undefined {
  const { branch } = caller;
  if (audience === 'class') {
    const addressedClass = classOf(caller, to);
    return addressedClass && classGroupsOf(branch, addressedClass.id);
  }
  if (audience !== 'place') return [{ branch, who: audience }];
  const place = placeOf(caller, to);
  if (!place) return undefined;
  if (place.section) return [{ section: place.section }];
  // The place is the students of a class who are in no section. `classGroupsOf` returns them one by one, but also the
  // sections of the class, which must not get this SMS.
  const isSingleStudent = (group: Audience) => 'account' in group;
  return classGroupsOf(branch, place.class).filter(isSingleStudent);
}
