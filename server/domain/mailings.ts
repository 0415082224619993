/**
 * Sends items of the feed by mail too, to everybody in their audience who has confirmed a mail address. The mails are
 * sent in the background and in portions, so that other messages don't wait behind the mails to a whole school.
 */
import { readStoredList } from '../../contract/attachments.ts';
import { roles } from '../../contract/records.ts';
import { withoutTags } from '../../contract/sanitise.ts';
import { mayBeMarkup, newsKind } from '../../contract/services/feed.ts';
import type { Audience } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import { mayOpenSql } from './accounts.ts';
import { instituteSql } from './alerts.ts';
import { mayMail, waitForTurn } from './budget.ts';
import { fullNameSql } from './names.ts';
import { appAddress, canSend, sendOut } from './outbox.ts';
import { accountsIn } from './places.ts';
import { isTrialBranch } from './signin.ts';

/** The number of mails in a portion. */
const portionSize = 100;

/**
 * Has an item of the feed sent by mail. When a newer item replaces it in the feed, the mailing is deleted with it, and
 * the remaining mails are not sent.
 */
export function mailItem(item: number, branch: number, audience: readonly Audience[]) {
  if (!canSend('mail') || isTrialBranch(branch)) return;
  store.addWithoutId('mailing', { item, branch, audience: JSON.stringify(audience) });
}

/** Sends the next portion of each mailing. */
export async function mailFeed() {
  const mailings = store.all<{ item: number; organisation: number }>(
    'select m.item, b.organisation from mailing m join branch b on b.id = m.branch order by m.item',
  );
  for (const { item, organisation } of mailings) {
    await waitForTurn('mail');
    store.transaction(() => mailPortion(item), organisation);
  }
}

interface Mailing {
  branch: number;
  audience: string;
  /** The last address that the mail was sent to. Addresses get it in alphabetical order. */
  reached: string;
  /** The title of the feed item, which begins with its kind: "Notice@12". */
  title: string;
  text: string;
  files: string;
}
/**
 * Whether a proved address is one for the mails to this person. People who share a phone number can have proved several
 * addresses for it. Who has a mail address in their own record gets mail only there, and none until it is proved.
 */
const isOwnAddressSql = '(d.mail is null or recovery.address = lower(d.mail))';
function mailPortion(item: number) {
  const mailing = store.one<Mailing>(
    'select m.*, i.title, i.text, i.files from mailing m join feed_item i on i.id = m.item where m.item = ?',
    item,
  );
  // Another server has sent the last portion meanwhile.
  if (!mailing) return;
  const { branch, audience, reached } = mailing;
  // The view `recovery` has the proved mail addresses and second phone numbers for each phone number.
  // News for people in several branches concern no branch alone, so the mail names none.
  const recipients = store.all<{ address: string; names: string; institute: string }>(
    `select recovery.address, json_group_array(${fullNameSql}) names,
       case when count(distinct b.id) = 1 then max(${instituteSql}) else max(o.name) end institute
     from account a join person p on p.id = a.person
       join branch b on b.id = a.branch join organisation o on o.id = b.organisation
       join recovery on recovery.phone = p.phone and recovery.address like '%@%' left join details d on d.account = a.id
     where a.id in (select cast(value as integer) from json_each(:accounts))
       and a.role <> '${roles.hidden}' and ${mayOpenSql}
       and ${isOwnAddressSql}
       and recovery.address > :reached group by recovery.address order by recovery.address limit ${portionSize}`,
    { accounts: JSON.stringify((JSON.parse(audience) as Audience[]).flatMap(accountsIn)), reached },
  );
  const textFor = mailWriter(mailing);
  for (const { address, ...recipient } of recipients) {
    if (mayMail(branch, address)) sendOut(address, 'mail', textFor(recipient));
  }
  if (recipients.length < portionSize) store.run('delete from mailing where item = ?', item);
  else store.change('mailing', { item }, { reached: recipients.at(-1)!.address });
}

/**
 * Turns ratings, which the app shows as a table, into text with a line for each subject: "Homework,Reading@@Maths,4,5"
 * becomes "Maths: Homework 4, Reading 5".
 */
function reportText(text: string) {
  const [areas = '', rows] = text.split('@@');
  // The text in place of a withdrawn report has no ratings.
  if (rows === undefined) return text;
  return rows
    .split('\n')
    .map(row => {
      const [subject, ...ratings] = row.split(',');
      const ratedAreas = areas.split(',').map((area, index) => `${area} ${ratings[index]}`);
      return `${subject}: ${ratedAreas.join(', ')}`;
    })
    .join('\n');
}
function textOf(kind: string, text: string) {
  if (kind === 'PTM Report') return reportText(text);
  return mayBeMarkup(kind) ? withoutTags(text) : text;
}
/**
 * Returns a function that writes the mail to one address. `names` is a JSON list with the names of the people who use
 * this address, because a family can have one address for all its children.
 */
function mailWriter({ title, text, files }: Mailing) {
  const kind = newsKind(title);
  const links = readStoredList(files).map(({ id, name }) => `${name}: ${appAddress()}/Upload/download/${id}`);
  const parts = [
    textOf(kind, text).trim(),
    links.length && ['Files, for whoever is signed in there:', ...links].join('\n'),
    'To get no more of these mails, remove your email in the app: Erp, More, Profile.',
  ].filter(Boolean);
  return ({ names, institute }: { names: string; institute: string }) => {
    const people = [...new Set(JSON.parse(names) as string[])].filter(Boolean).sort().join(', ');
    return [`${institute}\n${kind}${people && ` for ${people}`}`, ...parts].join('\n\n');
  };
}
