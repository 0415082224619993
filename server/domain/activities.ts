/**
 * Activities, such as a trip, that students can pay for online beside their fee. The institute's file lists them. When
 * a student starts to pay for an activity, the student gets a charge with the mark `optional`: it is no part of the
 * outstanding fee.
 */
import { store } from '../store/store.ts';
import { accountsSql, type Caller } from './accounts.ts';
import type { Named } from './classes.ts';
import { today } from './clock.ts';
import { addOptionalCharge, type Charge } from './fees.ts';
import { rulesOf } from './rules.ts';

/**
 * Has to run before a class is renamed, so that its students still find the activities that the institute's file offers
 * to the old name.
 */
export function keepNameInFile(organisation: number, { id, name }: Named) {
  const isInFile = rulesOf(organisation).activities.some(({ value: { classes } }) => classes.includes(name));
  if (isInFile) store.change('class', id, { name_in_file: name });
}
/** The names that the file can have for a class. An old name doesn't count once another class of the year has got it. */
const namesOfClass = (id: number | null) =>
  store
    .all<{ name: string }>(
      `select name from class where id = :id
       union select name_in_file from class c where id = :id and not exists (
         select 1 from class other where other.branch = c.branch and other.name = c.name_in_file
           and other.academic_session is c.academic_session)`,
      { id },
    )
    .map(({ name }) => name);

type Activity = ReturnType<typeof rulesOf>['activities'][number];
type Student = Pick<Caller, 'organisation' | 'account' | 'class'>;
const isOver = ({ value: { until } }: Activity) => !!until && until < today();
/**
 * The activities that a student can still pay for. A paid activity is recognised by the name of its charge, so next
 * year's trip needs another name. Otherwise a parent could be asked to pay twice for the same trip. The office may also
 * have charged for it at the counter, by the same name: then it is a part of the student's fee.
 */
export function activitiesFor({ organisation, account, class: classId }: Student) {
  const classNames = namesOfClass(classId);
  const settled = store.all<{ name: string }>(
    `select c.name from charge c join receipt r on r.charge = c.id and r.cancelled = 0
     where c.account = :account and c.optional = 1
     union select name from charge where account = :account and optional = 0 group by name having sum(amount) > 0`,
    { account },
  );
  return rulesOf(organisation).activities.filter(activity => {
    const { name, value } = activity;
    // An activity without classes is for everybody.
    const isForClass = !value.classes.length || value.classes.some(name => classNames.includes(name));
    const isSettled = settled.some(charge => charge.name === name);
    return isForClass && !isOver(activity) && !isSettled;
  });
}
/**
 * Whether a student can still pay this price for an activity. The institute's file can change while somebody pays, also
 * for some classes alone.
 */
export function isOffered(account: number, { name, amount }: Pick<Charge, 'name' | 'amount'>) {
  const student = store.one<Omit<Student, 'account'>>(`${accountsSql} where a.id = ?`, account)!;
  return activitiesFor({ ...student, account }).some(
    activity => activity.name === name && activity.value.amount === amount,
  );
}
/** Returns the id of the charge for an activity at today's price. A charge that was never paid is used again. */
export function chargeForActivity(caller: Caller, name: string) {
  const activity = activitiesFor(caller).find(offered => offered.name === name);
  if (!activity) return undefined;
  const { account } = caller;
  const { amount } = activity.value;
  // `activitiesFor` leaves out what is paid, so a charge with this name is still unpaid.
  const unpaidCharge = store.one<{ id: number }>(
    'update charge set amount = ? where account = ? and optional = 1 and name = ? returning id',
    amount,
    account,
    name,
  );
  return unpaidCharge?.id ?? addOptionalCharge(account, { name, amount });
}
