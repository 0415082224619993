/**
 * SMS and mail from a branch to people. An SMS goes to each number once, is paid from the branch's balance and stands in
 * its track; it reaches everybody whom it is for, or is refused as a whole.
 */
import { activityCodes } from '../../contract/codes.ts';
import type { PageRequest } from '../../contract/pages.ts';
import { roles } from '../../contract/records.ts';
import type { Refusal } from '../../contract/service.ts';
import type { Group } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { noLastDay, now } from './clock.ts';
import { sendOut } from './outbox.ts';
import { pageOf } from './pages.ts';
import { nobodyChosen, refuse } from './refusals.ts';
import { isStaffSql } from './roles.ts';
import { isTrialBranch } from './signin.ts';

const noneLeft = { errorCode: activityCodes.noSmsLeft };
const onTrial = refuse('Everybody can try the app here, so nothing is sent');
/** A screen shows the reason as it is written here. */

interface Letter {
  numbers: Iterable<string>;
  text: string;
}
/** Answers why nothing was sent, or nothing when all is well. */
export const sendSms = (branch: number, numbers: Iterable<string>, text: string) =>
  sendEach(branch, [{ numbers, text }]);
/** Several texts, each to numbers of its own: all of them go, or none. */
export function sendEach(branch: number, letters: readonly Letter[]): Refusal | undefined {
  if (isTrialBranch(branch)) return onTrial;
  const all = letters.map(({ numbers, text }) => ({
    text,
    wanted: [...new Set([...numbers].map(number => number.trim()).filter(Boolean))],
  }));
  const count = all.reduce((sum, { wanted }) => sum + wanted.length, 0);
  if (!count) return nobodyChosen;
  return store.transaction(() => {
    let { left } = store.one<{ left: number }>('select sms_left "left" from branch where id = ?', branch)!;
    if (left <= 0) return noneLeft;
    if (left < count) return refuse(`You have ${left} SMS Left, and this one goes to ${count} numbers`);
    store.run('update branch set sms_left = ? where id = ?', left - count, branch);
    for (const { wanted, text } of all) {
      left -= wanted.length;
      const sms = store.add('sms', { branch, time: now(), text, used: wanted.length, balance: left });
      for (const number of wanted) sendOut(number, 'sms', text, sms);
    }
    return undefined;
  });
}

/** Mail costs nothing. */
export function sendMail(branch: number, addresses: Iterable<string>, text: string): Refusal | undefined {
  if (isTrialBranch(branch)) return onTrial;
  for (const address of new Set(addresses)) sendOut(address, 'mail', text);
  return undefined;
}

export interface Reached {
  phone: string;
  /** Many people have given none. */
  mail: string | null;
}
/** People with their number and address; a number that stands for several of them comes for each. */
export const reachAccounts = (accounts: readonly number[]) =>
  store.all<Reached>(
    `select p.phone, coalesce(d.mail, (select max(address) from recovery where phone = p.phone and address like '%@%')) mail
     from account a join person p on p.id = a.person
       left join details d on d.account = a.id where a.id in (select cast(value as integer) from json_each(?))`,
    JSON.stringify(accounts),
  );

/** Who has left every batch of a coaching institute, or whose time there is over, is no student of it any more. */
const isTaught = `(not exists (select 1 from enrolment where account = account.id and academic_session is null)
  or exists (select 1 from enrolment e left join batch b on b.section = e.section
    where e.account = account.id and e.ended = 0 and coalesce(b.until, '${noLastDay}') >= today()))`;
const who = {
  everybody: `role <> '${roles.hidden}'`,
  staff: isStaffSql('account'),
  students: `role = '${roles.student}'`,
};
/** The same people whom a feed item for the group reaches; of students only those who still learn there. */
export function reach(group: Group): Reached[] {
  if ('account' in group) return reachAccounts([group.account]);
  const [where, value] =
    'section' in group
      ? ['id in (select account from belongs where section = ?)', group.section]
      : 'class' in group
        ? ['id in (select account from belongs where class = ?)', group.class]
        : 'branch' in group
          ? [`branch = ? and ${who[group.who]} and ${isTaught}`, group.branch]
          : [
              `branch in (select id from branch where organisation = ?) and ${who[group.who]} and ${isTaught}`,
              group.organisation,
            ];
  const accounts = store.all<{ id: number }>(`select id from account where active = 1 and ${where}`, value);
  return reachAccounts(accounts.map(({ id }) => id));
}

interface SentSms {
  id: number;
  time: number;
  text: string;
  used: number;
  balance: number | null;
}
export const countSms = ({ branch }: Caller) =>
  store.one<{ n: number }>('select count(*) n from sms where branch = ?', branch)!.n;
export const smsOf = ({ branch }: Caller, page: PageRequest) =>
  pageOf<SentSms>(
    'select s.* from sms s where s.branch = :branch',
    { branch },
    { table: 'sms s', orderBy: 's.id' },
    page,
  );
