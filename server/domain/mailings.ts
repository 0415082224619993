/**
 * What people write for the feed goes by mail too, to those of its audience who have proved their address. Whoever writes
 * waits for none of that, and it goes in portions: other messages are never behind the mail of a whole school.
 */
import { readList } from '../../contract/attachments.ts';
import type { Group } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import { isOpen } from './accounts.ts';
import { mayMail, turn } from './budget.ts';
import { instituteOf } from './names.ts';
import { appAddress, canSend, sendOut } from './outbox.ts';
import { accountsIn } from './places.ts';
import { isOnTrial } from './signin.ts';

const portion = 100;

/** With the item itself: what takes its place in the feed takes back the mail that has not gone yet. */
export function mailItem(item: number, branch: number, audience: readonly Group[]) {
  if (!canSend('mail') || isOnTrial(branch)) return;
  store.run('insert into mailing(item, branch, audience) values (?, ?, ?)', item, branch, JSON.stringify(audience));
}

/** The next portion of each. */
export async function mailFeed() {
  const all = store.all<{ item: number; organisation: number }>(
    'select m.item, b.organisation from mailing m join branch b on b.id = m.branch order by m.item',
  );
  for (const { item, organisation } of all) {
    await turn('mail');
    store.transaction(() => mailPortion(item), organisation);
  }
}

interface Mailing {
  branch: number;
  audience: string;
  reached: string;
  text: string;
  files: string;
}
function mailPortion(item: number) {
  const mailing = store.one<Mailing>(
    'select m.*, i.text, i.files from mailing m join feed_item i on i.id = m.item where m.item = ?',
    item,
  );
  // Another server was faster.
  if (!mailing) return;
  const { branch, audience, reached } = mailing;
  const addresses = store.all<{ address: string }>(
    `select distinct f.address from account a join person p on p.id = a.person
       join recovery f on f.phone = p.phone and f.address like '%@%' left join details d on d.account = a.id
     where a.id in (select cast(value as integer) from json_each(:accounts)) and a.role <> 'I' and ${isOpen}
       and f.address = coalesce(lower(d.mail), f.address)
       and f.address > :reached order by f.address limit ${portion}`,
    { accounts: JSON.stringify((JSON.parse(audience) as Group[]).flatMap(accountsIn)), reached },
  );
  const letter = letterOf(mailing);
  for (const { address } of addresses) if (mayMail(branch, address)) sendOut(address, 'mail', letter);
  if (addresses.length < portion) store.run('delete from mailing where item = ?', item);
  else store.run('update mailing set reached = ? where item = ?', addresses.at(-1)!.address, item);
}

function letterOf({ branch, text, files }: Mailing) {
  const links = readList(files).map(({ id, name }) => `${name}: ${appAddress()}/Upload/download/${id}`);
  return [
    instituteOf(branch),
    text.trim(),
    links.length && ['Files, for whoever is signed in there:', ...links].join('\n'),
    'To get no more of these mails, remove your email in the app: Erp, More, Profile.',
  ]
    .filter(Boolean)
    .join('\n\n');
}
