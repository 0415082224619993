/** SMS to numbers, groups and batches, and the track of those that a branch has sent. */
import { isPhone } from '../../contract/phones.ts';
import { holds } from '../../contract/rights.ts';
import { messageService } from '../../contract/services/messages.ts';
import type { Caller } from '../domain/accounts.ts';
import { batchOf } from '../domain/batches.ts';
import { wireTime } from '../domain/clock.ts';
import { countSms, reach, sendSms, smsOf } from '../domain/messages.ts';
import { invalid } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

serve(messageService, {
  count: caller => ({ count: countSms(caller) }),
  messages: (caller, page) => ({
    rows: smsOf(caller, page).map(({ id, time, text, used, balance }) => ({
      id: String(id),
      date: wireTime(time),
      text,
      used: String(used),
      balance: balance === null ? null : String(balance),
    })),
  }),
  send(caller, { audience, text, to }) {
    const numbers = numbersOf(caller, audience, to);
    return numbers ? (sendSms(caller.branch, numbers, text) ?? {}) : invalid;
  },
});

const groups = { A: 'everybody', S: 'students', T: 'staff' } as const;
const isGroup = (text: string): text is keyof typeof groups => Object.hasOwn(groups, text);
/** Whom an SMS goes to; nothing when no page asks for that. */
function numbersOf(caller: Caller, audience: string, to: string) {
  if (audience === 'X') {
    const numbers = to.split(',').filter(Boolean);
    return numbers.every(isPhone) ? numbers : undefined;
  }
  // Whoever may only write to people who ask has their numbers.
  if (!holds(caller, 'mnMnu_15')) return undefined;
  const batch = audience === 'E' ? batchOf(caller, to) : undefined;
  const who = isGroup(audience) ? groups[audience] : undefined;
  const group = batch ? { section: batch.id } : who && { branch: caller.branch, who };
  return group && reach(group).map(({ phone }) => phone);
}
