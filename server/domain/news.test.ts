import assert from 'node:assert/strict';
import { afterEach, before, test } from 'node:test';
import { orgTypes } from '../../contract/records.ts';
import { accessText, tokenOf } from '../../contract/rights.ts';
import { feedService, newsKind } from '../../contract/services/feed.ts';
import { leaveService } from '../../contract/services/leave.ts';
import { appLoginService } from '../../contract/services/login.ts';
import { peopleService } from '../../contract/services/people.ts';
import { suggestionBox } from '../../contract/services/suggestions.ts';
import { store } from '../store/store.ts';
import { actAs, addUpload, demoPhones, openDemo, resetClock } from '../testing.ts';
import type { Caller } from './accounts.ts';
import { dayLength, setClock, today } from './clock.ts';
import { addDocument, removeDocument } from './documents.ts';
import { addEnquiry, remindOfEnquiries } from './enquiries.ts';
import { type Exam, publishResults } from './exams.ts';
import { addFeedItem } from './feed.ts';
import { charge, chargeForClass, openCharges, removeCharge } from './fees.ts';
import { applyInstitute } from './institutes.ts';
import { mailFeed } from './mailings.ts';
import { tellOfLockedPin } from './news.ts';
import { openPayment, takePayment } from './payments.ts';
import type { Member } from './people.ts';
import { signedKey } from './secrets.ts';
import { numberKeyOf } from './signin.ts';

before(openDemo);
afterEach(resetClock);
/** The administrator of Greenfield School. */
const asha = () => actAs(demoPhones.asha);
/** A teacher of the school, who also works at a coaching institute. */
const ravi = () => actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school);
/** Students of the school. Kiran is Meera's brother and uses the same number. */
const meera = () => actAs(demoPhones.meera);
const kiran = () => actAs(demoPhones.meera, ({ firstName }) => firstName === 'Kiran');
const nina = () => actAs(demoPhones.nina);
const idOf = (who: ReturnType<typeof actAs>) => Number(who.account.id);

/** Runs `happens` and returns each new item of the feed with its readers: "Leave: Asha Ravi". */
async function newsOf(happens: () => unknown) {
  const { last } = store.one<{ last: number }>('select coalesce(max(id), 0) "last" from feed_item')!;
  await happens();
  return store
    .all<{ id: number; title: string }>('select id, title from feed_item where id > ? order by id', last)
    .map(({ id, title }) => {
      // An account's own topic is "SD12" in a school and "CD12" in a coaching institute.
      const readers = store.all<{ name: string }>(
        `select p.first_name name from feed_audience f
           join account a on f.topic in ('SD' || a.id, 'CD' || a.id) join person p on p.id = a.person
         where f.item = ? order by p.first_name`,
        id,
      );
      return `${newsKind(title)}: ${readers.map(({ name }) => name).join(' ')}`;
    });
}

/** The students of class 7, for whom "Unit Test 1" is. */
const classSeven = 'Arjun Aryan Maya Meera Nina Zoya';
/** Asha as the caller of functions that need only these fields. */
const office = () => ({ branch: Number(asha().account.branch), account: idOf(asha()), name: 'Asha Rao' }) as Caller;
const classTen = () =>
  store.one<{ id: number }>(
    "select c.id from class c join running_session r on r.id = c.academic_session where r.branch = ? and c.name = '10'",
    office().branch,
  )!;

test('each event is told once, and only to the people whom it concerns', async () => {
  const member = { id: idOf(meera()) } as Member;
  addUpload(asha(), { id: 'f1', module: 'DOC', name: 'Marks.pdf', type: 'application/pdf' });
  const exam = () => store.one<Exam>("select * from exam where title = 'Unit Test 1'")!;
  const readsSuggestions = accessText([tokenOf('suggestions'), tokenOf('chat')]);
  /** `before` would be the rights that the office saw on its page. */
  const changeRights = (access: string) =>
    asha()
      .service(peopleService)
      .changeRights({ member: signedKey('member', idOf(ravi())), access, before: '' });
  const suggest = () =>
    nina().service(suggestionBox).addSuggestion({ title: 'Chess club', text: 'On Fridays', sender: '' });
  /** Meera tries to guess the PIN with which Nina signs in. */
  const enterPinOfNina = (pin: string) =>
    meera()
      .service(appLoginService)
      .checkPin({ numberKey: numberKeyOf(demoPhones.nina), pin });
  const newestCharge = () => openCharges(member.id).at(-1)!;

  const cases: [string, () => unknown, ...string[]][] = [
    ['results are withdrawn', () => publishResults(exam(), false), `Examination: ${classSeven}`],
    ['results are published', () => publishResults(exam(), true), `Examination: ${classSeven}`],
    ['results are published a second time', () => publishResults(exam(), true)],
    [
      'a document is added',
      () => addDocument(office(), member, { id: 'f1', size: 10 } as never, 'Marks.pdf', 'marksheet'),
      'Document: Meera',
    ],
    [
      'a document is removed',
      () => removeDocument(office(), { file: 'f1', account: member.id, name: 'Marks.pdf' }),
      'Document: Meera',
    ],
    ['a student is charged', () => charge(member.id, { name: 'Books', amount: 100 }), 'Unbilled Transaction: Meera'],
    ['the charge is taken back', () => removeCharge(newestCharge()), 'Unbilled Transaction: Meera'],
    [
      'students are charged the prices of class 10',
      () => chargeForClass([member.id, idOf(kiran())], classTen().id, 'new year'),
      'Unbilled Transaction: Kiran Meera',
    ],
    [
      'they are charged the same prices again',
      () => chargeForClass([member.id, idOf(kiran())], classTen().id, 'new year'),
    ],
    [
      'a student applies for leave',
      () => nina().service(leaveService).addLeave({ from: today(), to: today(), reason: 'Fever' }),
      'Leave: Asha Ravi',
    ],
    ['a student makes a suggestion', suggest, 'Suggestion Box: Asha'],
    ['a colleague gets other rights', () => changeRights(readsSuggestions), 'Access: Ravi'],
    ['the colleague gets the same rights again', () => changeRights(readsSuggestions)],
    ['a suggestion comes after the colleague got the right to read them', suggest, 'Suggestion Box: Asha Ravi'],
    [
      'a wrong PIN is entered four times',
      async () => {
        for (const pin of ['1', '2', '3', '4']) await enterPinOfNina(pin);
      },
    ],
    ['a fifth wrong PIN locks the account', () => enterPinOfNina('5'), 'Failed Login Attempt: Nina'],
    ['a sixth wrong PIN is entered', () => enterPinOfNina('6')],
  ];
  for (const [what, happens, ...expected] of cases) assert.deepEqual(await newsOf(happens), expected, what);
});

test('an institute file that withdraws results and publishes them again tells the students of each exam once', async () => {
  const { text: instituteFile } = store.one<{ text: string }>(
    "select text from institute_file where text like '%Greenfield%'",
  )!;
  const withoutResults = instituteFile.replaceAll('students see results: yes', 'students see results: no');
  // The file has six exams, each for another class.
  const withdrawn = await newsOf(() => applyInstitute(withoutResults));
  assert.ok(withdrawn.includes(`Examination: ${classSeven}`));
  assert.equal(new Set(withdrawn).size, withdrawn.length);
  assert.deepEqual(await newsOf(() => applyInstitute(instituteFile)), withdrawn);
});

test('the office is reminded of an enquiry at 8 in the morning, and only once', async () => {
  // Tests begin at noon, so this is tomorrow.
  setClock(Date.parse(`${today()}T07:00+05:30`) + dayLength);
  const enquiry = { name: 'Gita', phone: '5550100100', alternate: '', address: '', note: '', reminder: today() };
  addEnquiry(office(), classTen() as never, { ...enquiry, level: 'medium', source: 'reference' });
  assert.deepEqual(await newsOf(remindOfEnquiries), []);
  setClock(Date.parse(`${today()}T08:00+05:30`));
  const reminders = await newsOf(remindOfEnquiries);
  assert.ok(reminders.includes('Enquiry: Asha'));
  assert.deepEqual(await newsOf(remindOfEnquiries), []);
});

test('a charge that is taken back is also corrected in the feed', async () => {
  const feedTexts = async () =>
    (await meera().service(feedService).studentFeed({ after: 0 })).items.map(({ text }) => text);
  const before = await feedTexts();
  charge(idOf(meera()), { name: 'Uniform', amount: 250_000 });
  assert.equal((await feedTexts())[0], 'Uniform: Rs. 2500');
  removeCharge(openCharges(idOf(meera())).at(-1)!);
  assert.deepEqual(await feedTexts(), ['Uniform was taken back.', ...before]);
});

test('what the server saves without a call also waits for its turn among the saves of the institute', async t => {
  const save = store.transaction.bind(store);
  /** The locks of the outermost transactions. The lock of an institute is its id. */
  let locks: (number | undefined)[] = [];
  let depth = 0;
  t.mock.method(store, 'transaction', (work: () => unknown, lock?: number) => {
    if (depth === 0) locks.push(lock);
    depth++;
    try {
      return save(work, lock);
    } finally {
      depth--;
    }
  });
  const { branch, organisation, phone } = asha().account;
  // Each of the functions below needs something to save: enquiries that are due, an open payment, an item to be mailed.
  store.run("update enquiry set reminder = '2027-03-01' where branch = ? and open = 1", branch);
  charge(idOf(nina()), { name: 'Fee', amount: 100 });
  const noSingleCharge = null;
  const feePayment = openPayment(idOf(nina()), noSingleCharge)!;
  setClock(Date.parse('2027-03-01T09:00+05:30'));
  addFeedItem({ type: orgTypes.school, kind: 'Test', text: '', audience: [], mailedBy: Number(branch) });
  for (const happens of [remindOfEnquiries, () => tellOfLockedPin(phone), () => takePayment(feePayment), mailFeed]) {
    locks = [];
    await happens();
    assert.deepEqual([...new Set(locks)], [Number(organisation)]);
  }
});
