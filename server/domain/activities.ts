/**
 * Activities, such as a trip, that students can pay for online beside their fee. The institute's file lists them. When
 * a student starts to pay for an activity, the student gets a charge with the mark `optional`: it is no part of the
 * outstanding fee.
 */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { daysAgo, today } from './clock.ts';
import { addOptionalCharge, optionalCharges } from './fees.ts';
import { rulesOf } from './rules.ts';

/**
 * Some people pay for a summer camp shortly before its academic session begins. So a payment counts for at least this
 * many days, even if a new session has begun since.
 */
const leastDaysPaid = 90;
/**
 * The activities that a student can still pay for. A paid activity is recognised by the name of its charge. In the next
 * academic session an activity of the same name is another one, as when a trip takes place every year.
 */
export function activitiesFor({ organisation, account, class: classId, academicSession }: Caller) {
  const className = store.one<{ name: string }>('select name from class where id = ?', classId)?.name ?? '';
  const session = store.one<{ starts: string }>('select starts from academic_session where id = ?', academicSession);
  const paidSince = [session?.starts ?? '', daysAgo(leastDaysPaid)].sort()[0]!;
  const paid = store.all<{ name: string }>(
    `select c.name from charge c join receipt r on r.charge = c.id and r.cancelled = 0
     where c.account = ? and c.optional = 1 and r.day >= ?`,
    account,
    paidSince,
  );
  return rulesOf(organisation).activities.filter(({ name, value: { classes, until } }) => {
    // An activity without classes is for everybody.
    const isForClass = !classes.length || classes.includes(className);
    const isOver = until && until < today();
    const isPaid = paid.some(charge => charge.name === name);
    return isForClass && !isOver && !isPaid;
  });
}
/** Returns the id of the charge for an activity at today's price. A charge that was never paid is used again. */
export function chargeForActivity(caller: Caller, name: string) {
  const activity = activitiesFor(caller).find(offered => offered.name === name);
  if (!activity) return undefined;
  const { account } = caller;
  const { amount } = activity.value;
  const unpaidCharge = optionalCharges(account).find(charge => charge.name === name);
  if (!unpaidCharge) return addOptionalCharge(account, { name, amount });
  store.change('charge', unpaidCharge.id, { amount });
  return unpaidCharge.id;
}
