/**
 * Sends notifications to phones whose app is closed. Notifications that wait to be sent are lost when the process ends.
 * The news itself is stored, and the app shows it as soon as it is opened.
 */
import { ECDH } from 'node:crypto';
import { roles } from '../../contract/records.ts';
import { type Alert, type Audience, tagOf } from '../../contract/topics.ts';
import { log } from '../log.ts';
import { isPushService, type Phone, pushTo } from '../push-service.ts';
import { store } from '../store/store.ts';
import { mayOpenSql } from './accounts.ts';
import { minute, now } from './clock.ts';
import { fullNameSql } from './names.ts';
import { accountsIn } from './places.ts';
import { isStaffSql } from './roles.ts';
import { isPortalSession, isSignedInSql, type Session, sessionLife } from './signin.ts';

/** Only this many phones of one number get notifications. More would hold up the notifications of everybody else. */
const mostPhones = 20;
/** Whether notifications can be encrypted with this key. */
function isValidKey(key: string) {
  try {
    return !!ECDH.convertKey(key, 'prime256v1', 'base64url');
  } catch {
    return false;
  }
}

/**
 * Has notifications sent to the phone of this session, for as long as its person is signed in. Returns false when the
 * address or the keys are not valid, and for the portal: its password is for one person, but the notifications would be
 * for everybody who shares the number.
 */
export function addPhone(session: Session, { address, key, secret }: Phone) {
  const { hash, phone: number } = session;
  // The secret has 16 bytes, which are 22 characters in base64url.
  const isValid = isPushService(address) && isValidKey(key) && /^[\w-]{22}$/.test(secret);
  if (!isValid || isPortalSession(session)) return false;
  store.transaction(() => {
    // If somebody has signed out on this phone without a network, the server still has an entry with its address.
    store.run('delete from alerted_phone where session = ? or address = ?', hash, address);
    store.addWithoutId('alerted_phone', { session: hash, address, key, secret });
    // This phone comes first, then those with the newest sign-in.
    const phonesOfNumber = store.all<{ session: string }>(
      `select phone.session from alerted_phone phone join session s on s.hash = phone.session where s.phone = ?
       order by phone.session = ? desc, s.created desc`,
      number,
      hash,
    );
    for (const { session: old } of phonesOfNumber.slice(mostPhones)) {
      store.run('delete from alerted_phone where session = ?', old);
    }
  });
  return true;
}

/**
 * Whether the phone of person `p` also gets the notifications of somebody who works in another branch of institute `o`
 * than `b`. `cross join` makes SQLite begin with the few people who share the number, and not with all other branches.
 */
const worksInSeveralBranchesSql = `exists (
  select 1 from person same_phone cross join account other on other.person = same_phone.id
    join branch other_branch on other_branch.id = other.branch
  where same_phone.phone = p.phone and ${isStaffSql('other')} and other.active = 1
    and other_branch.organisation = o.id and other_branch.id <> b.id)`;
/** The institute of account `a`: "Hill School", or "North, Hill School" for people who work in several branches. */
export const instituteSql = `case when ${worksInSeveralBranchesSql} then b.name || ', ' || o.name else o.name end`;
/** The title of a notification: "Meera Das" for a student, and the institute for the staff. */
const titleSql = `case
  when a.role = '${roles.student}' and ${fullNameSql} <> '' then ${fullNameSql} else ${instituteSql} end`;
/**
 * The phones of these accounts, but not those of the person who has the account `except`, and none on which this account
 * is open: a teacher who writes to her own child's class has the child's account on the same phone. People with accounts
 * in several branches are listed once, with the first of them. Otherwise the head office would get the same news for each
 * branch.
 */
const phonesOf = (accounts: readonly number[], except: number) =>
  store.all<{ session: string; account: number; title: string }>(
    `select phone.session, min(a.id) account,
       case when count(distinct b.id) > 1 and max(a.role) <> '${roles.student}' then max(o.name)
         else max(${titleSql}) end title
     from alerted_phone phone join session s on s.hash = phone.session join person p on p.phone = s.phone
       join account a on a.person = p.id join branch b on b.id = a.branch join organisation o on o.id = b.organisation
     where a.id in (select cast(value as integer) from json_each(:accounts))
       and p.id <> coalesce((select person from account where id = :except), 0)
       and not exists (select 1 from login where login.session = phone.session and login.account = :except)
       and a.role <> '${roles.hidden}' and ${isSignedInSql} and ${mayOpenSql}
     group by phone.session, p.id, o.id, a.role = '${roles.student}'`,
    // `:oldest` is in `isSignedInSql`.
    { accounts: JSON.stringify(accounts), except, oldest: now() - sessionLife },
  );

interface Waiting {
  session: string;
  alert: Alert;
  /** The number of earlier tries. */
  tries: number;
}
/** On a phone a newer notification replaces the older one with the same tag. */
const replacementKey = ({ session, alert }: Waiting) => `${session} ${tagOf(alert)}`;
/** The newest notification for each phone and tag, until it is sent or given up. */
const newest = new Map<string, Waiting>();
/** Whether a newer notification has taken the place of this one, which then needs not be sent any more. */
const isReplaced = (waiting: Waiting) => newest.get(replacementKey(waiting)) !== waiting;
const queue: Waiting[] = [];

/**
 * Sends a notification to the phones of these people once the running transaction is saved. The running call is answered
 * without waiting for the push services. `word` names the module that opens when somebody taps the notification. `cause`
 * is an account of the person who has caused the news: this person gets no notification. `about` is the id of a record:
 * only a newer notification about the same record replaces this one.
 */
export const alertPhones = (
  word: Alert['word'],
  text: string,
  audience: readonly Audience[],
  { cause = 0, about }: { cause?: number; about?: string } = {},
) =>
  store.afterCommit(() =>
    setImmediate(() => {
      // The server may have been stopped since.
      if (!store.isOpen) return;
      try {
        for (const { session, account, title } of phonesOf(audience.flatMap(accountsIn), cause)) {
          const alert = { account: String(account), word, title, text, about, time: now() };
          const waiting = { session, alert, tries: 0 };
          newest.set(replacementKey(waiting), waiting);
          queue.push(waiting);
        }
        sendNext();
      } catch (error) {
        log('failed', { where: 'alerts', error });
      }
    }),
  );

const mostAtOnce = 20;
let numberBeingSent = 0;
function sendNext() {
  while (queue.length && numberBeingSent < mostAtOnce) {
    const next = queue.shift()!;
    if (isReplaced(next)) continue;
    numberBeingSent++;
    void send(next)
      .catch(error => log('failed', { where: 'alerts', error }))
      .finally(() => {
        numberBeingSent--;
        sendNext();
      });
  }
}

/** The pauses before the next tries when a push service can't be reached. */
const pausesInMinutes = [1, 5, 30, 120];
async function send(waiting: Waiting) {
  // There is no entry any more when the person has signed out meanwhile.
  const phone = store.one<Phone>('select address, key, secret from alerted_phone where session = ?', waiting.session);
  const outcome = phone && (await pushTo(phone, waiting.alert));
  const pause = pausesInMinutes[waiting.tries];
  waiting.tries++;
  if (outcome === 'away' && pause) {
    const retry = () => {
      queue.push(waiting);
      sendNext();
    };
    setTimeout(retry, pause * minute).unref();
    return;
  }
  if (!isReplaced(waiting)) newest.delete(replacementKey(waiting));
  // The push service doesn't know this phone any more.
  if (outcome === 'gone') store.run('delete from alerted_phone where address = ?', phone!.address);
}
