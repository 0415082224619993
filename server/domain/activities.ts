/**
 * What students can pay for online beside their fee, as a trip: the institute's file offers it. It becomes a charge once
 * somebody begins to pay, and belongs to no balance.
 */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { today } from './clock.ts';
import { offer } from './fees.ts';
import { rulesOf } from './rules.ts';

/** What the student can still pay for. By its name an activity is known again. */
export function activitiesFor({ organisation, account, class: classId }: Caller) {
  const className = store.one<{ name: string }>('select name from class where id = ?', classId)?.name ?? '';
  const paid = store.all<{ name: string }>(
    `select c.name from charge c join receipt r on r.charge = c.id and r.cancelled = 0
     where c.account = ? and c.optional = 1`,
    account,
  );
  return rulesOf(organisation).activities.filter(
    ({ name, value: { classes, until } }) =>
      (!classes.length || classes.includes(className)) &&
      (!until || until >= today()) &&
      !paid.some(one => one.name === name),
  );
}
/** The charge that a payment is for, as much as the activity costs today. */
export function chargeForActivity(caller: Caller, name: string) {
  const activity = activitiesFor(caller).find(one => one.name === name);
  if (!activity) return undefined;
  const { account } = caller;
  const { amount } = activity.value;
  const known = store.one<{ id: number }>(
    'update charge set amount = ? where account = ? and optional = 1 and name = ? returning id',
    amount,
    account,
    name,
  );
  return known?.id ?? offer(account, { name, amount });
}
