import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { connect, unwritten } from '../../client/remote/client.ts';
import type { Remote } from '../../client/remote/remote.ts';
import { activityCodes, commonCodes } from '../../contract/codes.ts';
import { type Account, roles } from '../../contract/records.ts';
import { addressService, branchService, postcodeService } from '../../contract/services/branches.ts';
import { appLoginService, loginCode } from '../../contract/services/login.ts';
import { peopleService } from '../../contract/services/people.ts';
import {
  fellowSms,
  portalCode,
  portalPeopleService,
  portalService,
  portalSignIn,
} from '../../contract/services/portal.ts';
import { decodeReply, encodeRequest } from '../../contract/wire.ts';
import { accountsOf } from '../domain/accounts.ts';
import { openAccount } from '../domain/callers.ts';
import { readOutbox } from '../domain/outbox.ts';
import { sessionByKey, startSession } from '../domain/signin.ts';
import { answerRequest, type Sender, type Visitor } from '../remoting.ts';
import { store } from '../store/store.ts';
import { actAs, demoPhones, openDemo, refused } from '../testing.ts';

before(openDemo);

/** A browser that calls the portal's methods. Each has a device and an IP address of its own. */
function browser(device: string) {
  const sender: Sender = { device, address: device };
  /** The address of the page that calls. Tests can change it. */
  const from = { page: '/portal/' };
  const call = async (path: string, service: string, method: string, args: unknown[]) => {
    const body = encodeRequest([{ service, method, args }], { batchId: 0, ...from });
    // The path is "/School/dwr", for example.
    const [, context = ''] = path.split('/');
    const startSenderSession: Visitor['signIn'] = (phone, { byOtp }) => {
      sender.session = startSession(phone, { byOtp });
      return sender.session;
    };
    const text = await answerRequest(body, context, sender, startSenderSession);
    const [answer] = decodeReply(text, 0).answers;
    if (answer && 'result' in answer) return answer.result;
    throw new Error(answer?.error.message);
  };
  const remote = { call } as unknown as Remote;
  const signIn = connect(portalSignIn, remote);
  /** Takes the key from the reply of a call that opens an account. All later calls send this key. */
  const enter = async (opened: Promise<{ key: string }>) => {
    sender.login = (await opened).key;
  };
  return {
    sender,
    from,
    app: connect(appLoginService, remote),
    signIn,
    enter,
    portal: connect(portalService, remote),
    fellows: connect(portalPeopleService, remote),
    sms: connect(fellowSms, remote),
    /** Gets a one-time password by SMS, chooses a password with it, and returns the user id: the account's id. */
    async choosePassword(contact: string, name: string, password: string) {
      await signIn.sendPassword({ contact, name });
      const [newestMessage] = readOutbox();
      const [, code, user] = /(\d{4}).*id: (\d+)/.exec(newestMessage!.text)!;
      // The one-time password opens no account. It only allows the browser to choose a password.
      await assert.rejects(signIn.signIn({ user, password: `${code} ` }), refused(portalCode.choosePassword));
      await signIn.choosePassword({ user, password });
      return user!;
    },
  };
}

test('only the person who gets the one-time password can choose a password, and wrong tries block only their sender', async () => {
  const ravi = browser('desk');
  const stranger = browser('elsewhere');
  const user = await ravi.choosePassword(demoPhones.ravi, 'ravi sen', 'Summer2026');
  const choice = { user, password: 'Mine12345' };
  await assert.rejects(stranger.signIn.choosePassword(choice), refused(portalCode.signInAnew));

  // Nothing is sent to a number whose owner has another name.
  const messagesBefore = readOutbox().length;
  await stranger.signIn.sendPassword({ contact: demoPhones.ravi, name: 'Somebody Else' });
  assert.equal(readOutbox().length, messagesBefore);
  // The office has written the name on another keyboard than its owner, with other signs for "ड़" and the apostrophe.
  store.run('update person set last_name = ? where phone = ?', "चोप\u0921\u093cा D'Souza", demoPhones.dev);
  await stranger.signIn.sendPassword({ contact: demoPhones.dev, name: 'Dev चोप\u095cा D’Souza' });
  assert.equal(readOutbox().length, messagesBefore + 1);

  // After 15 wrong passwords the stranger's device can try no more, not even the right one.
  for (let n = 0; n < 15; n++) await assert.rejects(stranger.signIn.signIn(choice), refused(portalCode.wrongPassword));
  const right = { user, password: 'Summer2026' };
  await assert.rejects(stranger.signIn.signIn(right), refused(portalCode.tooManyTries));
  await assert.rejects(
    ravi.signIn.signIn({ ...right, site: '9999' }),
    refused(portalCode.otherInstitute),
    'no such institute',
  );
  // The site "-1" is for all institutes.
  await ravi.enter(ravi.signIn.signIn({ ...right, site: '-1' }));
  const { account } = await ravi.portal.accounts();
  assert.deepEqual([account.firstName, account.loginKey], ['Ravi', ''], 'without the key that opens it in the app');
});

test('a password stops working when the office gives the account another mobile number', async () => {
  // The office had mistyped Maya's number, so a stranger got her one-time password.
  const stranger = browser('wrong number');
  const user = await stranger.choosePassword(demoPhones.maya, 'Maya Joshi', 'NotMyChild1');
  const right = { user, password: 'NotMyChild1' };
  await stranger.enter(stranger.signIn.signIn(right));
  const office = actAs(demoPhones.asha).service(peopleService);
  const details = {
    first: 'Maya',
    last: 'Joshi',
    mail: '',
    mother: '',
    father: '',
    address: '',
    role: roles.student,
    member: user,
  };
  // `changed` names the field of the office's form, which is called "phone".
  await office.changeDetails({ ...details, phones: '9111100061', changed: 'phone' });
  await assert.rejects(stranger.portal.accounts());
  await assert.rejects(stranger.signIn.signIn(right), refused(portalCode.wrongPassword));
});

test('a locked account opens only with its password', async () => {
  const asha = browser('office');
  const user = await asha.choosePassword(demoPhones.asha, 'Asha Rao', 'Summer2026');
  await asha.enter(asha.signIn.signIn({ user, password: 'Summer2026' }));
  assert.equal(await asha.signIn.lock(), 'Asha Rao');
  await assert.rejects(asha.portal.accounts(), /open your account again/);
  // Locking it a second time changes nothing.
  assert.equal(await asha.signIn.lock(), 'Asha Rao');
  // The login key, which phones of the same number have, doesn't open the locked account either.
  const [account] = accountsOf(demoPhones.asha) as [Account];
  assert.equal(openAccount(sessionByKey(asha.sender.session)!, account), undefined);
  await assert.rejects(asha.signIn.unlock({ password: 'Winter2026' }), refused(portalCode.notUnlocked));
  await asha.enter(asha.signIn.unlock({ password: 'Summer2026' }));

  await assert.rejects(
    asha.fellows.changePassword({ old: 'Winter2026', password: 'Autumn2026' }),
    refused(portalCode.wrongOldPassword),
  );
  // A new password signs out everybody who has used the old one.
  const thief = browser('kiosk');
  await thief.enter(thief.signIn.signIn({ user, password: 'Summer2026' }));
  await thief.portal.accounts();
  await asha.fellows.changePassword({ old: 'Summer2026', password: 'Autumn2026' });
  await assert.rejects(thief.portal.accounts(), /open your account again/);
  await asha.portal.accounts();
  await asha.signIn.signOut();
  await assert.rejects(asha.signIn.unlock({ password: 'Autumn2026' }), refused(portalCode.signInAnew));
});

test('an account that was opened while the disk was full can be locked', async ({ mock }) => {
  const asha = browser('full disk');
  const [account] = accountsOf(demoPhones.asha) as [Account];
  asha.sender.session = startSession(demoPhones.asha, { byOtp: true });
  const fullDisk = mock.method(store, 'transaction', () => {
    throw Object.assign(new Error(), { code: 'SQLITE_FULL' });
  });
  asha.sender.login = openAccount(sessionByKey(asha.sender.session)!, account)!;
  fullDisk.mock.restore();
  assert.equal((await asha.portal.accounts()).account.firstName, 'Asha');
  assert.equal(await asha.signIn.lock(), 'Asha Rao');
  await assert.rejects(asha.portal.accounts(), /open your account again/);
});

test('a password opens the accounts of one person, also where a family shares the number', async () => {
  const meera = browser('kitchen');
  const user = await meera.choosePassword(demoPhones.meera, 'Meera Das', 'Summer2026');
  await meera.enter(meera.signIn.signIn({ user, password: 'Summer2026' }));
  const brother = accountsOf(demoPhones.meera).find(({ firstName }) => firstName === 'Kiran')!;
  assert.equal(openAccount(sessionByKey(meera.sender.session)!, brother), undefined);
  // This call asks who is signed in. A portal password doesn't sign the person in to the app.
  const withoutNumber = { numberKey: '', pin: '', uuid: '', model: '', token: '' };
  assert.equal((await meera.app.signIn(withoutNumber)).code, loginCode.notSignedIn);
  // A page that was opened for the brother's account is refused too.
  meera.from.page = `/web/chat?account=${brother.id}`;
  await assert.rejects(meera.portal.accounts(), /open your account again/);

  // Mira gets the name of somebody else with her number, and so has that person's accounts too. Her session ends, as it
  // would open them, and those of the whole family, with her password.
  const office = actAs(demoPhones.asha).service(peopleService);
  const mira = { first: 'Mira', last: 'Das', phones: demoPhones.meera, mail: '' };
  const { id: member } = await office.addColleague({ ...mira, birth: '1990-01-02', gender: 'F' });
  const desk = browser('desk of Mira');
  const userOfMira = await desk.choosePassword(demoPhones.meera, 'Mira Das', 'Winter2026');
  await desk.enter(desk.signIn.signIn({ user: userOfMira, password: 'Winter2026' }));
  const details = { ...mira, mother: '', father: '', address: '', changed: 'name', role: roles.staff };
  await office.changeDetails({ ...details, first: 'Meera', member });
  assert.equal(sessionByKey(desk.sender.session), undefined);
});

test('students see names of their class and teachers, staff the cards of colleagues', async () => {
  const nina = browser('home');
  const ravi = browser('desk');
  const userOfNina = await nina.choosePassword(demoPhones.nina, 'Nina Paul', 'Summer2026');
  await nina.enter(nina.signIn.signIn({ user: userOfNina, password: 'Summer2026' }));
  const names = async (list: ReturnType<typeof nina.fellows.staff>) => (await list).people.map(({ name }) => name);
  assert.deepEqual(await names(nina.fellows.classmates()), ['Meera Das']);
  assert.ok((await names(nina.fellows.teachers())).includes('Ravi Sen'));
  await assert.rejects(nina.fellows.staff(), refused(commonCodes.notAllowed));
  const meera = (await nina.fellows.classmates()).people[0]!;
  const { place, cards } = await nina.fellows.card({ fellow: meera.key });
  // The card of a classmate says only the class and section, as "7 - B".
  assert.match(place!, /^\d+ - /);
  assert.deepEqual(cards, []);
  // While nobody has entered her name, staff read her phone number in its place. Classmates must not.
  const { person } = store.one<{ person: number }>('select person from account where id = ?', meera.id)!;
  store.change('person', person, { first_name: null, last_name: null });
  assert.deepEqual(await names(nina.fellows.classmates()), []);
  store.change('person', person, { first_name: 'Meera', last_name: 'Das' });

  const userOfRavi = await ravi.choosePassword(demoPhones.ravi, 'Ravi Sen', 'Summer2026');
  await ravi.enter(ravi.signIn.signIn({ user: userOfRavi, password: 'Summer2026' }));
  const { key } = (await ravi.fellows.staff()).people.find(({ name }) => name === 'Asha Rao')!;
  assert.equal((await ravi.fellows.card({ fellow: key })).cards.length, 1);
  // Ravi has no right to send SMS.
  await assert.rejects(ravi.sms.send({ colleague: key, text: 'Hello' }, unwritten), refused(commonCodes.notAllowed));
});

test('people who look after the branches edit all addresses, and other staff read that of their own branch', async () => {
  const addressesFor = (phone: string) => actAs(phone).service(addressService);
  const asha = addressesFor(demoPhones.asha);
  const ravi = addressesFor(demoPhones.ravi);
  const leela = addressesFor(demoPhones.leela);
  const address = {
    name: 'Lakeside',
    code: 'GL',
    mail: '',
    phone: '08012345678',
    address: '4 Lake Road',
    postcode: '560001',
    city: 'Bengaluru',
    state: 'Karnataka',
    country: 'India',
  };
  /** The id of Lakeside, the second branch of Greenfield School. */
  const branch = '2';
  // A branch that has no address yet can start with a single field.
  await asha.changeAddress({ ...address, branch, code: '', changed: 'phone' });
  const [, lakesideWithPhone] = (await asha.addresses()).branches;
  assert.deepEqual([lakesideWithPhone?.phone, lakesideWithPhone?.city], [address.phone, '']);
  await asha.changeAddress({ ...address, branch });
  // Somebody who still has the old address on the screen changes only its code: the other fields stay.
  await asha.changeAddress({ ...address, branch, code: 'LS', phone: '', changed: 'code' });
  const [, lakeside] = (await asha.addresses()).branches;
  assert.deepEqual(lakeside, { ...address, id: branch, code: 'LS' });
  assert.deepEqual(
    (await ravi.ownAddress()).branches.map(({ name }) => name),
    ['Main'],
  );
  // Staff of a branch that is switched off still read its address. The list of all branches no longer has it.
  await actAs(demoPhones.asha).service(branchService).switchBranch({ branch, active: false });
  assert.equal((await leela.ownAddress()).branches[0]?.name, 'Lakeside');
  assert.equal((await asha.addresses()).branches.length, 1);
  await actAs(demoPhones.asha).service(branchService).switchBranch({ branch, active: true });
  await assert.rejects(ravi.changeAddress({ ...address, branch }), refused(commonCodes.notAllowed));
  await assert.rejects(ravi.addresses(), refused(commonCodes.notAllowed));
  // A branch can be added with its address.
  const { id } = await asha.addBranchWithAddress({ ...address, name: 'Hillside' }, unwritten);
  // The administrator of the branch in which it was added gets an account in the new branch, and nobody else does.
  assert.equal(actAs(demoPhones.asha, ({ branchName }) => branchName === 'Hillside').account.role, roles.administrator);
  assert.equal(accountsOf(demoPhones.leela).length, 1);
  // Two branches can't have the same name.
  await assert.rejects(
    asha.changeAddress({ ...address, branch: String(id), changed: 'name' }),
    refused(activityCodes.duplicate),
  );
  assert.equal((await asha.address({ branch: String(id) })).branches[0]!.city, 'Bengaluru');
});

test('the city of a postcode is looked up, and is empty for an unknown postcode', async () => {
  const postcodes = actAs(demoPhones.asha).service(postcodeService);
  assert.equal((await postcodes.lookUp({ postcode: '560001' })).city, 'Bangalore');
  assert.equal((await postcodes.lookUp({ postcode: '999999' })).city, '');
});

test('neither the reply to a wrong password nor its duration tells whether the user id exists', async () => {
  const guesser = browser('cellar');
  // Measures processor time, because the passed time depends on how busy the machine is.
  const processorMs = () => process.cpuUsage().user / 1000;
  /** The shortest of 15 tries with a wrong password, in milliseconds. */
  const shortestTry = async (user: string) => {
    const times: number[] = [];
    for (let n = 0; n < 15; n++) {
      const start = processorMs();
      await assert.rejects(guesser.signIn.signIn({ user, password: 'Winter2026' }), refused(portalCode.wrongPassword));
      times.push(processorMs() - start);
    }
    await assert.rejects(guesser.signIn.signIn({ user, password: 'Winter2026' }), refused(portalCode.tooManyTries));
    return Math.min(...times);
  };
  const userWithPassword = accountsOf(demoPhones.asha)[0]!.member;
  const userWithoutPassword = accountsOf(demoPhones.tara)[0]!.member;
  const unknownUser = '999999';
  const usualTime = await shortestTry(userWithPassword);
  for (const user of [userWithoutPassword, unknownUser]) {
    const time = await shortestTry(user);
    // Without the slow comparison of a password, a reply takes far less than a quarter of the usual time.
    assert.ok(time > usualTime / 4, `${user}: ${time} of ${usualTime} ms`);
  }
});

test('somebody who tries many user ids at once delays nobody else', async () => {
  const asha = browser('her phone');
  const guesser = browser('attic');
  const user = await asha.choosePassword(demoPhones.asha, 'asha rao', 'Summer2027');
  let tried = 0;
  const guesses = Array.from({ length: 40 }, (_, n) =>
    assert
      .rejects(guesser.signIn.signIn({ user: `88${n}`, password: 'Winter2026' }), refused(portalCode.wrongPassword))
      .finally(() => tried++),
  );
  await asha.signIn.signIn({ user, password: 'Summer2027' });
  // The guesses wait for each other, and Asha doesn't wait for them.
  assert.ok(tried < 20, `${tried} guesses came first`);
  await Promise.all(guesses);
});

test('an SMS from a card goes to all numbers of a colleague, and is refused when the branch has no SMS left', async () => {
  const asha = actAs(demoPhones.asha);
  const { key, id } = (await asha.service(portalPeopleService).staff()).people.find(({ name }) => name === 'Ravi Sen')!;
  // Staff have no registration number, so their cards show the user id.
  assert.equal((await asha.service(portalPeopleService).card({ fellow: key })).cards[0]!.registration, id);
  const send = () => asha.service(fellowSms).send({ colleague: key, text: 'The hall is free' }, unwritten);
  // Ravi gets a second number.
  store.run(
    `insert into details(account, other) select id, '9111122222' from account where id = ?
     on conflict(account) do update set other = excluded.other`,
    actAs(demoPhones.ravi).account.member,
  );
  await send();
  assert.deepEqual(
    new Set(
      readOutbox()
        .slice(0, 2)
        .map(({ to }) => to),
    ),
    new Set([demoPhones.ravi, '9111122222']),
  );
  store.run('update branch set sms_left = 0 where id = ?', asha.account.branch);
  await assert.rejects(send(), refused(activityCodes.noSmsLeft));
});
