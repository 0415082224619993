/** SMS to numbers, groups and batches, and the track of those that a branch has sent. */
import { isPhone } from '../../contract/phones.ts';
import { holds } from '../../contract/rights.ts';
import { messageService } from '../../contract/services/messages.ts';
import type { Group } from '../../contract/topics.ts';
import type { Caller } from '../domain/accounts.ts';
import { classOf } from '../domain/classes.ts';
import { wireTime } from '../domain/clock.ts';
import { countSms, reach, sendSms, smsOf } from '../domain/messages.ts';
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
    return numbers ? (sendSms(caller.branch, numbers, text) ?? {}) : invalid;
  },
});

type Audience = 'everybody' | 'students' | 'staff' | 'class' | 'place' | 'numbers';
/** Whom an SMS goes to; nothing when no page asks for that. */
function numbersOf(caller: Caller, audience: Audience, to: string) {
  if (audience === 'numbers') {
    const numbers = to.split(',').filter(Boolean);
    return numbers.every(isPhone) ? numbers : undefined;
  }
  // Whoever may only write to people who ask has their numbers.
  if (!holds(caller, 'addSms')) return undefined;
  return groupsOf(caller, audience, to)?.flatMap(group => reach(group).map(({ phone }) => phone));
}
function groupsOf(caller: Caller, audience: Exclude<Audience, 'numbers'>, to: string): Group[] | undefined {
  const { branch } = caller;
  if (audience === 'class') {
    const found = classOf(caller, to);
    return found && classGroupsOf(branch, found.id);
  }
  if (audience !== 'place') return [{ branch, who: audience }];
  const place = placeOf(caller, to);
  if (place?.section) return [{ section: place.section }];
  // Students of a class who are in no section.
  return place && classGroupsOf(branch, place.class).filter(group => 'account' in group);
}
