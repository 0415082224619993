/**
 * What proves that one-time passwords can also go to a mail address or a second number: for the address a link in a mail,
 * for the number a password that came to it. What somebody has only written into a record opens nothing.
 *
 * Whoever follows the link has to know the number that signs in: a mistyped address is a stranger's.
 */
import { phoneNumber } from '../../contract/phones.ts';
import { store } from '../store/store.ts';
import { accountsOf, type Caller } from './accounts.ts';
import { mayAskElsewhere, noteAskedElsewhere } from './attempts.ts';
import { dayLength, now } from './clock.ts';
import { masked, provedDestinations } from './codes.ts';
import { appAddress, canSend, sendOut } from './outbox.ts';
import { saveDetails } from './people.ts';
import { isStudent } from './roles.ts';
import { fingerprint, randomKey } from './secrets.ts';
import { isEverybodysNumber, isOfPortal } from './signin.ts';

/** So long a link is good, and nobody is asked again. */
const linkLife = 3 * dayLength;
const mostTries = 5;

/** A password of the portal stands for a person, not for the number, and the number that everybody tries is nobody's. */
export const holdsNumber = ({ phone, device }: Caller) => !isEverybodysNumber(phone) && !isOfPortal({ hash: device });

export const isProved = (phone: string, address: string) =>
  provedDestinations(phone).some(one => one.address === address.toLowerCase());

/** The person's mail address, and whether they are asked for it. */
export function mailOf(caller: Caller) {
  const { account, phone } = caller;
  const mail = store.one<{ mail: string | null }>('select mail from details where account = ?', account)?.mail ?? null;
  // A family with several children is asked once.
  const { asked, given } = store.one<{ asked: number; given: string | null }>(
    `select q.time asked, q.address given from person p join account a on a.person = p.id
       join mail_question q on q.account = a.id and q.phone = p.phone
     where p.phone = ? order by q.time desc, q.account = ? desc limit 1`,
    phone,
    account,
  ) ?? { asked: null, given: null };
  const isAnswered = asked !== null && (given ? asked > now() - linkLife : !mail);
  const isKnown = mail ? isProved(phone, mail) : provedDestinations(phone).some(({ channel }) => channel === 'mail');
  return {
    // Whoever looks after records could have put an own address there, for others to confirm unread: it would open all
    // accounts of the number, also a parent's who works at a school.
    mail: given ?? (accountsOf(phone).every(isStudent) ? mail : null),
    isAsked: canSend('mail') && !isAnswered && !isKnown && holdsNumber(caller),
  };
}

/** Notes what the person has said to the question for a mail address. */
const saveAnswer = ({ account, phone }: Caller, address: string | null, hash: string | null) =>
  store.upsert('mail_question', { account }, { phone, address, hash, time: now(), tries: 0 });
/** Nobody writes any more to an address that its owner has taken back: a family has it in the record of each child. */
export function forgetMail(caller: Caller) {
  const { account, phone } = caller;
  store.run(
    `update details set mail = null where lower(mail) = (select lower(mail) from details where account = ?)
       and account in (select a.id from account a join person p on p.id = a.person where p.phone = ?)`,
    account,
    phone,
  );
  saveAnswer(caller, null, null);
}
/** Sends the link, as soon as the mail server takes it. Answers whether it may: strangers are not to be flooded. */
export function sendLink(caller: Caller, address: string) {
  const { account } = caller;
  if (!mayAskElsewhere(account)) return false;
  noteAskedElsewhere(address, account);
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

const isGoodLinkSql = 'hash = ? and time > ? and tries < ?';
const linkValues = (key: string) => [fingerprint(key), now() - linkLife, mostTries] as const;
export const isLink = (key: string) =>
  !!store.one(`select 1 from mail_question where ${isGoodLinkSql}`, ...linkValues(key));
/** Answers whether the address is proved: the number has to be that of the person who gave it, then and now. */
export function followLink(key: string, number: string) {
  const found = store.one<{ account: number; phone: string | null; address: string }>(
    `update mail_question set tries = tries + 1 where ${isGoodLinkSql} returning account, phone, address`,
    ...linkValues(key),
  );
  const owner =
    found &&
    store.one<{ phone: string }>(
      'select p.phone from account a join person p on p.id = a.person where a.id = ? and p.phone = ? and a.active = 1',
      found.account,
      found.phone,
    );
  if (owner?.phone !== phoneNumber(number)) return false;
  store.transaction(() => {
    saveDetails(found!.account, { mail: found!.address });
    store.run('delete from mail_question where account = ?', found!.account);
    prove(owner.phone, found!.address);
  });
  return true;
}

/** The number's owner hears of it, who may have left a phone with somebody. */
export function prove(phone: string, address: string) {
  store.upsert('proof', { phone, address: address.toLowerCase() }, { since: now() });
  const where = masked(address);
  sendOut(
    phone,
    'sms',
    `One-time passwords for this number can go to ${where} too. If that is wrong, tell the office.`,
  );
}
