import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { noticeService } from '../../contract/services/notices.ts';
import { timelineService } from '../../contract/services/timelines.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { actAs, openDemo } from '../testing.ts';
import { now, setClock } from './clock.ts';
import { addFeedItem } from './feed.ts';
import { mailFeed } from './mailings.ts';
import { readOutbox } from './outbox.ts';

before(openDemo);
const meera = 'meera.das@example.org';
const file = 'f'.repeat(32);

test('a notice is mailed once to each confirmed address of its audience, and nobody gets too many mails', async () => {
  const asha = actAs('9000000001');
  store.run(
    `insert into file(id, account, organisation, module, name, type, size, preview, time)
     values (?, ?, ?, 'NOTICE', 'plan.pdf', 'application/pdf', 5, 0, 0)`,
    file,
    asha.account.member,
    asha.account.organisation,
  );
  const write = (text: string, audience = 'students', files = '') =>
    asha.service(noticeService).addNotice({ title: '', text, audience, ids: [], names: [], files, website: false });
  const letters = () => readOutbox().filter(({ channel, text }) => channel === 'mail' && text.includes('Sports day'));
  await write('Sports <b>day</b>', 'students', `${file}@plan.pdf@5@,`);
  await write('Sports day of the staff', 'staff');
  assert.deepEqual(letters(), []);
  for (let n = 0; n < 2; n++) await mailFeed();
  assert.deepEqual(
    letters().map(({ to }) => to),
    [meera],
  );
  assert.match(
    letters()[0]!.text,
    new RegExp(
      `^Greenfield School\\nNotice for Kiran Das, Meera Das\\n\\nSports day\\n.*/Upload/download/${file}\\n.*Profile`,
      's',
    ),
  );

  for (let n = 0; n < 30; n++) await write(`Sports day, change ${n}`);
  await mailFeed();
  assert.equal(letters().length, 20);

  settings.deployment.trial = { number: asha.account.phone, code: '1234' };
  await write('Nobody outside reads this');
  assert.deepEqual(store.all('select * from mailing'), []);
  settings.deployment.trial = null;
});

test('the mail address of a number is used for all its children, until one of them removes it', async () => {
  setClock(now() + 3_600_000);
  const child = (name: string) => actAs('9000000003', ({ firstName }) => firstName === name);
  const { id, branch } = child('Kiran').account;
  const tell = async (text: string) => {
    addFeedItem({ type: 'S', kind: 'Test', text, audience: [{ account: Number(id) }], mailedFrom: Number(branch) });
    await mailFeed();
    return readOutbox().flatMap(letter => (letter.text.includes(text) ? letter.to : []));
  };
  assert.deepEqual(await tell('Concert'), [meera]);
  store.run('update details set mail = ? where account = ?', meera, id);
  await child('Meera').service(timelineService).changeOwnMail({ email: '', alternate: '', person: '' });
  assert.deepEqual(await tell('Rehearsal'), []);
});
