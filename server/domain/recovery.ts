/**
 * Lets people prove a mail address or a second phone number, so that one-time passwords can be sent there too. A mail
 * address is proved by the link in a mail, a number by a password that was sent to it. An address that is only written
 * in a person's record gets no passwords.
 *
 * A mistyped address belongs to a stranger. So people who follow the link also have to enter their mobile number.
 */
import { phoneNumber } from '../../contract/phones.ts';
import { store } from '../store/store.ts';
import { accountsOf, type Caller } from './accounts.ts';
import { maySendToUnproved, noteSentToUnproved } from './attempts.ts';
import { dayLength, now } from './clock.ts';
import { masked, provedDestinations } from './codes.ts';
import { contactsOfAccounts } from './messages.ts';
import { appAddress, canSend, sendOut } from './outbox.ts';
import { saveDetails } from './people.ts';
import { isStudent } from './roles.ts';
import { fingerprint, randomKey } from './secrets.ts';
import { isPortalSession, isTrialNumber } from './signin.ts';

/** How long a link works. During this time the app doesn't ask for the mail address again. */
const linkLife = 3 * dayLength;
/** How often people can enter a mobile number after following the same link. */
const mostTries = 5;

/**
 * Whether the caller has proved to own the number. A portal password proves nothing, nor does the trial number, with
 * which everybody can try the app.
 */
export const hasProvedNumber = ({ phone, sessionHash }: Caller) =>
  !isTrialNumber(phone) && !isPortalSession({ hash: sessionHash });

export const isProved = (phone: string, address: string) =>
  provedDestinations(phone).some(proved => proved.address === address.toLowerCase());

/** The mail address that the app suggests to the caller, and whether it asks the caller to confirm one. */
export function mailQuestionFor(caller: Caller) {
  const { account, phone } = caller;
  const mailInRecord =
    store.one<{ mail: string | null }>('select mail from details where account = ?', account)?.mail ?? null;
  // The newest answer of anybody with this mobile number counts, so a family with several children is asked once.
  // Of answers with the same time, the caller's own comes first.
  const answer = store.one<{ time: number; address: string | null }>(
    `select q.time, q.address from person p join account a on a.person = p.id
       join mail_question q on q.account = a.id and q.phone = p.phone
     where p.phone = ? order by q.time desc, q.account = ? desc limit 1`,
    phone,
    account,
  );
  function isAnswered() {
    if (!answer) return false;
    // People who gave an address are asked again when its link has expired.
    if (answer.address) return answer.time > now() - linkLife;
    // People who said that they have none are asked again when the office has entered an address.
    return !mailInRecord;
  }
  // Mails go to the address in the record. Only people without one get them at another address that they have proved.
  const hasProvedMail = mailInRecord
    ? isProved(phone, mailInRecord)
    : provedDestinations(phone).some(({ channel }) => channel === 'mail');
  return {
    // The address in a record is suggested only when all accounts of the number are students. A colleague who edits
    // records could write an address of their own there: if people confirmed it unread, it would open all accounts of
    // their number, also that of a parent who works at a school.
    mail: answer?.address ?? (accountsOf(phone).every(isStudent) ? mailInRecord : null),
    isAskedForMail: canSend('mail') && !isAnswered() && !hasProvedMail && hasProvedNumber(caller),
  };
}

/**
 * Stores the address that the person has entered when asked for one, or null if they have none. `hash` is the
 * fingerprint of the key in the link that confirms the address.
 */
const saveAnswer = ({ account, phone }: Caller, address: string | null, hash: string | null) =>
  store.upsert('mail_question', { account }, { phone, address, hash, time: now(), tries: 0 });
/**
 * The address to which the caller's mails go. A family confirms one for all its children, and then only the record of one
 * child has it.
 */
export const mailOf = ({ account }: Caller) => contactsOfAccounts([account])[0]!.mail;
/** Removes the caller's mail address, also from the records of brothers and sisters with the same mobile number. */
export function forgetMail(caller: Caller) {
  store.run(
    `update details set mail = null where lower(mail) = lower(?)
       and account in (select a.id from account a join person p on p.id = a.person where p.phone = ?)`,
    mailOf(caller),
    caller.phone,
  );
  saveAnswer(caller, null, null);
}
/**
 * Mails the link that confirms an address. Returns false when the account has asked for too many messages to other
 * addresses, which could be those of strangers.
 */
export function sendLink(caller: Caller, address: string) {
  const { account } = caller;
  if (!maySendToUnproved(account)) return false;
  noteSentToUnproved(address, account);
  const key = randomKey();
  saveAnswer(caller, address, fingerprint(key));
  sendOut(
    address,
    'mail',
    `Please confirm that this is your mail address. From then on notices and one-time passwords reach you here:
${appAddress()}/confirm/${key}

The link is good for three days. If you did not ask for it, do nothing.`,
  );
  return true;
}

const isValidLinkSql = 'hash = ? and time > ? and tries < ?';
const linkValues = (key: string) => [fingerprint(key), now() - linkLife, mostTries] as const;
export const isValidLink = (key: string) =>
  !!store.one(`select 1 from mail_question where ${isValidLinkSql}`, ...linkValues(key));
/**
 * Proves the address to which the link was sent, and returns whether that worked. `number` has to be the mobile number
 * that the account had when the link was sent, and still has.
 */
export function proveAddress(key: string, number: string) {
  const answer = store.one<{ account: number; phone: string | null; address: string }>(
    `update mail_question set tries = tries + 1 where ${isValidLinkSql} returning account, phone, address`,
    ...linkValues(key),
  );
  if (!answer) return false;
  const owner = store.one<{ phone: string }>(
    'select p.phone from account a join person p on p.id = a.person where a.id = ? and p.phone = ? and a.active = 1',
    answer.account,
    answer.phone,
  );
  if (owner?.phone !== phoneNumber(number)) return false;
  store.transaction(() => {
    saveDetails(answer.account, { mail: answer.address });
    store.run('delete from mail_question where account = ?', answer.account);
    prove(owner.phone, answer.address);
  });
  return true;
}

/** Stores an address as proved, and tells the owner of the number by SMS: somebody else could have used their phone. */
export function prove(phone: string, address: string) {
  store.upsert('proof', { phone, address: address.toLowerCase() }, { since: now() });
  const where = masked(address);
  sendOut(
    phone,
    'sms',
    `One-time passwords for this number can go to ${where} too. If that is wrong, tell the office.`,
  );
}
