/**
 * Sends SMS and mails from a branch. An SMS goes to each number once, is paid from the branch's balance and is listed
 * on the screen "SMS Track". When the balance is too low for all the numbers, the SMS is sent to none of them.
 */
import { activityCodes } from '../../contract/codes.ts';
import type { PageRequest } from '../../contract/pages.ts';
import { roles } from '../../contract/records.ts';
import type { Refusal } from '../../contract/service.ts';
import type { Audience } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { sendOut } from './outbox.ts';
import { pageOf } from './pages.ts';
import { isStillHereSql, notPromotedBySql, type Place } from './places.ts';
import { nobodyChosen, refuse } from './refusals.ts';
import { isStaffSql } from './roles.ts';
import { isTrialBranch } from './signin.ts';

const noSmsLeft = { errorCode: activityCodes.noSmsLeft };
const onTrial = refuse('Everybody can try the app here, so nothing is sent');

interface SmsToSend {
  numbers: Iterable<string>;
  text: string;
}
/** Sends an SMS. Returns the reason when nothing was sent, and undefined when everything was. */
export const sendSms = (branch: number, numbers: Iterable<string>, text: string) =>
  sendSeveral(branch, [{ numbers, text }]);
/** Sends several texts, each to its own numbers. Either all of them are sent or none. */
export function sendSeveral(branch: number, messages: readonly SmsToSend[]): Refusal | undefined {
  if (isTrialBranch(branch)) return onTrial;
  const textsWithRecipients = messages.map(({ numbers, text }) => ({
    text,
    recipients: [...new Set([...numbers].map(number => number.trim()).filter(Boolean))],
  }));
  const count = textsWithRecipients.reduce((sum, { recipients }) => sum + recipients.length, 0);
  if (!count) return nobodyChosen;
  return store.transaction(() => {
    let { left } = store.one<{ left: number }>('select sms_left "left" from branch where id = ?', branch)!;
    if (left <= 0) return noSmsLeft;
    if (left < count) return refuse(`You have ${left} SMS Left, and this one goes to ${count} numbers`);
    store.run('update branch set sms_left = ? where id = ?', left - count, branch);
    for (const { recipients, text } of textsWithRecipients) {
      left -= recipients.length;
      const sms = store.add('sms', { branch, time: now(), text, used: recipients.length, balance: left });
      for (const number of recipients) sendOut(number, 'sms', text, sms);
    }
    return undefined;
  });
}

/** Sends a mail to each address once. Mails cost the branch nothing. */
export function sendMail(branch: number, addresses: Iterable<string>, text: string): Refusal | undefined {
  if (isTrialBranch(branch)) return onTrial;
  for (const address of new Set(addresses)) sendOut(address, 'mail', text);
  return undefined;
}

export interface Contact {
  phone: string;
  /** Null if no mail address is known. */
  mail: string | null;
}
/**
 * The number and mail address of each account. People who share a number have an entry each. Somebody whose record has
 * no mail address gets one that was confirmed for the number, which is in the view `recovery`.
 */
export const contactsOfAccounts = (accounts: readonly number[]) =>
  store.all<Contact>(
    `select p.phone, coalesce(d.mail, (select max(address) from recovery where phone = p.phone and address like '%@%')) mail
     from account a join person p on p.id = a.person
       left join details d on d.account = a.id where a.id in (select cast(value as integer) from json_each(?))`,
    JSON.stringify(accounts),
  );

const roleSql = {
  everybody: `a.role <> '${roles.hidden}'`,
  staff: isStaffSql('a'),
  students: `a.role = '${roles.student}'`,
};
/** The contacts of everybody, all staff or all students in a branch or institute, without people who have left. */
export function contactsOf(audience: Extract<Audience, { who: unknown }>): Contact[] {
  const [branchSql, value] =
    'branch' in audience
      ? ['a.branch = ?', audience.branch]
      : ['a.branch in (select id from branch where organisation = ?)', audience.organisation];
  const accounts = store.all<{ id: number }>(
    `select a.id from account a where a.active = 1 and ${branchSql} and ${roleSql[audience.who]} and ${isStillHereSql}`,
    value,
  );
  return contactsOfAccounts(accounts.map(({ id }) => id));
}
/**
 * The contacts of a class's students, or only of those in one `place` of it. The class can be one of next year: the
 * office writes to new students before their first day. Of last year's class, only those who still wait to be promoted
 * get the SMS.
 */
export function contactsIn({ branch, academicSession: session }: Caller, classId: number, place?: Place) {
  const students = store.all<{ account: number; section: number | null }>(
    `select e.account, e.section from enrolment e join account a on a.id = e.account
     where e.class = :class and e.ended = 0 and a.active = 1 and a.branch = :branch and ${notPromotedBySql(':session')}`,
    { class: classId, branch, session },
  );
  const addressed = place ? students.filter(({ section }) => section === place.section) : students;
  return contactsOfAccounts(addressed.map(({ account }) => account));
}

interface SentSms {
  id: number;
  time: number;
  text: string;
  /** The number of SMS that were paid for. It is negative when SMS were given back. */
  used: number;
  /** The number of SMS that the branch had left afterwards. */
  balance: number | null;
}
export const countSms = ({ branch }: Caller) =>
  store.one<{ count: number }>('select count(*) count from sms where branch = ?', branch)!.count;
export const smsOf = ({ branch }: Caller, page: PageRequest) =>
  pageOf<SentSms>(
    'select s.* from sms s where s.branch = :branch',
    { branch },
    { table: 'sms s', orderBy: 's.id' },
    page,
  );
