import assert from 'node:assert/strict';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { after, afterEach, before, test } from 'node:test';
import { faultsOf, settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { demoPhones, openDemo, resetClock } from '../testing.ts';
import { hour, minute, now, setClock } from './clock.ts';
import { otpTargets, sendOtp } from './codes.ts';
import { sendSms } from './messages.ts';
import { deliver, outboxState, sendOut } from './outbox.ts';

const mainBranch = 1;
/** The header "Key", the address and the body of each request to which the gateway has replied with status 200. */
const accepted: string[] = [];
/** The status and the text with which the gateway replies. The tests change them. */
let status = 200;
let answer = 'ok';
const gateway = createServer((request, response) => {
  let body = '';
  request.on('data', chunk => {
    body += chunk;
  });
  request.on('end', () => {
    if (status === 200) accepted.push(`${request.headers.key} ${request.url} ${body}`);
    response.writeHead(status).end(answer);
  });
});
const logged: string[] = [];
before(async () => {
  await openDemo();
  console.log = line => logged.push(line);
  // This SMS is never sent, because it was written while the server was a demo.
  sendSms(mainBranch, [demoPhones.ravi], 'Of the demo');
  await new Promise<void>(done => gateway.listen(0, '127.0.0.1', done));
  settings.demo = false;
  settings.sms = {
    url: `http://127.0.0.1:${(gateway.address() as AddressInfo).port}/send?to=91{to}`,
    body: '{"text": "{text}"}',
    headers: ['Key: user:secret'],
    answer: 'ok',
  };
});
after(() => gateway.close());
afterEach(resetClock);

test('an SMS waits until the gateway accepts it, and is deleted then', async () => {
  status = 500;
  assert.equal(outboxState('sms').waiting, 0);
  const start = now();
  const refusal = sendSms(mainBranch, [demoPhones.ravi, demoPhones.meera], 'School "reopens"\non Monday & more');
  assert.equal(refusal, undefined);
  await deliver();
  assert.equal(outboxState('sms').waiting, 2);
  status = 200;
  answer = 'no credit';
  // After a minute comes the second try. The gateway replies, but not with the text that means success.
  setClock(start + 2 * minute);
  await deliver();
  assert.equal(outboxState('sms').waiting, 2);
  assert.match(outboxState('sms').lastError, /ORVELLIUM_SMS_ANSWER/);
  accepted.length = 0;
  answer = 'ok';
  // The third try comes five minutes after the second one, so nothing is sent yet.
  await deliver();
  assert.equal(accepted.length, 0);
  setClock(start + 10 * minute);
  await deliver();
  assert.deepEqual(accepted.sort(), [
    'user:secret /send?to=919000000002 {"text": "School \\"reopens\\"\\non Monday & more"}',
    'user:secret /send?to=919000000003 {"text": "School \\"reopens\\"\\non Monday & more"}',
  ]);
  assert.deepEqual(outboxState('sms'), { waiting: 0, lastError: '' });
});

test('an SMS that can not be sent for a day is given back to the branch once', async () => {
  const smsLeft = () =>
    store.one<{ left: number }>('select sms_left "left" from branch where id = ?', mainBranch)!.left;
  const before = smsLeft();
  status = 500;
  sendSms(mainBranch, [demoPhones.ravi, demoPhones.meera, demoPhones.nina], 'Sports day');
  const start = now();
  // The pauses between the tries grow, from a minute to half a day.
  for (const hours of [0, 1, 2, 5, 9, 16, 30, 50]) {
    setClock(start + hours * hour);
    // Two deliveries at the same time must not give the same SMS back twice.
    await Promise.all([deliver(), deliver()]);
  }
  status = 200;
  assert.equal(outboxState('sms').waiting, 0);
  assert.equal(smsLeft(), before);
  // The branch's list of SMS says that these three were given back.
  assert.deepEqual(store.one('select text, used, balance from sms order by id desc limit 1'), {
    text: 'Could not be delivered: Sports day',
    used: -3,
    balance: before,
  });
});

test('the reason of a failed message has nothing of the message, and stays until one of its kind is sent', async () => {
  const { sms, mail } = settings;
  // Nothing listens on this port.
  settings.mail = { server: 'smtp://127.0.0.1:1', from: 'school@example.org' };
  // With a password in the address the request is never made, and the error's message quotes the whole address.
  settings.sms = { ...sms, url: sms.url.replace('//', '//user:secret@') };
  sendOut('meera@example.org', 'mail', 'Your fees');
  sendSms(mainBranch, [demoPhones.ravi], 'No school today');
  await deliver();
  assert.equal(outboxState('sms').lastError, 'The request could not be made.');
  settings.sms = sms;
  sendSms(mainBranch, [demoPhones.meera], 'No school today');
  await deliver();
  assert.equal(outboxState('sms').lastError, '');
  assert.deepEqual(outboxState('mail'), { waiting: 1, lastError: 'ESOCKET' });
  settings.mail = mail;
  store.run('delete from outbox');
});

test('people are told when a one-time password could not be sent, and it is neither stored nor logged', async () => {
  const phone = demoPhones.asha;
  const askForCode = async () =>
    (await sendOtp(phone, otpTargets(phone).ownId, { device: 'new phone', address: '192.0.2.1' })).outcome;
  const countStored = () => store.all('select 1 from outbox').length;
  const storedBefore = countStored();
  accepted.length = 0;
  assert.equal(await askForCode(), 'sent');
  const [, code] = /"text": "(\d{4}) is/.exec(accepted[0]!)!;
  status = 503;
  // A code that could not be sent doesn't count towards the number of codes that a person can ask for.
  for (let request = 0; request < 20; request++) assert.equal(await askForCode(), 'unsent');
  status = 200;
  assert.equal(await askForCode(), 'sent');
  assert.match(accepted.at(-1)!, /"\d{4} is/);
  assert.equal(countStored(), storedBefore);
  assert.ok(logged.length && !logged.some(line => line.includes(code!) || line.includes(phone)));
  // Without a mail server the code can't be sent by mail.
  assert.equal(otpTargets(demoPhones.meera).mail, null);
});

test('a server with missing or wrong settings names them', () => {
  const faults = (change: Partial<typeof settings>) => faultsOf({ ...settings, ...change }).join(' ');
  assert.equal(faults({ origins: ['https://app.example.org'] }), '');
  assert.match(faults({ origins: [] }), /^ORVELLIUM_ORIGINS is missing/);
  const origins = ['https://app.example.org'];
  assert.match(faults({ origins, sms: { ...settings.sms, url: '' } }), /^ORVELLIUM_SMS_URL is missing/);
  assert.match(faults({ origins, mail: { server: 'smtps://mail', from: '' } }), /ORVELLIUM_MAIL_FROM/);
  // Without a body, nothing says where the text of an SMS goes, for the URL has no "{text}".
  assert.match(faults({ origins, sms: { ...settings.sms, body: '' } }), /\{text\}/);
  const wrongSettings: Record<string, Partial<typeof settings>> = {
    // Ports end at 65535.
    PORT: { port: 70_000 },
    ORVELLIUM_EXAM_OPENINGS: { examOpenings: Number.NaN },
    // "proxy.local" is a name, not an address.
    ORVELLIUM_PROXIES: { proxies: ['loopback', '10.0.0.0/8', 'proxy.local'] },
    // PostgreSQL would take this, but backups need an address.
    ORVELLIUM_DATABASE: { database: 'host=db dbname=orvellium' },
    ORVELLIUM_ARCHIVES: { archives: '/no/such/folder' },
    // A folder is no module.
    ORVELLIUM_BANK: { bank: '/' },
    // These two are hosts and no addresses.
    ORVELLIUM_PUSH_SERVICES: { pushServices: ['https://push.example.org'] },
    ORVELLIUM_FILE_SERVER: { fileServer: 'https://files.example.org' },
    ORVELLIUM_VIDEO_SITE: { videoSite: 'videos.example.org' },
    // "https://" is missing.
    ORVELLIUM_PORTAL_SITES: { portalSites: ['school.example.org'] },
    ORVELLIUM_SMS_URL: { sms: { ...settings.sms, url: 'ftp://gateway/{to}' } },
    // The header has no name.
    ORVELLIUM_SMS_HEADERS: { sms: { ...settings.sms, headers: ['Bearer secret'] } },
    // "smtps://" is missing.
    ORVELLIUM_MAIL_SERVER: { mail: { server: 'mail.example.org', from: 'school@example.org' } },
  };
  for (const [name, wrong] of Object.entries(wrongSettings)) {
    assert.match(faults({ origins, ...wrong }), new RegExp(`^${name} `));
  }
  const urlWithPassword = settings.sms.url.replace('//', '//user:secret@');
  assert.match(faults({ origins, sms: { ...settings.sms, url: urlWithPassword } }), /Authorization: Basic/);
  assert.match(faults({ origins, sms: { ...settings.sms, headers: ['Key: “secret”'] } }), /no header can have/);
  assert.equal(faults({ demo: true, origins: [] }), '', 'a demo needs no settings');
});
