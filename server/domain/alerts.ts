/**
 * What phones show of news while their app is closed. News that still wait here are lost when the process ends: the app
 * shows all of them as soon as it is opened.
 */
import { ECDH } from 'node:crypto';
import { roles } from '../../contract/records.ts';
import { type Alert, type Group, tagOf } from '../../contract/topics.ts';
import { log } from '../log.ts';
import { isPushService, type Phone, pushTo } from '../push-service.ts';
import { store } from '../store/store.ts';
import { mayOpenSql } from './accounts.ts';
import { minute, now } from './clock.ts';
import { fullNameSql } from './names.ts';
import { accountsIn } from './places.ts';
import { isStaffSql } from './roles.ts';
import { isOfPortal, isSignedInSql, type Session, sessionLife } from './signin.ts';

/** Of one number only the newest phones are told: the news of everybody else wait behind theirs. */
const mostPhones = 20;
/** News are sealed with the phone's key, which has to be a point on this curve. */
function isKey(key: string) {
  try {
    return !!ECDH.convertKey(key, 'prime256v1', 'base64url');
  } catch {
    return false;
  }
}

/**
 * From now on the phone of this session hears of news, as long as its person is signed in. Answers false when its address
 * is none of a push service, and for the portal: its password stands for one person, but news are for all of the number.
 */
export function addPhone(session: Session, { address, key, secret }: Phone) {
  const { hash, phone } = session;
  if (!isPushService(address) || !isKey(key) || !/^[\w-]{22}$/.test(secret) || isOfPortal(session)) return false;
  store.transaction(() => {
    // Whoever was signed in there before may have left without a network.
    store.run('delete from alerted_phone where session = ? or address = ?', hash, address);
    store.addWithoutId('alerted_phone', { session: hash, address, key, secret });
    const all = store.all<{ session: string }>(
      `select d.session from alerted_phone d join session s on s.hash = d.session where s.phone = ?
       order by d.session = ? desc, s.created desc`,
      phone,
      hash,
    );
    for (const old of all.slice(mostPhones)) store.run('delete from alerted_phone where session = ?', old.session);
  });
  return true;
}

/**
 * The phones of some accounts, and under which title news stand there: the name of a student, for all others that of the
 * institute, and the branch too where they work in several.
 */
const phonesOf = (accounts: readonly number[], except: number) =>
  store.all<{ session: string; account: number; title: string }>(
    `select d.session, a.id account, case when a.role = '${roles.student}' and ${fullNameSql} <> '' then ${fullNameSql}
       when exists (
         select 1 from person q join account x on x.person = q.id join branch y on y.id = x.branch
         where q.phone = p.phone and ${isStaffSql('x')} and x.active = 1 and y.organisation = o.id and y.id <> b.id)
       then b.name || ', ' || o.name else o.name end title
     from alerted_phone d join session s on s.hash = d.session join person p on p.phone = s.phone
       join account a on a.person = p.id join branch b on b.id = a.branch join organisation o on o.id = b.organisation
     where a.id in (select cast(value as integer) from json_each(:accounts)) and a.id <> :except
       and a.role <> '${roles.hidden}' and ${isSignedInSql} and ${mayOpenSql}`,
    { accounts: JSON.stringify(accounts), except, oldest: now() - sessionLife },
  );

/** Has the phones of these people show something once it is saved. Whoever caused it waits for none of that. */
export const alertPhones = (
  word: Alert['word'],
  text: string,
  audience: readonly Group[],
  { cause = 0, about }: { cause?: number; about?: string } = {},
) =>
  store.afterCommit(() =>
    setImmediate(() => {
      if (!store.isOpen) return;
      try {
        for (const { session, account, title } of phonesOf(audience.flatMap(accountsIn), cause)) {
          const alert = { account: String(account), word, title, text, about, time: now() };
          const news = { session, alert, tries: 0 };
          newest.set(placeOf(news), news);
          queue.push(news);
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
/** On a phone newer news with the same tag take the place of older ones. */
const placeOf = ({ session, alert }: Waiting) => `${session} ${tagOf(alert)}`;
/** The newest news for each place: older ones are not worth a try. */
const newest = new Map<string, Waiting>();
const queue: Waiting[] = [];

const mostAtOnce = 20;
let underWay = 0;
function sendNext() {
  while (queue.length && underWay < mostAtOnce) {
    const news = queue.shift()!;
    if (newest.get(placeOf(news)) !== news) continue;
    underWay++;
    void send(news)
      .catch(error => log('failed', { where: 'alerts', error }))
      .finally(() => {
        underWay--;
        sendNext();
      });
  }
}

/** Until the next try, while a push service is away. */
const pausesInMinutes = [1, 5, 30, 120];
async function send(news: Waiting) {
  // Whoever has signed out meanwhile is told nothing.
  const phone = store.one<Phone>('select address, key, secret from alerted_phone where session = ?', news.session);
  const outcome = phone && (await pushTo(phone, news.alert));
  const pause = pausesInMinutes[news.tries++];
  if (outcome === 'away' && pause) {
    const retry = () => {
      queue.push(news);
      sendNext();
    };
    setTimeout(retry, pause * minute).unref();
    return;
  }
  if (newest.get(placeOf(news)) === news) newest.delete(placeOf(news));
  if (outcome === 'gone') store.run('delete from alerted_phone where address = ?', phone!.address);
}
