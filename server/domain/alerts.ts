/**
 * What phones show of news while their app is closed. What still waits here goes with the process: the app has all of it as
 * soon as it is opened.
 */
import { ECDH } from 'node:crypto';
import { type Alert, type Group, tagOf } from '../../contract/topics.ts';
import { log } from '../log.ts';
import { isPushService, type Phone, pushTo } from '../push-service.ts';
import { store } from '../store/store.ts';
import { isOpen } from './accounts.ts';
import { now } from './clock.ts';
import { fullName } from './names.ts';
import { accountsIn } from './places.ts';
import { isOfPortal, lasts, type Session, sessionLife } from './signin.ts';

/** Phones of one number, the newest: news for all others wait behind these. */
const most = 20;
/** What seals news for a phone: a point on the curve. */
function isKey(key: string) {
  try {
    return !!ECDH.convertKey(key, 'prime256v1', 'base64url');
  } catch {
    return false;
  }
}

/**
 * The phone on which somebody is signed in, as long as that lasts. False when it names no push service, and for the portal:
 * its password stands for one person, news are for all of the number.
 */
export function addPhone(session: Session, { address, key, secret }: Phone) {
  const { hash, phone } = session;
  if (!isPushService(address) || !isKey(key) || !/^[\w-]{22}$/.test(secret) || isOfPortal(session)) return false;
  store.transaction(() => {
    // Whoever was signed in there before may have left without a network.
    store.run('delete from alerted_phone where session = ? or address = ?', hash, address);
    const values = [hash, address, key, secret];
    store.run('insert into alerted_phone(session, address, key, secret) values (?, ?, ?, ?)', ...values);
    const all = store.all<{ session: string }>(
      `select d.session from alerted_phone d join session s on s.hash = d.session where s.phone = ?
       order by d.session = ? desc, s.created desc`,
      phone,
      hash,
    );
    for (const old of all.slice(most)) store.run('delete from alerted_phone where session = ?', old.session);
  });
  return true;
}

/**
 * The phones of some accounts, and whom the news concern there: a student by name, for others it is the institute, with the
 * branch where they work in several.
 */
const phonesOf = (accounts: readonly number[], except: number) =>
  store.all<{ session: string; account: number; title: string }>(
    `select d.session, a.id account, case when a.role = 'S' and ${fullName} <> '' then ${fullName}
       when exists (
         select 1 from person q join account x on x.person = q.id join branch y on y.id = x.branch
         where q.phone = p.phone and x.role not in ('S', 'I') and x.active = 1 and y.organisation = o.id and y.id <> b.id)
       then b.name || ', ' || o.name else o.name end title
     from alerted_phone d join session s on s.hash = d.session join person p on p.phone = s.phone
       join account a on a.person = p.id join branch b on b.id = a.branch join organisation o on o.id = b.organisation
     where a.id in (select cast(value as integer) from json_each(:accounts)) and a.id <> :except
       and a.role <> 'I' and ${lasts} and ${isOpen}`,
    { accounts: JSON.stringify(accounts), except, oldest: now() - sessionLife },
  );

/** Has the phones of these people show something once it is saved. Whoever caused it waits for none of that. */
export const alertPhones = (
  word: Alert['word'],
  text: string,
  audience: readonly Group[],
  { cause = 0, about }: { cause?: number; about?: string } = {},
) =>
  store.afterwards(() =>
    setImmediate(() => {
      if (!store.isOpen) return;
      try {
        for (const { session, account, title } of phonesOf(audience.flatMap(accountsIn), cause)) {
          const alert = { account: String(account), word, title, text, about, time: now() };
          const one = { session, alert, tries: 0 };
          newest.set(nameOf(one), one);
          queue.push(one);
        }
        sendNext();
      } catch (error) {
        log('failed', { where: 'alerts', error });
      }
    }),
  );

interface Waiting {
  session: string;
  alert: Alert;
  tries: number;
}
const nameOf = ({ session, alert }: Waiting) => `${session} ${tagOf(alert)}`;
/** What each phone has still to show of an account's module: older news of it are not worth a try. */
const newest = new Map<string, Waiting>();
const queue: Waiting[] = [];

const sideBySide = 20;
let underWay = 0;
function sendNext() {
  while (queue.length && underWay < sideBySide) {
    const one = queue.shift()!;
    if (newest.get(nameOf(one)) !== one) continue;
    underWay++;
    void send(one)
      .catch(error => log('failed', { where: 'alerts', error }))
      .finally(() => {
        underWay--;
        sendNext();
      });
  }
}

const minute = 60_000;
/** Minutes until the next try, while a push service is away. */
const pauses = [1, 5, 30, 120];
async function send(one: Waiting) {
  // Who has left meanwhile is told nothing.
  const phone = store.one<Phone>('select address, key, secret from alerted_phone where session = ?', one.session);
  const outcome = phone && (await pushTo(phone, one.alert));
  const pause = pauses[one.tries++];
  if (outcome === 'away' && pause) {
    const again = () => {
      queue.push(one);
      sendNext();
    };
    setTimeout(again, pause * minute).unref();
    return;
  }
  if (newest.get(nameOf(one)) === one) newest.delete(nameOf(one));
  if (outcome === 'gone') store.run('delete from alerted_phone where address = ?', phone!.address);
}
