import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { orgTypes } from '../../contract/records.ts';
import { calendarService } from '../../contract/services/calendar.ts';
import { communityService } from '../../contract/services/community.ts';
import { noticeService } from '../../contract/services/notices.ts';
import { peopleService } from '../../contract/services/people.ts';
import { proveMail } from '../demo/people.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { actAs, addUpload, demoPhones, openDemo } from '../testing.ts';
import { hour, now, setClock, today } from './clock.ts';
import { addFeedItem } from './feed.ts';
import { mailFeed } from './mailings.ts';
import { readOutbox } from './outbox.ts';

before(openDemo);
/** The confirmed mail address of the number that Meera and Kiran share. */
const familyAddress = 'meera.das@example.org';
/** The id of the file that is attached to the first notice. */
const planId = 'f'.repeat(32);

test('a notice is mailed once to each confirmed address of its audience, and nobody gets too many mails', async () => {
  const asha = actAs(demoPhones.asha);
  const plan = addUpload(asha, { id: planId, module: 'NOTICE', name: 'plan.pdf', type: 'application/pdf' });
  const write = (text: string, audience = 'students', files = '') =>
    asha.service(noticeService).addNotice({ title: '', text, audience, ids: [], names: [], files, website: false });
  const mails = () => readOutbox().filter(({ channel, text }) => channel === 'mail' && text.includes('Sports day'));
  await write('Sports <b>day</b>', 'students', plan);
  await write('Sports day of the staff', 'staff');
  assert.deepEqual(mails(), []);
  await mailFeed();
  // The second call finds nothing more to send.
  await mailFeed();
  assert.deepEqual(
    mails().map(({ to }) => to),
    [familyAddress],
  );
  // The mail has no markup. It ends with the address of the file, and with the way to the profile, where people can
  // remove their mail address.
  assert.match(
    mails()[0]!.text,
    new RegExp(
      `^Greenfield School\\nNotice for Kiran Das, Meera Das\\n\\nSports day\\n.*/Upload/download/${planId}\\n.*Profile`,
      's',
    ),
  );

  // An address gets at most 20 mails of a branch in an hour.
  for (let change = 1; change <= 30; change++) await write(`Sports day, change ${change}`);
  await mailFeed();
  assert.equal(mails().length, 20);

  // A branch in which everybody can try the app sends nothing.
  settings.deployment.trial = { number: asha.account.phone, code: '1234' };
  await write('Nobody outside reads this');
  const waitingMailings = store.all('select * from mailing');
  assert.deepEqual(waitingMailings, []);
  settings.deployment.trial = null;
});

test('the mail address of a number is used for all its children, until one of them removes it', async () => {
  // An hour later the address can get mails again.
  setClock(now() + hour);
  const child = (name: string) => actAs(demoPhones.meera, ({ firstName }) => firstName === name);
  const { id, branch } = child('Kiran').account;
  /** Adds an item to Kiran's feed, and returns the addresses to which it was mailed. */
  const tell = async (text: string) => {
    addFeedItem({
      type: orgTypes.school,
      kind: 'Test',
      text,
      audience: [{ account: Number(id) }],
      mailedBy: Number(branch),
    });
    await mailFeed();
    return readOutbox()
      .filter(mail => mail.text.includes(text))
      .map(({ to }) => to);
  };
  assert.deepEqual(await tell('Concert'), [familyAddress]);
  // The server ignores `alternate` and `person`.
  const remove = (name: string) =>
    child(name).service(communityService).changeOwnMail({ email: '', alternate: '', person: '' });
  const setMail = (account: string) =>
    store.run('update details set mail = ? where account = ?', familyAddress, account);
  // Now the records of both children have the address. When Meera removes it, it is removed from both.
  setMail(id);
  await remove('Meera');
  assert.deepEqual(await tell('Rehearsal'), []);
  // Only Meera's record has it. Kiran's mails say that he finds it in his profile, and can remove it there.
  setMail(child('Meera').account.id);
  assert.equal((await child('Kiran').service(peopleService).profile()).people[0]!.mail, familyAddress);
  await remove('Kiran');
  assert.deepEqual(await tell('Encore'), []);
});

test('whoever works in several branches reads in a mail which of them it is from', async () => {
  const asha = actAs(demoPhones.asha);
  const leela = actAs(demoPhones.leela);
  const address = 'leela@example.org';
  store.upsert('details', { account: Number(leela.account.id) }, { mail: address });
  proveMail(Number(leela.account.id), demoPhones.leela, address);
  /** Writes an event for one branch or for all, and returns the first line of Leela's mail about it. */
  const announce = async (office: typeof asha, name: string, reach: string) => {
    const [starts, ends] = [today(), today()];
    const event = { name, type: 'event', starts, ends, reach, audience: 'everybody' };
    await office.service(calendarService).addEntry(event);
    await mailFeed();
    return readOutbox()
      .find(({ to, text }) => to === address && text.includes(name))
      ?.text.split('\n')[0];
  };
  assert.equal(await announce(leela, 'Picnic', 'branch'), 'Greenfield School');
  store.run(
    'insert into account(person, branch, role, since) select person, ?, role, 0 from account where id = ?',
    Number(asha.account.branch),
    Number(leela.account.id),
  );
  assert.equal(await announce(leela, 'Concert', 'branch'), 'Lakeside, Greenfield School');
  assert.equal(await announce(asha, 'Regatta', 'branch'), 'Main, Greenfield School');
  assert.equal(await announce(asha, 'Marathon', 'institute'), 'Greenfield School');
});
