import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { activityCodes, commonCodes } from '../../contract/codes.ts';
import { uploadModules } from '../../contract/files.ts';
import { payMode } from '../../contract/payment-modes.ts';
import { orgTypes, roles } from '../../contract/records.ts';
import { accessText, type OfficeRight, tokenOf } from '../../contract/rights.ts';
import { attendanceService } from '../../contract/services/attendance.ts';
import { chatService } from '../../contract/services/chat.ts';
import { courseService } from '../../contract/services/courses.ts';
import { duesService } from '../../contract/services/fees.ts';
import {
  peopleService,
  placeService,
  profileService,
  sessionText,
  unprovedNumber,
} from '../../contract/services/people.ts';
import { store } from '../store/store.ts';
import { type ActingPerson, actAs, addUpload, demoPhones, openDemo, refused } from '../testing.ts';
import { accountsOf } from './accounts.ts';
import { daysAgo } from './clock.ts';
import { readOutbox } from './outbox.ts';
import { receiveMoney } from './receipts.ts';
import { phoneOf, sessionByKey } from './signin.ts';

before(openDemo);
const asha = () => actAs(demoPhones.asha);
const people = (acting: ActingPerson) => acting.service(peopleService);
/** Finds a section by its title, such as "7 A". `counts` is only about the column `waiting`, which no test here reads. */
const placeNamed = async (acting: ActingPerson, title: string) => {
  const { places } = await acting.service(placeService).places({ counts: 'waiting' });
  return places.find(({ className, name }) => `${className} ${name}`.trim() === title)!;
};
const studentsOf = async (acting: ActingPerson, title: string) =>
  (await people(acting).students({ place: (await placeNamed(acting, title)).id })).students;
const studentNamed = async (acting: ActingPerson, title: string, name: string) =>
  (await studentsOf(acting, title)).find(one => one.name === name)!;
/** The parameters with which the page saves a student's details unchanged. */
const detailsOf = ({
  id,
  name,
  phone,
  other,
  mail,
  mother,
  father,
  address,
}: Awaited<ReturnType<typeof studentNamed>>) => ({
  member: id,
  role: roles.student,
  mail,
  mother,
  father,
  address,
  phones: other ? `${phone},${other}` : phone,
  first: name.split(' ')[0],
  last: name.split(' ').slice(1).join(' '),
});
const staffNamed = async (acting: ActingPerson, name: string) =>
  (await people(acting).staff()).staff.find(one => one.name === name)!;
/** A colleague as Asha sees him or her in the list of the staff. */
const staff = (name: string) => staffNamed(asha(), name);
/** The parameters with which the page saves a colleague's details unchanged. */
const colleagueDetails = async (acting: ActingPerson, name: string) => ({
  ...detailsOf({ ...(await staffNamed(acting, name)), mother: '', father: '', address: '' }),
  role: roles.staff,
});
const rightsOf = async (member: string) => (await people(asha()).details({ member, role: roles.staff })).rights;
/** The stored text of some rights, such as "mnMnu_2,mnMnu_3@@@". */
const accessTo = (...rights: OfficeRight[]) => accessText(rights.map(tokenOf));
/**
 * What the office enters for a new student, who has two phone numbers. No admission fee is charged, and the empty `day`
 * stands for an admission today.
 */
const newcomer = {
  first: 'Ravi',
  last: 'Kumar Das',
  phones: '9111111111,9222222222',
  gender: 'M',
  birth: '2014-05-06',
  fee: false,
  day: '',
  mother: 'Mira',
  father: 'Anil',
  address: '1 Lake Road',
  mail: '',
};

test('students are listed by section, also those whose class has none', async () => {
  const { places } = await asha().service(placeService).places({ counts: 'waiting' });
  const listed = await Promise.all(places.map(({ id }) => people(asha()).students({ place: id })));
  assert.deepEqual(
    places.map(({ students }) => Number(students)),
    listed.map(({ students }) => students.length),
  );
  // Class 10 has no sections.
  assert.deepEqual(
    (await studentsOf(asha(), '10')).map(({ name }) => name),
    ['Kiran Das'],
  );
  // Omar's coaching institute has courses and batches in place of classes and sections.
  assert.ok((await studentsOf(actAs(demoPhones.omar), 'Science 11 Morning')).some(({ name }) => name === 'Lena Voss'));
});

test('an admission takes the next id, counts in its section and signs in', async () => {
  const { id, classId, students } = await placeNamed(asha(), '7 A');
  const { id: admissionId } = await people(asha()).nextAdmissionId({ year: '2026' });
  await people(asha()).admitStudent({ ...newcomer, admissionId, place: id, classId });
  assert.equal((await placeNamed(asha(), '7 A')).students, students + 1);
  const { phone, other, mother } = await studentNamed(asha(), '7 A', 'Ravi Kumar Das');
  assert.deepEqual([phone, other, mother], ['9111111111', '9222222222', 'Mira']);
  assert.equal(Number((await people(asha()).nextAdmissionId({ year: '2026' })).id), Number(admissionId) + 1);
  assert.deepEqual(
    accountsOf('9111111111').map(({ firstName, sectionName }) => [firstName, sectionName]),
    [['Ravi', 'A']],
  );

  const brother = { ...newcomer, first: 'Rahul', place: id, classId };
  await assert.rejects(
    people(asha()).admitStudent({ ...brother, admissionId }),
    refused(activityCodes.admissionIdTaken),
  );
  // The student admitted above has the same number and the same name, apart from the capital letter.
  await assert.rejects(
    people(asha()).admitStudent({ ...brother, first: 'ravi', admissionId: 'X1' }),
    refused(activityCodes.duplicate),
  );
  const mistakes = {
    'a number that is too short': { phones: '12' },
    'a birthday that no calendar has': { birth: '2014-02-30' },
    'a birthday in the future': { birth: '2199-01-01' },
    'a class that the section does not belong to': { classId: '1' },
    'no first name': { first: '' },
    'an unknown gender': { gender: 'X' },
  };
  for (const [mistake, wrong] of Object.entries(mistakes)) {
    const call = people(asha()).admitStudent({ ...brother, admissionId: 'X2', ...wrong });
    await assert.rejects(call, refused(commonCodes.notValid), mistake);
  }
});

test('the office, the chat and the attendance list a class in the same order, whatever the capitals', async () => {
  const place = await placeNamed(asha(), '7 A');
  const { classId, id } = place;
  for (const first of ['anu', 'Zoya', 'bela'])
    await people(asha()).admitStudent({
      ...newcomer,
      first,
      last: 'Pal',
      phones: '9777777777',
      admissionId: first,
      place: id,
      classId,
    });
  const names = (await studentsOf(asha(), '7 A')).map(({ name }) => name);
  assert.ok(names.indexOf('anu Pal') < names.indexOf('Zoya Pal'));
  const chat = asha().service(chatService);
  const group = (await chat.groups()).groups.find(one => one.name === '7 A')!.key;
  const { members } = await chat.members({ branch: '', group, type: orgTypes.school, kind: 'class' });
  const pupils = members.filter(({ role }) => role === roles.student);
  assert.deepEqual(
    pupils.map(({ first, last }) => `${first} ${last}`),
    names,
  );
  const sheet = await asha().service(attendanceService).classSheet({ group, branch: '', type: orgTypes.school });
  assert.deepEqual(
    sheet.people.map(({ name }) => name),
    names,
  );
});

test('two students of the same name can be told apart where somebody takes their attendance or their fees', async () => {
  const { id, classId } = await placeNamed(asha(), '7 A');
  const uma = { ...newcomer, first: 'Uma', last: 'Rao', place: id, classId };
  await people(asha()).admitStudent({ ...uma, phones: '9777777771', admissionId: 'A 1' });
  await people(asha()).admitStudent({ ...uma, phones: '9777777772', admissionId: 'A 2' });
  const namesakes = (rows: readonly { name: string }[]) =>
    rows.map(({ name }) => name).filter(name => name.startsWith('Uma Rao'));
  const expected = ['Uma Rao (A 1)', 'Uma Rao (A 2)'];
  const chatGroup = (await asha().service(chatService).groups()).groups.find(one => one.name === '7 A')!;
  const group = chatGroup.key;
  const sheet = await asha().service(attendanceService).classSheet({ group, branch: '', type: orgTypes.school });
  assert.deepEqual(namesakes(sheet.people), expected);
  assert.deepEqual(namesakes((await asha().service(duesService).balances({ place: id })).students), expected);
  const { members } = await asha()
    .service(chatService)
    .members({ branch: '', group, type: orgTypes.school, kind: 'class' });
  assert.deepEqual(namesakes(members.map(({ first, last }) => ({ name: `${first} ${last}` }))), expected);
  const none = [''];
  await actAs('9777777772')
    .service(chatService)
    .sendMessages({
      texts: ['She is ill today'],
      groups: [chatGroup.id],
      groupName: '',
      ...{ senders: none, senderNames: none, roles: none, files: none, devices: none, localIds: none },
      ...{ addressees: none, addresseeNames: none },
    });
  const { messages } = await asha().service(chatService).newestMessages({ group });
  assert.equal(messages[0]!.sender, 'Uma Rao (A 2)');
  // The office edits the names in this list, so nothing is added to them. It shows the phone numbers.
  const listed = await studentsOf(asha(), '7 A');
  assert.deepEqual(namesakes(listed), ['Uma Rao', 'Uma Rao']);
  const payer = listed.find(({ phone }) => phone === '9777777772')!;
  receiveMoney(Number(payer.id), { mode: payMode.cash, amount: 100_00 });
  const booked = store.one<{ note: string }>('select note from ledger order by id desc limit 1')!;
  assert.equal(booked.note, 'Fee Uma Rao (A 2)');
});

test('two colleagues of the same name can be told apart where the office chooses the teachers of a class', async () => {
  const anil = { first: 'Anil', last: 'Kumar', birth: '1990-01-02', gender: 'M', mail: '' };
  for (const phones of ['9777777781', '9777777782']) await people(asha()).addColleague({ ...anil, phones });
  const expected = ['Anil Kumar (..7781)', 'Anil Kumar (..7782)'];
  const namesakes = (rows: readonly { name: string }[]) =>
    rows.map(({ name }) => name).filter(name => name.startsWith('Anil Kumar'));
  const chat = asha().service(chatService);
  const group = (await chat.groups()).groups.find(one => one.name === '7 A')!.key;
  const { colleagues } = await chat.colleagues({ branch: '', group, type: orgTypes.school });
  assert.deepEqual(namesakes(colleagues), expected);
  const courses = asha().service(courseService);
  const [subject] = (await courses.subjects()).subjects;
  const { authors } = await courses.authorsOfSubject({ subject: subject!.key });
  assert.deepEqual(namesakes(authors), expected);
});

test('two people who save the same student keep both changes', async () => {
  const nina = await studentNamed(asha(), '7 B', 'Nina Paul');
  const sevenB = await placeNamed(asha(), '7 B');
  const sevenA = await placeNamed(asha(), '7 A');
  await people(asha()).changeDetails({
    ...detailsOf(nina),
    mail: 'nina@example.org',
    from: sevenB.id,
    to: sevenA.id,
    changed: 'mail',
  });
  // The second person's page was opened before that. It still has Nina in 7 B, and moves her nowhere.
  await people(asha()).changeDetails({
    ...detailsOf(nina),
    address: '2 Hill Road',
    // This invalid mail address comes from an old list. Nobody has changed it now, so the call is not refused for it.
    mail: 'nina at home',
    from: sevenB.id,
    to: sevenB.id,
    changed: 'address',
  });
  const { mail, address } = await studentNamed(asha(), '7 A', 'Nina Paul');
  assert.deepEqual([mail, address], ['nina@example.org', '2 Hill Road']);
});

test('a page that does not say what was changed deletes no field that it does not show', async () => {
  const meera = await studentNamed(asha(), '7 B', 'Meera Das');
  assert.ok(meera.birth && meera.gender && meera.blood);
  const { id: place } = await placeNamed(asha(), '7 B');
  await people(asha()).changeDetails({ ...detailsOf(meera), mother: 'Anita Rao', from: place, to: place });
  assert.deepEqual(await studentNamed(asha(), '7 B', 'Meera Das'), { ...meera, mother: 'Anita Rao' });

  const isha = await staff('Isha Nair');
  const details = { ...detailsOf(isha), role: roles.staff };
  await people(asha()).changeDetails({ ...details, address: '5 Hill Road', changed: 'address' });
  // Pages that name no changed fields don't know the address of a colleague, and send it empty.
  await people(asha()).changeDetails({ ...details, mail: 'isha@example.org', address: '' });
  assert.deepEqual(await staff('Isha Nair'), { ...isha, mail: 'isha@example.org', address: '5 Hill Road' });
});

test('a student gets neither the name and number of another student nor a section of next year', async () => {
  const nina = await studentNamed(asha(), '7 A', 'Nina Paul');
  const meera = await studentNamed(asha(), '7 B', 'Meera Das');
  const asNina = { ...detailsOf(meera), first: 'nina', last: 'paul', phones: nina.phone };
  await assert.rejects(people(asha()).changeDetails(asNina), refused(activityCodes.duplicate));

  // Students get into a section of next year only by promotion.
  const sevenA = await placeNamed(asha(), '7 A');
  const nextYearsSection = store.one<{ id: number }>(
    `select section.id from section join class on class.id = section.class
     join academic_session year on year.id = class.academic_session
     where section.branch = ? order by year.starts desc limit 1`,
    asha().account.branch,
  )!;
  await assert.rejects(
    people(asha()).changeDetails({ ...detailsOf(nina), from: sevenA.id, to: nextYearsSection.id }),
    refused(commonCodes.notValid),
  );
});

test('an account moves to the new number of its student, and other accounts of the person keep the old one', async () => {
  const tara = await studentNamed(asha(), '5 A', 'Tara Sen');
  await people(asha()).changeDetails({ ...detailsOf(tara), last: 'Sen Gupta', phones: '9333333333' });
  const accounts = (phone: string) =>
    accountsOf(phone).map(({ organisationName, lastName }) => `${lastName} ${organisationName}`);
  assert.deepEqual(accounts('9333333333'), ['Sen Gupta Greenfield School']);
  assert.deepEqual(accounts(demoPhones.tara), ['Sen Sunrise School']);

  // Dev is a student and a colleague. Ravi may change students only, so the colleague's account keeps its number.
  const dev = await studentNamed(asha(), '8 A', 'Dev Roy');
  await people(actAs(demoPhones.ravi)).changeDetails({ ...detailsOf(dev), phones: '9333333334' });
  assert.deepEqual(
    ['9333333334', demoPhones.dev].map(phone => accountsOf(phone).map(({ role }) => role)),
    [[roles.student], [roles.staff]],
  );
});

test('a terminated student keeps all records, and has no account to open until taken back', async () => {
  const maya = actAs(demoPhones.maya);
  const { id } = await studentNamed(asha(), '7 A', 'Maya Joshi');
  // The office has to give a reason.
  await assert.rejects(people(asha()).endStudents({ students: [id], reason: ' ' }), refused(commonCodes.notValid));
  await people(asha()).endStudents({ students: [id], reason: 'Moved away' });
  assert.equal((await studentNamed(asha(), '7 A', 'Maya Joshi')).ended, true);
  assert.equal(
    store.one<{ reason: string }>('select reason from termination where account = ?', id)!.reason,
    'Moved away',
  );
  assert.deepEqual(accountsOf(demoPhones.maya), []);
  await assert.rejects(maya.service(placeService).places({ counts: 'waiting' }), /open your account/);
  // Maya was admitted anew meanwhile. Taking her first account back would list her twice.
  const { id: place, classId } = await placeNamed(asha(), '7 A');
  const { key } = await people(asha()).admitStudent({
    ...newcomer,
    first: 'Maya',
    last: 'Joshi',
    phones: demoPhones.maya,
    admissionId: 'M2',
    place,
    classId,
  });
  assert.ok(sessionByKey(maya.sender.session), 'her family stays signed in');
  await assert.rejects(people(asha()).takeBackStudent({ student: id }), refused(activityCodes.duplicate));
  await people(asha()).endStudents({ students: [key], reason: 'Was here before' });
  await people(asha()).takeBackStudent({ student: id });
  assert.equal(accountsOf(demoPhones.maya).length, 1);
});

test('a colleague uses new rights at once, loses them at once, and gives nobody more than she has', async () => {
  const { id } = await staff('Isha Nair');
  const isha = actAs(demoPhones.isha);
  const give = (acting: ActingPerson, access: string) => people(acting).changeRights({ member: id, access });
  await assert.rejects(isha.service(placeService).places({ counts: 'waiting' }), refused(commonCodes.notAllowed));
  await give(asha(), accessTo('students', 'colleagues'));
  assert.ok((await isha.service(placeService).places({ counts: 'waiting' })).places.length);
  // Isha looks after staff now, but can't give herself or others more rights than she has.
  await assert.rejects(
    give(isha, accessTo('students', 'colleagues', 'earnings', 'expenses')),
    refused(commonCodes.notAllowed),
  );
  await assert.rejects(
    people(isha).endMember({ member: asha().account.member, ends: true, role: roles.staff }),
    refused(commonCodes.notAllowed),
  );
  // Her list shows the administrator, so the refusal says why she can't open this person.
  await assert.rejects(people(isha).details({ member: asha().account.member, role: roles.staff }), {
    ...refused(commonCodes.notAllowed),
    message: /Only administrators/,
  });
  // Two people change her rights at the same time, and neither undoes the other's change. One adds the suggestions, the
  // other replaces the students by notices and the chat.
  const before = accessTo('students', 'colleagues');
  const firstChoice = accessTo('students', 'colleagues', 'suggestions');
  const secondChoice = accessTo('colleagues', 'addNotice', 'chat');
  for (const access of [firstChoice, secondChoice]) {
    await people(asha()).changeRights({ member: id, access, before });
  }
  assert.equal(await rightsOf(id), accessTo('colleagues', 'addNotice', 'suggestions', 'chat'));
  const wrongTexts = {
    'one group of rights in place of four': 'mnMnu_2',
    'a right in the wrong group': 'mnMnu_2@mnMnu_2@@',
    'an unknown right': 'drop@@@',
  };
  for (const [mistake, text] of Object.entries(wrongTexts)) {
    await assert.rejects(give(asha(), text), refused(commonCodes.notValid), mistake);
  }
  // "NA" means no rights at all.
  await give(asha(), 'NA');
  await assert.rejects(isha.service(placeService).places({ counts: 'waiting' }), refused(commonCodes.notAllowed));
});

test('colleagues keep a right for which the editor of rights has no button', async () => {
  const { id: member } = await staff('Mohan Lal');
  // The institute's file lets Mohan see the school buses. In the app, nobody can give or take this right.
  const before = accessTo('buses', 'chat');
  assert.equal(await rightsOf(member), before);
  // Asha takes the chat from him and gives him the calendar. Her page sends the right to see the buses as it was.
  await people(asha()).changeRights({ member, access: accessTo('calendar', 'buses'), before });
  assert.equal(await rightsOf(member), accessTo('calendar', 'buses'));
  // Some pages don't know the right, and don't send `before` either.
  await people(asha()).changeRights({ member, access: accessTo('notices') });
  assert.equal(await rightsOf(member), accessTo('notices', 'buses'));
});

test('colleagues change the number of somebody else only if they hold all rights of that person', async () => {
  const isha = actAs(demoPhones.isha);
  const { id: colleague } = await staff('Isha Nair');
  await people(asha()).changeRights({ member: colleague, access: accessTo('colleagues') });
  // Ravi has rights that Isha doesn't have. She may change his mail address, but not his number.
  const ravi = await colleagueDetails(asha(), 'Ravi Sen');
  await people(isha).changeDetails({ ...ravi, mail: 'ravi@example.org', changed: 'mail' });
  await assert.rejects(
    people(isha).changeDetails({ ...ravi, phones: '9555555555', changed: 'phone' }),
    refused(commonCodes.notAllowed),
  );
  assert.deepEqual(accountsOf('9555555555'), []);
  // Uma has no rights in the office, so Isha may change her number too.
  const uma = await colleagueDetails(asha(), 'Uma Iyer');
  await people(isha).changeDetails({ ...uma, phones: '9555555556', changed: 'phone' });
  await people(asha()).changeRights({ member: colleague, access: accessTo() });

  // Administrators can change everybody's number, whatever rights that person has.
  const mohan = await colleagueDetails(asha(), 'Mohan Lal');
  await people(asha()).changeDetails({ ...mohan, phones: '9555555557', changed: 'phone' });
  assert.equal(accountsOf('9555555557').length, 1);
});

test('people who change their own number hear how many accounts in other institutes keep the old one', async () => {
  const device = asha();
  const details = await colleagueDetails(device, 'Asha Rao');
  // Asha gets a second account, in the institute where Omar works. The reply counts it in `others`.
  const accountAtSummit = store.insert(
    `insert into account(person, branch, role, since) select person, ?, '${roles.staff}', 0 from account where id = ?`,
    accountsOf(demoPhones.omar)[0]!.branch,
    accountsOf(demoPhones.asha)[0]!.id,
  );
  await assert.rejects(people(device).changeDetails({ ...details, phones: '9000000093', changed: 'phone' }), {
    ...refused(unprovedNumber),
    reply: { errorCode: unprovedNumber, others: 1 },
  });
  store.run('delete from account where id = ?', accountAtSummit);
});

test('people prove their own new number before they sign in with it, and the old number gets a message', async () => {
  // `asha()` signs in with the old number, which fails once that has changed. So the test keeps this session.
  const device = asha();
  const newNumber = '9000000091';
  const unchanged = await colleagueDetails(device, 'Asha Rao');
  // A number can also have spaces and the country's code, and the invisible marks that are copied with it from a chat.
  const ashasDetails = { ...unchanged, phones: '\u202a+91 90000 00091\u202c', changed: 'phone' };
  const sentCode = () => /^\d{6}/.exec(readOutbox().find(({ to }) => to === newNumber)!.text)![0];
  // This call sends the one-time password.
  await assert.rejects(people(device).changeDetails(ashasDetails), refused(unprovedNumber));
  const wrongCode = sentCode() === '000000' ? '111111' : '000000';
  await assert.rejects(
    people(device).changeDetails({ ...ashasDetails, code: wrongCode }),
    refused(activityCodes.wrongOtp),
  );
  // The one-time password proves no other number than the one that it was sent to.
  await assert.rejects(
    people(device).changeDetails({ ...ashasDetails, phones: '9000000092', code: sentCode() }),
    refused(activityCodes.wrongOtp),
  );
  assert.deepEqual([accountsOf(newNumber).length, accountsOf(demoPhones.asha).length], [0, 1]);
  // The reply has the key of the new number, with which her device stays signed in.
  assert.ok((await people(device).changeDetails({ ...ashasDetails, code: sentCode() })).number);
  assert.ok(
    (await people(device).changeDetails(ashasDetails)).number,
    'whoever saves again after a lost reply gets the key too',
  );
  assert.deepEqual([accountsOf(newNumber).length, accountsOf(demoPhones.asha).length], [1, 0]);
  assert.equal(phoneOf(demoPhones.asha), undefined, 'nobody signs in with the old number');
  assert.match(readOutbox()[0]!.text, /^Asha Rao signs in at Greenfield School with another number/);
  assert.equal(readOutbox()[0]!.to, demoPhones.asha);
  // She changes the numbers of other people without a one-time password.
  const uma = await colleagueDetails(device, 'Uma Iyer');
  await people(device).changeDetails({ ...uma, phones: '9555555558' });
  assert.equal(readOutbox()[0]!.to, '9555555556', 'the number that an earlier test gave Uma');
  // Later tests need Asha's old number. To get it back, she has to prove it like any other.
  const withNewNumber = actAs(newNumber);
  await assert.rejects(
    people(withNewNumber).changeDetails({ ...ashasDetails, phones: demoPhones.asha }),
    refused(unprovedNumber),
  );
  const code = /^\d{6}/.exec(readOutbox()[0]!.text)![0];
  await people(withNewNumber).changeDetails({ ...ashasDetails, phones: demoPhones.asha, code });
  // A session of the portal can't change the number: somebody else may have read the portal's password.
  const portal = actAs(demoPhones.asha);
  store.run(
    'insert into portal_session(session, person) select ?, person from account where id = ?',
    sessionByKey(portal.sender.session)!.hash,
    portal.account.member,
  );
  await assert.rejects(
    people(portal).changeDetails({ ...ashasDetails, phones: '9000000092' }),
    refused(commonCodes.notAllowed),
  );

  // Ravi may change the details of students, but not give one of them his own number: he could sign in as the student.
  const ninaWithHisNumber = {
    ...detailsOf(await studentNamed(asha(), '7 A', 'Nina Paul')),
    phones: demoPhones.ravi,
    changed: 'phone',
  };
  await assert.rejects(
    people(actAs(demoPhones.ravi)).changeDetails(ninaWithHisNumber),
    refused(commonCodes.notAllowed),
  );
});

test('staff are added, terminated and appointed again; nobody ends their own account', async () => {
  const added = { first: 'Tom', last: 'Ray', phones: '9444444444', birth: '1990-01-02', gender: 'M', mail: '' };
  const { id } = await people(asha()).addColleague(added);
  await assert.rejects(people(asha()).addColleague(added), refused(activityCodes.duplicate));
  assert.equal((await staff('Tom Ray')).ended, false);
  const end = (ends: boolean) => people(asha()).endMember({ member: id, ends, role: roles.staff });
  await end(true);
  assert.deepEqual([(await staff('Tom Ray')).ended, accountsOf('9444444444').length], [true, 0]);
  await end(false);
  assert.deepEqual([(await staff('Tom Ray')).ended, accountsOf('9444444444').length], [false, 1]);
  await assert.rejects(
    people(asha()).endMember({ member: asha().account.member, ends: true, role: roles.staff }),
    refused(commonCodes.notAllowed),
  );
});

/** Stores a file as if the person with this number had uploaded it, and returns its id. */
const upload = (phone: string, type = 'image/jpeg') => {
  const id = `f${Math.random()}`;
  addUpload(actAs(phone), { id, module: uploadModules.staffPhoto, type });
  return id;
};
const isStored = (file: string) => Boolean(store.one('select 1 from file where id = ?', file));

test("a replaced photo is deleted from the server; classmates can change nobody else's photo", async () => {
  const nina = actAs(demoPhones.nina);
  const uploadByNina = () => upload(demoPhones.nina);
  const { member } = nina.account;
  const first = uploadByNina();
  const second = uploadByNina();
  await people(nina).changePhoto({ file: first, person: member });
  await people(nina).changePhoto({ file: second, person: member });
  assert.deepEqual([isStored(first), isStored(second)], [false, true]);
  assert.equal((await people(nina).profile()).people[0]!.photo, second);
  await assert.rejects(
    people(nina).changePhoto({ file: upload(demoPhones.nina, 'application/pdf'), person: member }),
    refused(commonCodes.notValid),
  );
  await assert.rejects(
    people(nina).changePhoto({ file: uploadByNina(), person: actAs(demoPhones.meera).account.member }),
    refused(commonCodes.notAllowed),
  );
  // Nobody can use a file that somebody else has uploaded, or that a record uses already.
  await assert.rejects(
    people(asha()).changePhoto({ file: uploadByNina(), person: member }),
    refused(commonCodes.notAllowed),
  );
  await assert.rejects(people(nina).changePhoto({ file: second, person: member }), refused(commonCodes.notAllowed));
});

test('a document keeps its type until it is deleted', async () => {
  const { id } = await studentNamed(asha(), '7 B', 'Meera Das');
  const file = upload(demoPhones.asha, 'application/pdf');
  await people(asha()).addDocument({ file, name: 'Proof', type: 'idProof', member: id });
  await people(asha()).changeDocument({ document: file, type: 'marksheet' });
  const documents = async () => (await people(asha()).details({ member: id, role: roles.student })).documents;
  assert.deepEqual(await documents(), [{ file, name: 'Proof', type: 'marksheet' }]);
  // "Select" is what the list of types shows before somebody has chosen one.
  await assert.rejects(
    people(asha()).changeDocument({ document: file, type: 'Select' }),
    refused(commonCodes.notValid),
  );
  await people(asha()).deleteDocument({ document: file });
  assert.deepEqual([await documents(), isStored(file)], [[], false]);
});

test('a search finds students of the session and staff; a profile has family, fee and remarks', async () => {
  const profile = asha().service(profileService);
  // The page has not chosen an academic session, so the server searches the one that runs.
  const noSession = sessionText({ id: 'null', starts: '', ends: '' });
  const search = async (text: string) => (await profile.search({ text, session: noSession })).people;
  const found = await search('DAS');
  assert.deepEqual(
    found.map(({ name, role, className, placeName }) => [name, role, className, placeName]),
    [
      ['Kiran Das', roles.student, '10', null],
      ['Meera Das', roles.student, '7', 'B'],
      // An earlier test has admitted him.
      ['Ravi Kumar Das', roles.student, '7', 'A'],
    ],
  );
  // Ravi Sen, a teacher, comes after Ravi Kumar Das.
  assert.equal((await search('ravi')).at(-1)!.role, roles.staff);
  assert.deepEqual(await search('%'), [], 'a percent sign is searched for like any letter');
  const { id, classId } = await placeNamed(asha(), '7 A');
  const pupil = { ...newcomer, place: id, classId };
  await people(asha()).admitStudent({ ...pupil, first: 'Élodie', last: "D'Souza", admissionId: 'B 1' });
  await people(asha()).admitStudent({ ...pupil, first: 'Rohit', last: 'D’Souza', admissionId: 'B 2' });
  for (const typed of ["d'souza", 'd’souza']) assert.equal((await search(typed)).length, 2, typed);
  // Pages send the text in small letters.
  assert.equal((await search('élodie')).length, 1);
  // Some keyboards write the third letter of "चोपड़ा" in one character, others in two.
  await people(asha()).admitStudent({ ...pupil, first: 'Tara', last: 'चोप\u095cा', admissionId: 'B 3' });
  for (const typed of ['चोप\u095cा', 'चोप\u0921\u093cा']) assert.equal((await search(typed)).length, 1, typed);
  // The last letter of "രാജൻ" has one character or three. Chats put an invisible mark before a copied name.
  await people(asha()).admitStudent({ ...pupil, first: 'രാജന\u0d4d\u200d', last: 'Nair', admissionId: 'B 4' });
  for (const typed of ['രാജൻ', '\u200eരാജന\u0d4d\u200d']) assert.equal((await search(typed)).length, 1, typed);
  assert.deepEqual(await search('das '.repeat(20_000)), [], 'a whole text that somebody has pasted finds nobody');

  const { key } = found.find(({ name }) => name === 'Meera Das')!;
  // Texts from PDFs can contain "\0", which PostgreSQL would take for the end.
  await profile.addRemark({ student: key, text: 'Reads aloud\0 well' });
  assert.deepEqual(
    (await profile.remarks({ student: key })).remarks.map(({ author, text }) => [author, text]),
    [['Asha Rao', 'Reads aloud well']],
  );
  const { students, siblings } = await profile.student({ student: key, session: '', role: roles.student, place: '' });
  assert.equal(students[0]!.balance, '2500', "one month's fee is unpaid in the demo");
  // Meera's brother has the same mobile number.
  assert.deepEqual(
    siblings.map(({ name }) => name),
    ['Kiran Das'],
  );
  await assert.rejects(
    actAs(demoPhones.omar).service(profileService).remarks({ student: key }),
    refused(commonCodes.notAllowed),
  );
});

test("somebody who gave up a number can't open the accounts that get it later", async () => {
  const details = { mother: '', father: '', address: '', mail: '', changed: 'phone', role: roles.student };
  const maya = { ...details, member: accountsOf(demoPhones.maya)[0]!.id, first: 'Maya', last: 'Joshi' };
  const deviceOfMaya = actAs(demoPhones.maya);
  store.run("update phone set pin = 'hash of her PIN' where number = ?", demoPhones.maya);
  await people(asha()).changeDetails({ ...maya, phones: '9000000062' });
  // The phone company gives Maya's old number to another family.
  const noorsDetails = { first: 'Noor', last: 'Khan', birth: '1990-01-02', gender: 'F', mail: '' };
  await people(asha()).addColleague({ ...noorsDetails, phones: demoPhones.maya });
  assert.equal(accountsOf(demoPhones.maya).length, 1);
  assert.equal(sessionByKey(deviceOfMaya.sender.session), undefined);
  assert.equal(phoneOf(demoPhones.maya)!.pin, null);
  // The new owner stays signed in when the number gets one more account.
  const noor = actAs(demoPhones.maya);
  await people(asha()).changeDetails({ ...maya, phones: demoPhones.maya });
  assert.ok(sessionByKey(noor.sender.session));

  // The office can also hear of Maya's new number only after the other family has come. Her phone is still signed in with
  // the old one, and nobody knows which phones are hers: all have to prove the number again.
  await people(asha()).changeDetails({ ...maya, phones: '9000000062' });
  assert.equal(sessionByKey(noor.sender.session), undefined);
  // If Noor gives up the number instead, Maya's phone stays signed in: her account had the number first.
  await people(asha()).changeDetails({ ...maya, phones: demoPhones.maya });
  const phoneOfMaya = actAs(demoPhones.maya);
  await people(asha()).changeDetails({ ...(await colleagueDetails(asha(), 'Noor Khan')), phones: '9000000063' });
  assert.ok(sessionByKey(phoneOfMaya.sender.session));

  // Lena's course is over, and the phone company gives her number to somebody else.
  const phoneOfLena = actAs(demoPhones.lena);
  store.run('update batch set until = ? where section = ?', daysAgo(1), phoneOfLena.account.section);
  await people(asha()).addColleague({ ...noorsDetails, phones: demoPhones.lena });
  assert.equal(sessionByKey(phoneOfLena.sender.session), undefined);
});
