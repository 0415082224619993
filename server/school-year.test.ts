/** A school's year: what one subject changes must be right in all the others. */
import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import type { FastifyReply } from 'fastify';
import { assignmentService } from '../contract/services/assignments.ts';
import { attendanceService } from '../contract/services/attendance.ts';
import { chatService } from '../contract/services/chat.ts';
import { classService } from '../contract/services/classes.ts';
import { courseService } from '../contract/services/courses.ts';
import { driveService } from '../contract/services/drive.ts';
import { examService, sittingService } from '../contract/services/exams.ts';
import { feedService } from '../contract/services/feed.ts';
import { duesService } from '../contract/services/fees.ts';
import { schoolHome } from '../contract/services/home.ts';
import { leaveService, studentLeaveService } from '../contract/services/leave.ts';
import { loginService } from '../contract/services/logins.ts';
import { resultService } from '../contract/services/marks.ts';
import { peopleService, placeService, profileService } from '../contract/services/people.ts';
import { reportService } from '../contract/services/ratings.ts';
import { routeService } from '../contract/services/routes.ts';
import { sessionService } from '../contract/services/sessions.ts';
import { suggestionBox, suggestionService } from '../contract/services/suggestions.ts';
import { topicsOf } from '../contract/topics.ts';
import { setClock, today } from './domain/clock.ts';
import { announceSessionChanges } from './domain/moves.ts';
import { notify, openStream } from './domain/push.ts';
import { sessionByKey } from './domain/signin.ts';
import { store } from './store/store.ts';
import { type ActingPerson, actAs, openDemo } from './testing.ts';

beforeEach(openDemo);
const asha = (session?: string) => actAs('9000000001', undefined, session ? { session } : {});
const ravi = () => actAs('9000000002', ({ type }) => type === 'S');
const nina = () => actAs('9000000008');
const groupsOf = async (who: ActingPerson) => (await who.service(chatService).groups()).groups.map(({ name }) => name);
const placeOf = async (title: string, session?: string) =>
  (await asha(session).service(placeService).places({ list: 'used' })).places.find(
    ({ className, name }) => `${className} ${name}` === title,
  )!;
async function promote(place: string, session: string, next: string, target: string) {
  const from = await placeOf(place, session);
  const to = await placeOf(next, target);
  const step = { from: [from.id], fromClass: [from.classId], to: [to.id], toClass: [to.classId] };
  await asha()
    .service(sessionService)
    .promoteStudents({ ...step, target, charges: false });
}
/** What a phone that stays on is told from now on, until `end`. */
function listen(phone: ActingPerson) {
  const heard: string[] = [];
  const closing = new EventTarget();
  const raw = { writeHead() {}, on: closing.addEventListener.bind(closing), write: heard.push.bind(heard) };
  const reply = { hijack() {}, getHeaders: () => ({}), raw } as unknown as FastifyReply;
  openStream(sessionByKey(phone.sender.session)!, topicsOf(phone.account, ''), reply);
  heard.splice(0);
  return { hear: () => heard.splice(0), end: () => closing.dispatchEvent(new Event('close')) };
}
async function move(name: string, from: string, to: string) {
  const old = await placeOf(from);
  const next = await placeOf(to);
  const people = asha().service(peopleService);
  const { students } = await people.students({ place: old.id });
  const { id, phone, mail, mother, father, address } = students.find(one => one.name === name)!;
  const [first, last] = name.split(' ');
  const sent = { member: id, first, last, phones: phone, mail, mother, father, address, role: 'S' };
  await people.changeDetails({ ...sent, from: old.id, to: next.id, changed: 'mail' });
  return id;
}

test('on the first day of a year classes learn what they did, and the groups of the last year say so', async () => {
  const sessions = asha().service(sessionService);
  const { sessions: all } = await sessions.sessions();
  const running = all.find(({ starts, ends }) => starts <= today() && today() <= ends)!;
  const year = Number(all[0]!.starts.slice(0, 4)) + 1;
  const span = { name: 'Next', starts: `${year}-04-01`, ends: `${year + 1}-03-31` };
  const target = String((await sessions.addSession({ ...span, copy: running.id })).id);
  // Nobody has switched the next session on: it begins on its day, because students have a place in it.
  await promote('6 A', running.id, '7 A', target);
  const subjects = async (who: ActingPerson) =>
    (await who.service(courseService).studiedSubjects()).subjects.map(({ name }) => name);
  const before = await subjects(nina());
  setClock(Date.parse(`${span.starts}T09:00:00+05:30`));
  assert.ok(before.length);
  // Not promoted yet: still in the last class, with its groups, lessons and results. The office sees that group too.
  assert.ok((await groupsOf(asha())).includes(`7 B (${running.name})`));
  assert.deepEqual([nina().account.className, await groupsOf(nina()), await subjects(nina())], ['7', ['7 B'], before]);
  const results = async () => (await nina().service(resultService).results()).exams;
  const reports = async () => (await nina().service(reportService).reports()).reports;
  const last = [await results(), await reports()];
  assert.ok(last.every(({ length }) => length));
  await promote('7 B', running.id, '8 B', target);
  assert.deepEqual([nina().account.className, await groupsOf(nina())], ['8', ['8 B']]);
  // The new class has none yet.
  assert.deepEqual([await results(), await reports()], last);
  assert.deepEqual(await subjects(actAs('9000000004')), before);
  const show = (value: string) =>
    asha().service(sessionService).switchSession({ session: running.id, value, what: 'shown', changed: 'students' });
  await show('staff');
  assert.deepEqual([await results(), await reports()], [[], []]);
  await show('all');
  const groups = await groupsOf(asha());
  assert.equal(new Set(groups).size, groups.length);
  assert.ok(groups.includes('7 B') && !groups.includes(`7 B (${running.name})`));
  // Teachers came along, and keep the talk of the years before.
  assert.deepEqual((await groupsOf(ravi())).slice(1), ['7 B', `7 B (${running.name})`, `7 B (${all[0]!.name})`]);
});

test('who was admitted for the next year has a class on its first day, and attendance is taken there', async () => {
  const year = Number(today().slice(0, 4));
  const ella = (session?: string) => actAs('9000000020', undefined, session ? { session } : {});
  const sessions = ella().service(sessionService);
  const span = (name: string, of: number) => ({ name, starts: `${of}-01-01`, ends: `${of}-12-31` });
  const { id: first } = await sessions.addSession({ ...span('A', year), copy: 'NA' });
  await ella().service(classService).addClass({ name: 'One', level: 2 });
  const { id: next } = await sessions.addSession({ ...span('B', year + 1), copy: String(first) });
  const [place] = (await ella(String(next)).service(placeService).places({ list: 'used' })).places;
  await ella(String(next)).service(peopleService).admitStudent({
    first: 'Asim',
    last: 'Das',
    phones: '9000000021',
    gender: 'M',
    birth: '2018-05-04',
    fee: false,
    admissionId: '1',
    place: place!.id,
    classId: place!.classId,
    day: '',
    mother: '',
    father: '',
    address: '',
    mail: '',
  });
  const asim = () => actAs('9000000021');
  const sheet = async () => {
    const { key: group } = (await ella().service(chatService).groups()).groups.find(({ name }) => name === 'One')!;
    return ella().service(attendanceService).classSheet({ group, branch: '', type: 'S' });
  };
  setClock(Date.parse(`${year}-12-31T23:59:00+05:30`));
  assert.deepEqual([asim().account.className, (await sheet()).people], [null, []]);
  setClock(Date.parse(`${year + 1}-01-01T00:01:00+05:30`));
  assert.deepEqual([asim().account.className, await groupsOf(asim())], ['One', ['One']]);
  assert.deepEqual(
    (await sheet()).people.map(({ name }) => name),
    ['Asim Das'],
  );
});

test('a leave across the turn of the year stands on the sheets and in the lists of both sessions', async () => {
  const [next, running] = (await asha().service(sessionService).sessions()).sessions;
  const last = running!.ends;
  const at = (day: string) => setClock(Date.parse(`${day}T09:00:00+05:30`));
  at(last);
  const [from, to] = [last, next!.starts.replace('-01', '-03')];
  await nina().service(leaveService).addLeave({ from, to, reason: 'Wedding' });
  const sheet = async (name: string) => {
    const { key: group } = (await asha().service(chatService).groups()).groups.find(group => group.name === name)!;
    const { people, leaves } = await asha().service(attendanceService).classSheet({ group, branch: '', type: 'S' });
    return [people.some(({ id }) => id === nina().account.member), leaves.map(one => [one.name, one.from, one.to])];
  };
  const onLeave = [true, [['Nina Paul', from, to]]];
  assert.deepEqual(await sheet('7 B'), onLeave);
  await promote('7 B', running!.id, '8 B', next!.id);
  for (const [day, expected] of [
    [next!.starts, onLeave],
    [to, onLeave],
    [to.replace('-03', '-04'), [true, []]],
  ] as const) {
    at(day);
    assert.deepEqual(await sheet('8 B'), expected, day);
  }
  for (const { id } of [running!, next!]) {
    const office = asha(id);
    const { people } = await office.service(profileService).search({ text: 'Nina', session: id });
    const { leaves } = await office.service(studentLeaveService).leaves({ student: people[0]!.key });
    assert.deepEqual(leaves, [{ days: `${from}@${to}`, reason: 'Wedding' }]);
  }
});

test('a child who is left in last year’s class is found, counted and charged there until promoted', async () => {
  const { sessions: all } = await asha().service(sessionService).sessions();
  const next = all[0]!;
  const running = all[1]!;
  const seven = await placeOf('7 B', running.id);
  await promote('7 B', running.id, '8 B', next.id);
  await asha(running.id).service(peopleService).admitStudent({
    first: 'Zara',
    last: 'Khan',
    phones: '9000000031',
    gender: 'F',
    birth: '2014-05-04',
    fee: false,
    admissionId: 'Z1',
    place: seven.id,
    classId: seven.classId,
    day: '',
    mother: '',
    father: '',
    address: '',
    mail: '',
  });
  const home = () => asha().service(schoolHome).home({ day: '', session: 'null@@' });
  const before = (await home()).figures[0]!.students;
  setClock(Date.parse(`${next.starts}T09:00:00+05:30`));
  const look = async () => {
    const { waiting, figures } = await home();
    const { people } = await asha().service(profileService).search({ text: 'zara', session: '' });
    const { places } = await asha().service(placeService).places({ list: 'used' });
    const late = places.find(({ id, earlier }) => earlier && id === seven.id);
    const students = late && (await asha().service(peopleService).students({ place: late.id })).students;
    const owing = late && (await asha().service(duesService).balances({ place: late.id })).students;
    const names = [students, owing].map(list => list?.map(({ name }) => name).join());
    return [people[0]?.className, late?.students, ...names, figures[0]!.students, waiting];
  };
  const others = before! - 3;
  assert.deepEqual(await look(), [`7 (${running.name})`, 1, 'Zara Khan', 'Zara Khan', before, others + 1]);
  await promote('7 B', running.id, '8 B', next.id);
  assert.deepEqual(await look(), ['8', undefined, undefined, undefined, before, others]);
  // What was, stays to be seen.
  assert.equal((await asha(running.id).service(peopleService).students({ place: seven.id })).students.length, 3);
});

test('a bus, an assignment and an exam are for those who still wait in last year’s class, too', async () => {
  const [next, running] = (await asha().service(sessionService).sessions()).sessions;
  const late = `7 (${running!.name})`;
  const { section } = nina().account;
  setClock(Date.parse(`${next!.starts}T07:00:00+05:30`));
  const mohan = actAs('9000000014').service(routeService);
  const [route] = (await mohan.routes()).routes;
  const assignments = ravi().service(assignmentService);
  const [subject] = (await ravi().service(courseService).subjects()).subjects;
  assert.equal(subject!.classes, `7,${late}`);
  const exams = ravi().service(examService);
  const day = today();
  const times = { startDay: day, startTime: '10:00', endDay: day, endTime: '11:00', shuffle: false, instructions: '' };
  /** Who is found in 7 B of last year. */
  async function find() {
    const stop = (await mohan.places()).places.find(({ name }) => name === `${late} - B`);
    const place = (await assignments.chaptersAndPlaces({ subject: subject!.key })).places.find(
      ({ name }) => name === `${late}-B`,
    );
    const { key: exam } = await exams.addExam({ ...times, title: 'Again', kind: 'practice' });
    const of = (await exams.classes({ exam })).classes.find(({ name }) => name === late)!;
    await exams.addPart({ exam, schoolClass: of.key, subject: subject!.key });
    const sitters = (await exams.students({ exam, sections: '', subject: String(subject!.id), schoolClass: of.key }))
      .students;
    const found = [
      stop && (await mohan.students({ route: route!.id, place: stop.id })).students,
      place && (await assignments.students({ place: place.key })).students,
      sitters.filter(sitter => sitter.section === section),
    ];
    return found.map(list => list?.map(({ name }) => name).join());
  }
  const both = 'Meera Das,Nina Paul';
  assert.deepEqual(await find(), [both, both, both]);
  await promote('7 B', running!.id, '8 B', next!.id);
  assert.deepEqual(await find(), [undefined, undefined, '']);
});

test('a folder of the drive for one class is that of its next pupils on the first day of a year', async () => {
  const [next, running] = (await asha().service(sessionService).sessions()).sessions;
  const drive = () => asha().service(driveService);
  const { id } = await drive().addFolder({ name: 'Maps', access: 'classes', classes: [nina().account.class] });
  await promote('6 A', running!.id, '7 A', next!.id);
  await promote('7 B', running!.id, '8 B', next!.id);
  const younger = () => actAs('9000000004');
  const see = (...people: ActingPerson[]) =>
    Promise.all(
      people.map(async who =>
        (await who.service(feedService).dashboard({ part: 'all' })).folders!.some(({ name }) => name === 'Maps'),
      ),
    );
  assert.deepEqual(await see(younger(), nina()), [false, true]);
  setClock(Date.parse(`${next!.starts}T09:00:00+05:30`));
  assert.deepEqual(await see(younger(), nina()), [true, false]);
  // The office finds this year's class chosen.
  assert.deepEqual((await drive().folder({ folder: id })).classes, [{ classes: younger().account.class }]);
  const classes = asha().service(classService);
  await classes.renameClass({ schoolClass: younger().account.class, name: 'Seven' });
  assert.deepEqual(await see(younger()), [true]);
  // Where there is no such class any more, the folder can still be called otherwise.
  const tenth = ({ id: session }: { id: unknown }) =>
    String(
      store.one<{ id: number }>("select id from class where name = '10' and academic_session = ?", Number(session))!.id,
    );
  const other = await drive().addFolder({ name: 'Essays', access: 'classes', classes: [tenth(running!)] });
  await classes.deleteClass({ schoolClass: tenth(next!) });
  await drive().changeFolder({ folder: other.id, name: 'Letters', access: 'classes', classes: [], changed: 'name' });
});

test('in the holidays between two years the office works in the later one, and only who stayed behind still waits', async () => {
  const sessions = asha().service(sessionService);
  const [next, running] = (await sessions.sessions()).sessions;
  const { id, name, starts, ends } = next!;
  const begins = starts.replace('-04-', '-06-');
  await sessions.changeSession({ session: id, name, starts: begins, ends, changed: 'starts' });
  const seven = await placeOf('7 B');
  const home = () => asha().service(schoolHome).home({ day: '', session: 'null@@' });
  const [before] = (await home()).figures;
  await promote('7 B', running!.id, '8 B', id);
  setClock(Date.parse(`${starts}T09:00:00+05:30`));
  const { sessions: shown, waiting } = await home();
  assert.deepEqual([shown.find(({ current }) => current)?.id, waiting], [id, before!.students! - seven.students]);
  // New pupils are offered its classes.
  assert.equal((await placeOf('7 B')).id, (await placeOf('7 B', id)).id);
  const own = ravi().service(attendanceService).ownAttendance();
  await assert.rejects(own, { message: /^The session .* begins on 01/ });
  // What happens in the holidays is found there too.
  await nina().service(suggestionBox).addSuggestion({ title: 'Garden', text: 'Flowers', sender: '' });
  const read = await asha(id).service(suggestionService).suggestions({ direction: 'first', anchor: '0' });
  assert.equal(read.rows[0]?.title, 'Garden');
  const { rows } = await asha(id).service(loginService).logins({ place: '-1', period: '400' });
  assert.equal(rows.find(({ last }) => last === nina().account.section)?.active, 1);
});

test('phones hear when the later year takes over in the holidays: as the last one ends, or with its first student', async () => {
  const sessions = asha().service(sessionService);
  const [next, running] = (await sessions.sessions()).sessions;
  const { id, name, starts, ends } = next!;
  await sessions.changeSession({ session: id, name, starts: starts.replace('-04-', '-06-'), ends, changed: 'starts' });
  setClock(Date.parse(`${running!.ends}T20:00:00+05:30`));
  await announceSessionChanges();
  const { hear, end } = listen(actAs('9000000003', ({ className }) => className === '10'));
  setClock(Date.parse(`${starts}T00:01:00+05:30`));
  await announceSessionChanges();
  assert.deepEqual(hear(), ['data: places\n\n']);
  await promote('7 B', running!.id, '8 B', id);
  await promote('6 A', running!.id, '7 A', id);
  assert.deepEqual(hear(), ['data: places\n\n']);
  end();
});

test('a school of one class turns its year: the office prepares it, the teacher reads whom to ask, then goes on', async () => {
  setClock(Date.parse('2027-02-28T12:00+05:30'));
  const ella = (session?: string) => actAs('9000000020', undefined, session ? { session } : {});
  const ines = () => actAs('9000000022');
  const year = (name: string, of: number) => ({ name, starts: `${of}-04-01`, ends: `${of + 1}-03-31` });
  const sessions = ella().service(sessionService);
  const { id: first } = await sessions.addSession({ ...year('A', 2026), copy: 'NA' });
  await ella().service(classService).addClass({ name: 'One', level: 2 });
  const placeIn = async (session: number) =>
    (await ella(String(session)).service(placeService).places({ list: 'used' })).places[0]!;
  const one = await placeIn(first);
  const people = ella(String(first)).service(peopleService);
  await people.admitStudent({
    first: 'Asim',
    last: 'Das',
    phones: '9000000021',
    gender: 'M',
    birth: '2018-05-04',
    fee: false,
    admissionId: '1',
    place: one.id,
    classId: one.classId,
    day: '',
    mother: '',
    father: '',
    address: '',
    mail: '',
  });
  const chat = ella().service(chatService);
  const group = async (who: ActingPerson, wanted: string) =>
    (await who.service(chatService).groups()).groups.find(({ name }) => name === wanted)!.key;
  const teach = async (first: string, phones: string, wanted: string) => {
    const born = { birth: '1990-02-03', gender: 'F', last: 'Roy', mail: '' };
    const { id } = await people.addColleague({ ...born, first, phones });
    const key = await group(ella(), wanted);
    const { colleagues } = await chat.colleagues({ branch: '', group: key, type: 'S' });
    const colleague = colleagues.find(({ name }) => name.startsWith(first))!;
    return { id, ...(await chat.addMember({ person: colleague.key, group: key })) };
  };
  await teach('Ines', '9000000022', 'One');
  const { id: second } = await sessions.addSession({ ...year('B', 2027), copy: String(first) });
  assert.deepEqual(
    [await groupsOf(ella()), await groupsOf(ines())],
    [
      ['Staff', 'One', 'One (B)'],
      ['Staff', 'One'],
    ],
  );
  await teach('Uma', '9000000023', 'One (B)');
  assert.deepEqual(await groupsOf(actAs('9000000023')), ['Staff']);

  const sheet = async (who: ActingPerson) =>
    (await who.service(attendanceService).classSheet({ group: await group(who, 'One'), branch: '', type: 'S' })).people;
  setClock(Date.parse('2027-03-31T12:00+05:30'));
  assert.equal((await sheet(ines())).length, 1);
  setClock(Date.parse('2027-04-01T08:00+05:30'));
  await assert.rejects(sheet(ines()), { message: /^The session A has ended. Ella Brook can promote/ });
  await assert.rejects(sheet(ella()), { message: /^The session A has ended. Please promote/ });
  const next = await placeIn(second);
  const step = { from: [one.id], fromClass: [one.classId], to: [next.id], toClass: [next.classId] };
  await sessions.promoteStudents({ ...step, target: String(second), charges: false });
  for (const teacher of [ines(), actAs('9000000023')]) {
    assert.deepEqual(
      (await sheet(teacher)).map(({ name }) => name),
      ['Asim Das'],
    );
  }
  assert.deepEqual(
    [await groupsOf(ella()), await groupsOf(ines())],
    [
      ['Staff', 'One'],
      ['Staff', 'One', 'One (A)'],
    ],
  );
});

test('the first section of a class keeps its students, its talk and its group', async () => {
  const kiran = () => actAs('9000000003', ({ className }) => className === '10');
  const chat = asha().service(chatService);
  const groups = async () => (await chat.groups()).groups;
  const ten = (await groups()).find(({ name }) => name === '10')!;
  const classes = asha().service(classService);
  const { id } = await classes.addSection({ name: 'A', schoolClass: kiran().account.class });
  await classes.addSection({ name: 'B', schoolClass: kiran().account.class });
  assert.equal(kiran().account.section, String(id));
  assert.deepEqual(await groupsOf(kiran()), ['10 A']);
  const after = await groups();
  assert.equal(after.find(({ id }) => id === ten.id)?.name, '10 A');
  assert.ok(after.some(({ name }) => name === '10 B') && !after.some(({ name }) => name === '10'));
  assert.ok((await kiran().service(chatService).newestMessages({ group: ten.key })).messages.length);
  // The other branch teaches it without sections, and goes on like that.
  assert.ok((await groupsOf(actAs('9000000012'))).includes('10'));
});

test('a student who is moved hears from the new place at once', async () => {
  const { hear, end } = listen(nina());
  await move('Nina Paul', '7 B', '8 A');
  assert.deepEqual(hear(), ['data: places\n\n']);
  assert.deepEqual(await groupsOf(nina()), ['8 A']);
  // The phone still holds the topics of the old place.
  notify([`SS${(await placeOf('8 A')).id}S`], 'summary');
  assert.deepEqual(hear(), ['data: summary\n\n']);
  end();
});

test('who changes to another class keeps the exam that was begun, and sits no other one', async () => {
  const exams = ravi().service(examService);
  const day = today();
  const form = { startDay: day, startTime: '10:00', endDay: day, endTime: '11:00', shuffle: false, instructions: '' };
  const add = async (title: string) => {
    const { key: exam } = await exams.addExam({ ...form, title, kind: 'practice' });
    const seven = (await exams.classes({ exam })).classes.find(({ name }) => name === '7')!;
    const [subject] = (await exams.subjects({ schoolClass: seven.key })).subjects;
    await exams.addPart({ exam, schoolClass: seven.key, subject: subject!.key });
    const { key: section } = await exams.addSection({ exam, name: 'Part A', remark: '', total: '' });
    const question = { parent: '-1', marks: '1', type: 'words', text: 'Why?', correct: -1, options: '[]', files: '' };
    await exams.addQuestion({ exam, section, ...question });
    await exams.publishExam({ exam, published: true });
    return exam;
  };
  const begun = await add('Begun');
  const other = await add('Other');
  setClock(Date.parse(`${day}T10:30:00+05:30`));
  await nina().service(sittingService).openPaper({ exam: begun, mode: 'sit', device: 'phone' });
  const sitters = async (exam: string) =>
    (await exams.exams({ published: true, month: `${day.slice(0, 7)}-01` })).exams.find(({ key }) => key === exam)!;
  const { students, places } = await sitters(other);
  await move('Nina Paul', '7 B', '8 A');
  assert.equal((await sitters(begun)).students, students);
  const left = await sitters(other);
  assert.deepEqual([left.students, left.places], [students - 1, places]);
  const open = (exam: string) => nina().service(sittingService).openPaper({ exam, mode: 'sit', device: 'phone' });
  await open(begun);
  await assert.rejects(open(other), { name: 'Refused' });
});
