/** Tests of what happens when a school year ends, when students are promoted and when they move to another class. */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { beforeEach, test } from 'node:test';
import type { FastifyReply } from 'fastify';
import { noAnchor } from '../contract/pages.ts';
import { noStem } from '../contract/paper.ts';
import { orgTypes, roles } from '../contract/records.ts';
import { assignmentService } from '../contract/services/assignments.ts';
import { attendanceService } from '../contract/services/attendance.ts';
import { chatService } from '../contract/services/chat.ts';
import { classService, standardClasses } from '../contract/services/classes.ts';
import { courseService } from '../contract/services/courses.ts';
import { driveService } from '../contract/services/drive.ts';
import { examService, sittingService } from '../contract/services/exams.ts';
import { feedService } from '../contract/services/feed.ts';
import { duesService } from '../contract/services/fees.ts';
import { noneChosen, schoolHome } from '../contract/services/home.ts';
import { leaveService, studentLeaveService } from '../contract/services/leave.ts';
import { allPlaces, loginService, wholeSession } from '../contract/services/logins.ts';
import { markService, memberResultService, noMark, readExamText, resultService } from '../contract/services/marks.ts';
import { messageService } from '../contract/services/messages.ts';
import { peopleService, placeService, profileService } from '../contract/services/people.ts';
import { memberReportService, reportService } from '../contract/services/ratings.ts';
import { routeService } from '../contract/services/routes.ts';
import { noCopy, sessionService } from '../contract/services/sessions.ts';
import { suggestionBox, suggestionService } from '../contract/services/suggestions.ts';
import { topicOf, topicsOf } from '../contract/topics.ts';
import { momentOf, setClock, today } from './domain/clock.ts';
import { applyInstitute } from './domain/institutes.ts';
import { announceSessionsAtMidnight } from './domain/moves.ts';
import { readOutbox } from './domain/outbox.ts';
import { notify, openStream } from './domain/push.ts';
import { sessionByKey } from './domain/signin.ts';
import { store } from './store/store.ts';
import { type ActingPerson, actAs, addUpload, demoPhones, openDemo } from './testing.ts';

beforeEach(openDemo);
/** Acts as a person on pages of the running academic session, or of the one with the id `session`. */
const actInSession = (phone: string, session?: string) => actAs(phone, undefined, session ? { session } : {});
/** The administrator of Greenfield School. */
const asha = (session?: string) => actInSession(demoPhones.asha, session);
/** The administrator of Riverside School, which has only just been added and has no sessions yet. */
const ella = (session?: string) => actInSession(demoPhones.ella, session);
/** The class teacher of 7 B. */
const ravi = () => actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school);
/** A student of 7 B. */
const nina = () => actAs(demoPhones.nina);
/** A student of 6 A, who is in 7 A after a promotion. */
const younger = () => actAs(demoPhones.unnamed);
/** Meera's brother, a student of class 10, which has no sections. His number is hers. */
const kiran = () => actAs(demoPhones.meera, ({ className }) => className === '10');
/** The details of an admission that make no difference to these tests. */
const otherDetails = {
  last: 'Das',
  gender: 'M',
  birth: '2018-05-04',
  fee: false,
  day: '',
  mother: '',
  father: '',
  address: '',
  mail: '',
};
/** The first class of Riverside School. In the list of standard classes, the level 2 is "Class 1". */
const newClass = { name: 'One', level: 2 };
/** A new student of Riverside School. */
const newStudent = { ...otherDetails, first: 'Asim', phones: '9000000021', admissionId: '1' };
/** Admits a student to a place of the academic session on whose pages the office is. */
const admit = (office: ActingPerson, student: typeof newStudent, { id, classId }: { id: string; classId: string }) =>
  office.service(peopleService).admitStudent({ ...student, place: id, classId });
/** The running session of Greenfield School, and the next one. Sessions are listed with the newest first. */
async function findSessions() {
  const [next, running] = (await asha().service(sessionService).sessions()).sessions;
  return { next: next!, running: running! };
}
/** Lets a session begin in June, not in April, so that there are two months of holidays before it. */
async function addHolidaysBefore({ id, name, starts, ends }: Awaited<ReturnType<typeof findSessions>>['next']) {
  const firstDay = starts.replace('-04-', '-06-');
  await asha().service(sessionService).changeSession({ session: id, name, starts: firstDay, ends, changed: 'starts' });
}
const groupsOf = async (who: ActingPerson) => (await who.service(chatService).groups()).groups.map(({ name }) => name);
/** Finds a section by its title, as "7 B". `counts` only says which students are counted as `waiting`. */
const findSection = async (title: string, session?: string) =>
  (await asha(session).service(placeService).places({ counts: 'waiting' })).places.find(
    ({ className, name }) => `${className} ${name}` === title,
  )!;
/** Promotes a section, as "7 B" of one session to "8 B" of the next. `charges` adds the fees of the new class. */
async function promote(fromTitle: string, fromSession: string, toTitle: string, toSession: string, charges = false) {
  const from = await findSection(fromTitle, fromSession);
  const to = await findSection(toTitle, toSession);
  const sections = { from: [from.id], fromClass: [from.classId], to: [to.id], toClass: [to.classId] };
  await asha()
    .service(sessionService)
    .promoteStudents({ ...sections, target: toSession, charges });
}
/** The push message after which a phone asks the server for its classes and groups again. */
const placesMessage = 'data: places\n\n';
/** Opens the stream by which a phone gets push messages. `takeMessages` returns those that came since the last call. */
function openPhone(person: ActingPerson) {
  const messages: string[] = [];
  let close = () => {};
  const raw = {
    writeHead() {},
    write: (message: string) => messages.push(message),
    on(_close: string, closeStream: () => void) {
      close = closeStream;
    },
  };
  const reply = { hijack() {}, getHeaders: () => ({}), raw } as unknown as FastifyReply;
  openStream(sessionByKey(person.sender.session)!, topicsOf(person.account, ''), reply);
  const takeMessages = () => messages.splice(0);
  // Every stream begins with a setting for the browser.
  takeMessages();
  return { takeMessages, close };
}
/** Moves a student from one section to another, as the office does on the page with the student's details. */
async function moveStudent(name: string, fromTitle: string, toTitle: string) {
  const from = await findSection(fromTitle);
  const to = await findSection(toTitle);
  const people = asha().service(peopleService);
  const { students } = await people.students({ place: from.id });
  const { id, phone, mail, mother, father, address } = students.find(one => one.name === name)!;
  const [first, last] = name.split(' ');
  const details = { member: id, first, last, phones: phone, mail, mother, father, address, role: roles.student };
  // Only the section is new. But `changed` has to name a detail, because all of them would be saved if it were empty.
  await people.changeDetails({ ...details, from: from.id, to: to.id, changed: 'mail' });
}

test('students stay in last year’s class with its subjects and results until they are promoted', async () => {
  const { next, running } = await findSessions();
  // Nobody has chosen who sees this session once it is over, as after "addSession".
  store.change('academic_session', running.id, { shown_to_staff: 2, shown_to_students: 2 });
  // The session after the demo's next one. The students are promoted straight into it.
  const year = Number(next.starts.slice(0, 4)) + 1;
  const later = { name: 'Later', starts: `${year}-04-01`, ends: `${year + 1}-03-31` };
  const sessions = asha().service(sessionService);
  const laterId = String((await sessions.addSession({ ...later, copiedId: running.id })).id);
  // Nobody switches the later session on. It begins on its first day because it has students.
  await promote('6 A', running.id, '7 A', laterId);
  const subjectsOf = async (who: ActingPerson) =>
    (await who.service(courseService).studiedSubjects()).subjects.map(({ name }) => name);
  const subjectsOfSeven = await subjectsOf(nina());
  setClock(momentOf(later.starts, '09:00'));
  assert.ok(subjectsOfSeven.length);
  // Nina isn't promoted yet. She has the group and the subjects of her last class, and the office still sees that group.
  assert.ok((await groupsOf(asha())).includes(`7 B (${running.name})`));
  assert.deepEqual(
    [nina().account.className, await groupsOf(nina()), await subjectsOf(nina())],
    ['7', ['7 B'], subjectsOfSeven],
  );
  const results = async () => (await nina().service(resultService).results()).exams;
  const reports = async () => (await nina().service(reportService).reports()).reports;
  const resultsOfSeven = [await results(), await reports()];
  assert.ok(resultsOfSeven.every(({ length }) => length));
  await promote('7 B', running.id, '8 B', laterId);
  assert.deepEqual([nina().account.className, await groupsOf(nina())], ['8', ['8 B']]);
  // As long as the new class has no results, students see those of the last one.
  assert.deepEqual([await results(), await reports()], resultsOfSeven);
  // The office finds the same in her profile.
  const { memberKey: student, class: classId } = nina().account;
  const seenByOffice = [
    (await asha().service(memberResultService).results({ student, place: null, classId })).exams,
    (await asha().service(memberReportService).reports({ student, classId })).reports,
  ];
  assert.deepEqual(seenByOffice, resultsOfSeven);
  // The students who are now in class 7 study what Nina studied there.
  assert.deepEqual(await subjectsOf(younger()), subjectsOfSeven);
  // When the office hides the session from students, they don't see its results any more.
  // `changed` says that the office switches the view of the students, and not that of the staff.
  const showSessionTo = (value: string) =>
    asha().service(sessionService).switchSession({ session: running.id, value, what: 'shown', changed: 'students' });
  await showSessionTo('staff');
  assert.deepEqual([await results(), await reports()], [[], []]);
  await showSessionTo('all');
  // All students have left last year's 7 B, so the office sees only the group of this year's 7 B.
  const groups = await groupsOf(asha());
  assert.equal(new Set(groups).size, groups.length);
  assert.ok(groups.includes('7 B') && !groups.includes(`7 B (${running.name})`));
  // Teachers also belong to the group of this year's class, and can still read those of earlier years. The first group
  // in the list is that of the staff.
  assert.deepEqual((await groupsOf(ravi())).slice(1), ['7 B', `7 B (${running.name})`, `7 B (${next.name})`]);
});

test('a student who was admitted for the next year has a class from its first day on, and is on its sheet', async () => {
  const year = Number(today().slice(0, 4));
  const sessions = ella().service(sessionService);
  const sessionOfYear = (inYear: number, name: string) => ({
    name,
    starts: `${inYear}-01-01`,
    ends: `${inYear}-12-31`,
  });
  const { id: first } = await sessions.addSession({ ...sessionOfYear(year, 'A'), copiedId: noCopy });
  await ella().service(classService).addClass(newClass);
  const { id: next } = await sessions.addSession({ ...sessionOfYear(year + 1, 'B'), copiedId: String(first) });
  const [place] = (await ella(String(next)).service(placeService).places({ counts: 'waiting' })).places;
  await admit(ella(String(next)), newStudent, place!);
  // The office can already write to the class.
  const sms = ella(String(next)).service(messageService);
  for (const [audience, to] of [['place', place!.id] as const, ['class', place!.classId] as const]) {
    await sms.send({ audience, text: `Welcome to the ${audience}`, to, class: '' });
    const { to: number, text } = readOutbox()[0]!;
    assert.deepEqual([number, text], [newStudent.phones, `Welcome to the ${audience}`]);
  }
  const asim = () => actAs(newStudent.phones);
  /** The attendance sheet of the class. The server finds the branch by the group, so `branch` is empty. */
  const sheet = async () => {
    const { key: group } = (await ella().service(chatService).groups()).groups.find(({ name }) => name === 'One')!;
    return ella().service(attendanceService).classSheet({ group, branch: '', type: orgTypes.school });
  };
  setClock(momentOf(`${year}-12-31`, '23:59'));
  assert.deepEqual([asim().account.className, (await sheet()).people], [null, []]);
  const shownTo = async () => (await sessions.sessions()).sessions.map(({ name, shown }) => `${name} ${shown}`);
  assert.deepEqual(await shownTo(), ['B nobody', 'A nobody']);
  setClock(momentOf(`${year + 1}-01-01`, '00:01'));
  // Otherwise nobody would find last year's results on this day.
  assert.deepEqual(await shownTo(), ['B nobody', 'A all']);
  assert.deepEqual([asim().account.className, await groupsOf(asim())], ['One', ['One']]);
  assert.deepEqual(
    (await sheet()).people.map(({ name }) => name),
    ['Asim Das'],
  );
});

test('a leave that goes on into the next year is shown on the sheets and in the lists of both sessions', async () => {
  const { next, running } = await findSessions();
  const goToDay = (day: string) => setClock(momentOf(day, '09:00'));
  const from = running.ends;
  // The leave ends on the third day of the next session, 3 April.
  const to = next.starts.replace('-01', '-03');
  goToDay(from);
  await nina().service(leaveService).addLeave({ from, to, reason: 'Wedding' });
  /** Whether Nina is on the attendance sheet of a class, and the leaves that the sheet shows. */
  const readSheet = async (name: string) => {
    const { key: group } = (await asha().service(chatService).groups()).groups.find(group => group.name === name)!;
    const { people, leaves } = await asha()
      .service(attendanceService)
      .classSheet({ group, branch: '', type: orgTypes.school });
    return [people.some(({ id }) => id === nina().account.member), leaves.map(one => [one.name, one.from, one.to])];
  };
  const onLeave = [true, [['Nina Paul', from, to]]];
  assert.deepEqual(await readSheet('7 B'), onLeave);
  await promote('7 B', running.id, '8 B', next.id);
  for (const [day, expected] of [
    [next.starts, onLeave],
    [to, onLeave],
    [to.replace('-03', '-04'), [true, []]],
  ] as const) {
    goToDay(day);
    assert.deepEqual(await readSheet('8 B'), expected, day);
  }
  for (const { id } of [running, next]) {
    const office = asha(id);
    const { people } = await office.service(profileService).search({ text: 'Nina', session: id });
    const { leaves } = await office.service(studentLeaveService).leaves({ student: people[0]!.key });
    assert.deepEqual(leaves, [{ days: `${from}@${to}`, reason: 'Wedding' }]);
  }
});

test('a student who still waits in last year’s class is found, counted and charged there until promoted', async () => {
  const { next, running } = await findSessions();
  const seven = await findSection('7 B', running.id);
  await promote('7 B', running.id, '8 B', next.id);
  // Zara comes to 7 B after the others have been promoted.
  const zara = { ...otherDetails, first: 'Zara', phones: '9000000031', admissionId: 'Z1' };
  await admit(asha(running.id), zara, seven);
  const home = () => asha().service(schoolHome).home({ day: '', session: noneChosen });
  const studentCount = (await home()).figures[0]!.students;
  setClock(momentOf(next.starts, '09:00'));
  /** What the office sees of Zara in the search and in last year's 7 B, and the figures on the home. */
  const readPages = async () => {
    const { waiting, figures } = await home();
    const { people } = await asha().service(profileService).search({ text: 'zara', session: '' });
    const { places } = await asha().service(placeService).places({ counts: 'waiting' });
    // Last year's section is listed only while students wait there.
    const lastYearsSection = places.find(({ id, earlier }) => earlier && id === seven.id);
    const place = lastYearsSection?.id;
    const students = place ? (await asha().service(peopleService).students({ place })).students : undefined;
    const withBalance = place ? (await asha().service(duesService).balances({ place })).students : undefined;
    return {
      foundIn: people[0]?.className,
      sectionStudents: students?.map(({ name }) => name),
      sectionBalances: withBalance?.map(({ name }) => name),
      sectionCount: lastYearsSection?.students,
      allStudents: figures[0]!.students,
      waiting,
    };
  };
  // Meera, Nina and Zara were in 7 B, and Kiran has finished the last class. Everybody else still waits in another one.
  const othersWaiting = studentCount! - 4;
  assert.deepEqual(await readPages(), {
    foundIn: `7 (${running.name})`,
    sectionStudents: ['Zara Das'],
    sectionBalances: ['Zara Das'],
    sectionCount: 1,
    allStudents: studentCount,
    waiting: othersWaiting + 1,
  });
  // Meera and Nina are in 8 B now, so an SMS to last year's 7 B is not for them.
  await asha().service(messageService).send({ audience: 'place', text: 'Who stays?', to: seven.id, class: '' });
  const numbers = readOutbox().flatMap(({ to, text }) => (text === 'Who stays?' ? [to] : []));
  assert.deepEqual(numbers, [zara.phones]);
  await promote('7 B', running.id, '8 B', next.id);
  assert.deepEqual(await readPages(), {
    foundIn: '8',
    sectionStudents: undefined,
    sectionBalances: undefined,
    sectionCount: undefined,
    allStudents: studentCount,
    waiting: othersWaiting,
  });
  // On pages with last year's session the office still sees the three students who were in the class.
  assert.equal((await asha(running.id).service(peopleService).students({ place: seven.id })).students.length, 3);
});

test('in the new year the home counts everybody as waiting but the students of the last class', async () => {
  const { next } = await findSessions();
  const readWaiting = async () => (await asha().service(schoolHome).home({ day: '', session: noneChosen })).waiting!;
  setClock(momentOf(next.starts, '09:00'));
  // Only Kiran has finished the last class.
  const waiting = await readWaiting();
  const setLevel = (wanted: string, where = 'true') => {
    const position = standardClasses.findIndex(([, label]) => label === wanted);
    const [level] = standardClasses[position]!;
    store.run(`update class set level = ?, position = ? where ${where}`, level, position);
  };
  // He has also finished it where other classes of the same year come later in the list.
  setLevel('Class 12 - Science', "name = '10'");
  setLevel('Class 12 - Arts', `name = '9' and academic_session = ${next.id}`);
  assert.equal(await readWaiting(), waiting);
  // In a nursery school all classes are below Class 1.
  setLevel('Less than 1');
  assert.equal(await readWaiting(), waiting + 1);
});

test('until a student is promoted, the office sees the same attendance as the parents', async () => {
  const { next, running } = await findSessions();
  const { memberKey: student, section: place } = nina().account;
  const seenByOffice = async () => {
    const profile = await asha().service(profileService).student({ student, place, role: roles.student, session: '' });
    return [profile.attendanceStarts, profile.attendance];
  };
  const seenByParents = async () => {
    const { starts, attendance } = (await nina().service(feedService).dashboard({ part: 'own' })).summary;
    return [starts, attendance];
  };
  const lastYears = await seenByParents();
  // Last year she was absent on some days.
  assert.match(lastYears[1]!, /A/);
  setClock(momentOf(next.starts, '07:30'));
  assert.deepEqual([await seenByOffice(), await seenByParents()], [lastYears, lastYears]);
  await promote('7 B', running.id, '8 B', next.id);
  const none = [next.starts, ''];
  assert.deepEqual([await seenByOffice(), await seenByParents()], [none, none]);
});

const instituteFile = readFileSync(new URL('./demo/institutes/greenfield.yaml', import.meta.url), 'utf8');
const examsOfNina = async () => (await nina().service(resultService).results()).exams.map(({ name }) => name);
/** The sheet of a class, as a teacher opens it for Nina's marks in the first subject. */
async function openSheet(teacher: ActingPerson, groupName: string) {
  const { key: group } = (await teacher.service(chatService).groups()).groups.find(({ name }) => name === groupName)!;
  const { exam, subjects, students } = await teacher
    .service(markService)
    .markedSubjects({ group, type: orgTypes.school, branch: '' });
  const { id: student, place } = students.find(({ name }) => name === 'Nina Paul')!;
  // The calls that save marks expect the students' section as `group`, not the group of the chat.
  const sheet = { group: place, exam: String(readExamText(exam)!.id), subject: subjects[0]!.id };
  return { ...sheet, ids: [student], records: [], absent: [false] };
}
test('marks that teachers finish after the end of the year are published for last year’s students', async () => {
  const { next, running } = await findSessions();
  const bothLines = '    teachers enter marks: yes\n    students see results: yes';
  /** Applies the institute's file with only one of these lines. */
  const letOnly = (line: 'teachers enter marks' | 'students see results') =>
    applyInstitute(instituteFile.replace(bothLines, `    ${line}: yes`));
  letOnly('teachers enter marks');
  await promote('7 B', running.id, '8 B', next.id);
  setClock(momentOf(next.starts, '09:00'));

  const marks = ravi().service(markService);
  const sheet = await openSheet(ravi(), `7 B (${running.name})`);
  await marks.addMarks({ ...sheet, marks: ['9'] });
  // On the first day of the year, the new classes have got the exam too. Somebody enters the mark there by mistake, and
  // clears it again.
  letOnly('teachers enter marks');
  const wrongSheet = await openSheet(asha(next.id), '8 B');
  const marksOfOffice = asha().service(markService);
  for (const mark of [9, noMark]) await marksOfOffice.addMarks({ ...wrongSheet, marks: [mark] });
  // Nina has a mark in the exam "First Term" now, but can't see it until the file publishes the results.
  assert.deepEqual(await examsOfNina(), ['Unit Test']);

  letOnly('students see results');
  assert.deepEqual(await examsOfNina(), ['First Term', 'Unit Test']);
  await assert.rejects(marks.addMarks({ ...sheet, marks: ['10'] }), {
    message: 'No Active Exam exists',
  });

  // The office withdraws them, and teachers correct a mark.
  letOnly('teachers enter marks');
  assert.deepEqual(await examsOfNina(), ['Unit Test']);
  await marks.addMarks({ ...sheet, marks: ['10'] });
  letOnly('students see results');
  assert.deepEqual(await examsOfNina(), ['First Term', 'Unit Test']);

  // A class can have only one exam that is open for marks. Here a later one is open without marks, so it is closed when
  // the first one is opened again.
  store.run(
    "insert into term_exam(class, name, theory, active) select class, 'Annual', 100, 1 from term_exam where id = ?",
    sheet.exam,
  );
  letOnly('teachers enter marks');
  await marks.addMarks({ ...sheet, marks: ['9'] });
});

const fileForNewExams = instituteFile.replaceAll('students see results: yes', 'students see results: no');
test('results that were published before the end of the year stay when the file is prepared for the next', async () => {
  const { next, running } = await findSessions();
  const lastYears = await examsOfNina();
  assert.ok(lastYears.length);
  // The office may write the file before it promotes the students, while last year's session still runs.
  await asha().service(sessionService).switchSession({ session: next.id, value: 'off', what: 'active', changed: '' });
  setClock(momentOf(next.starts, '09:00'));
  assert.match(applyInstitute(fileForNewExams).join(), /Students of 7 still see last year's results of Unit Test/);
  assert.deepEqual(await examsOfNina(), lastYears);
  await promote('7 B', running.id, '8 B', next.id);
  applyInstitute(`${fileForNewExams}\n`);
  assert.deepEqual(await examsOfNina(), lastYears);

  // Nina's father finds a mistake in them. So the office opens the exam for marks again, until the teacher has mended it.
  const line = '    teachers enter marks: yes\n';
  applyInstitute(fileForNewExams.replace(line, '').replace('  Unit Test:\n', `  Unit Test:\n${line}`));
  const sheet = await openSheet(ravi(), `7 B (${running.name})`);
  const enter = (mark: number) =>
    ravi()
      .service(markService)
      .addMarks({ ...sheet, marks: [mark] });
  await enter(7);
  const [result] = (await nina().service(resultService).results()).exams;
  assert.match(result!.subjects, /\b7:/);
  assert.deepEqual(await examsOfNina(), lastYears);
  // The entry of marks also ends when somebody has a mark in the new class by then.
  await asha()
    .service(markService)
    .addMarks({ ...(await openSheet(asha(), '8 B')), marks: [5] });
  applyInstitute(fileForNewExams);
  await assert.rejects(enter(8), { message: 'No Active Exam exists' });
  assert.deepEqual(await examsOfNina(), lastYears);
});
test('results that are published in the first days of a year can be withdrawn until the promotion, then they stay', async () => {
  const { next, running } = await findSessions();
  const lastYears = await examsOfNina();
  applyInstitute(fileForNewExams);
  await asha().service(sessionService).switchSession({ session: next.id, value: 'off', what: 'active', changed: '' });
  setClock(momentOf(next.starts, '09:00'));
  for (const [file, visible] of [
    [instituteFile, lastYears],
    [fileForNewExams, []],
    [instituteFile, lastYears],
  ] as const) {
    applyInstitute(file);
    assert.deepEqual(await examsOfNina(), visible);
  }
  await promote('7 B', running.id, '8 B', next.id);
  applyInstitute(fileForNewExams);
  assert.deepEqual(await examsOfNina(), lastYears);
});

test('students who are promoted after the first day of the year pay the prices that the file has by then', async () => {
  const { next, running } = await findSessions();
  // Nobody has switched the next session on, so last year's goes on until the new one has students.
  await asha().service(sessionService).switchSession({ session: next.id, value: 'off', what: 'active', changed: '' });
  setClock(momentOf(next.starts, '09:00'));
  applyInstitute(instituteFile.replace('Annual Fee: 3000', 'Annual Fee: 3500'));
  await promote('7 B', running.id, '8 B', next.id, true);
  const { fees } = await nina().service(feedService).dashboard({ part: 'own' });
  assert.deepEqual([fees!.at(-1)!.name, fees!.at(-1)!.amount], ['Annual Fee', '3500']);
});

test('students who still wait in last year’s class can be chosen for a bus, an assignment and an exam', async () => {
  const { next, running } = await findSessions();
  const lastYearsClass = `7 (${running.name})`;
  const { section } = nina().account;
  setClock(momentOf(next.starts, '07:00'));
  const busManager = actAs(demoPhones.mohan);
  const routes = busManager.service(routeService);
  const [route] = (await routes.routes()).routes;
  const assignments = ravi().service(assignmentService);
  const [subject] = (await ravi().service(courseService).subjects()).subjects;
  // Ravi teaches the subject to this year's class 7 and to those who still wait in last year's.
  assert.equal(subject!.classes, `7,${lastYearsClass}`);
  const exams = ravi().service(examService);
  const day = today();
  const times = { startDay: day, startTime: '10:00', endDay: day, endTime: '11:00', shuffle: false, instructions: '' };
  /** The students of last year's 7 B that are offered for a bus, for an assignment and for an exam. */
  async function offeredStudents() {
    const busPlace = (await routes.places()).places.find(({ name }) => name === `${lastYearsClass} - B`);
    const assignmentPlace = (await assignments.chaptersAndPlaces({ subject: subject!.key })).places.find(
      ({ name }) => name === `${lastYearsClass}-B`,
    );
    const { key: exam } = await exams.addExam({ ...times, title: 'Again', kind: 'practice' });
    const { key: schoolClass } = (await exams.classes({ exam })).classes.find(({ name }) => name === lastYearsClass)!;
    await exams.addPart({ exam, schoolClass, subject: subject!.key });
    // The exam's list of participants tells the two classes 7 apart too.
    assert.equal((await exams.classes({ exam })).parts[0]?.className, lastYearsClass);
    const examStudents = await exams.students({ exam, sections: '', subject: String(subject!.id), schoolClass });
    const lists = [
      busPlace && (await routes.students({ route: route!.id, place: busPlace.id })).students,
      assignmentPlace && (await assignments.students({ place: assignmentPlace.key })).students,
      examStudents.students.filter(student => student.section === section),
    ];
    return lists.map(list => list?.map(({ name }) => name).join());
  }
  const both = 'Meera Das,Nina Paul';
  assert.deepEqual(await offeredStudents(), [both, both, both]);
  await promote('7 B', running.id, '8 B', next.id);
  // Last year's section is empty now, so buses and assignments don't list it. Exams list class 7, but offer nobody.
  assert.deepEqual(await offeredStudents(), [undefined, undefined, '']);
});

test('a folder for one class is seen by the next students of that class from the first day of a year on', async () => {
  const { next, running } = await findSessions();
  const drive = () => asha().service(driveService);
  const { id } = await drive().addFolder({ name: 'Maps', access: 'classes', classes: [nina().account.class] });
  await promote('6 A', running.id, '7 A', next.id);
  await promote('7 B', running.id, '8 B', next.id);
  /** Whether each of these people sees the folder. */
  const seeFolder = (...people: ActingPerson[]) =>
    Promise.all(
      people.map(async who =>
        (await who.service(feedService).dashboard({ part: 'all' })).folders!.some(({ name }) => name === 'Maps'),
      ),
    );
  const classes = asha().service(classService);
  // Next year's class is still "7".
  await classes.renameClass({ schoolClass: nina().account.class, name: '7 Science' });
  assert.deepEqual(await seeFolder(younger(), nina()), [false, true]);
  setClock(momentOf(next.starts, '09:00'));
  assert.deepEqual(await seeFolder(younger(), nina()), [true, false]);
  // When the office edits the folder, this year's class is selected.
  assert.deepEqual((await drive().folder({ folder: id })).classes, [{ classes: younger().account.class }]);
  await classes.renameClass({ schoolClass: younger().account.class, name: 'Seven' });
  assert.deepEqual(await seeFolder(younger()), [true]);
  // A folder can still be renamed when its class doesn't exist this year. Because only the name is in `changed`, the call
  // saves neither the access nor the empty list of classes.
  const findTenth = (session: string) =>
    String(
      store.one<{ id: number }>("select id from class where name = '10' and academic_session = ?", Number(session))!.id,
    );
  const essays = await drive().addFolder({ name: 'Essays', access: 'classes', classes: [findTenth(running.id)] });
  // Kiran still waits in last year's class 10 to be promoted.
  const files = addUpload(asha(), { id: 'f1', module: 'DRVE' });
  await drive().addFiles({ folder: essays.id, ids: [], names: [], files });
  const { items } = await kiran().service(feedService).studentFeed({ after: 0 });
  assert.match(items[0]!.text, /Essays/);
  await classes.deleteClass({ schoolClass: findTenth(next.id) });
  await drive().changeFolder({ folder: essays.id, name: 'Letters', access: 'classes', classes: [], changed: 'name' });
});

test('in the holidays between two sessions the office works in the later one as soon as it has students', async () => {
  const { next, running } = await findSessions();
  const firstHoliday = next.starts;
  await addHolidaysBefore(next);
  const seven = await findSection('7 B');
  const home = () => asha().service(schoolHome).home({ day: '', session: noneChosen });
  const [before] = (await home()).figures;
  await promote('7 B', running.id, '8 B', next.id);
  setClock(momentOf(firstHoliday, '09:00'));
  // All students but those of 7 B still wait for their promotion, and Kiran, who has finished the last class.
  const stillWaiting = before!.students! - seven.students - 1;
  const { sessions: shown, waiting } = await home();
  assert.deepEqual([shown.find(({ current }) => current)?.id, waiting], [next.id, stillWaiting]);
  // When no session is chosen, the office gets the classes of the later one.
  assert.equal((await findSection('7 B')).id, (await findSection('7 B', next.id)).id);
  // There is no attendance in the holidays.
  const ownAttendance = ravi().service(attendanceService).ownAttendance();
  await assert.rejects(ownAttendance, { message: /^The session .* begins on 01/ });
  // Suggestions and visits from the holidays also belong to the later session.
  await nina().service(suggestionBox).addSuggestion({ title: 'Garden', text: 'Flowers', sender: '' });
  const suggestions = await asha(next.id)
    .service(suggestionService)
    .suggestions({ direction: 'first', anchor: noAnchor });
  assert.equal(suggestions.rows[0]?.title, 'Garden');
  const logins = asha(next.id).service(loginService);
  const { rows } = await logins.logins({ place: allPlaces, period: wholeSession });
  // In the row of a section, `idOrLastVisit` is the section's id. Of Nina's section, only she has used the app in the
  // holidays.
  assert.equal(rows.find(({ idOrLastVisit }) => idOrLastVisit === nina().account.section)?.active, 1);
  // Last year's class 10 still waits for promotion. Kiran's last visit was in June, before the session
  // that the office looks at, so he is reminded.
  const { id: student } = kiran().account;
  store.run('update visit set day = ? where account = ?', `${running.starts.slice(0, 4)}-06-15`, student);
  const places = [rows.find(row => row.class === `10 (${running.name})`)!.key];
  await logins.remind({ places, period: wholeSession, text: 'Have a look', sms: true });
  assert.ok(readOutbox().some(({ text, to }) => text === 'Have a look' && to === demoPhones.meera));
});

test('phones get a message when last year’s session ends, and when the next one gets its first student in the holidays', async () => {
  const { next, running } = await findSessions();
  const firstHoliday = next.starts;
  await addHolidaysBefore(next);
  // The first call only notes the day. The second one tells phones what has changed since then.
  setClock(momentOf(running.ends, '20:00'));
  await announceSessionsAtMidnight();
  const phone = openPhone(kiran());
  setClock(momentOf(firstHoliday, '00:01'));
  await announceSessionsAtMidnight();
  assert.deepEqual(phone.takeMessages(), [placesMessage]);
  await promote('7 B', running.id, '8 B', next.id);
  // The second promotion changes nothing for this phone: the next session is already the running one.
  await promote('6 A', running.id, '7 A', next.id);
  assert.deepEqual(phone.takeMessages(), [placesMessage]);
  phone.close();
});

test('until the students are promoted, whoever opens an attendance sheet reads what is missing, and who can do it', async () => {
  setClock(momentOf('2027-02-28', '12:00'));
  // Two teachers whom the test adds below: Ines for the class One of session A, Uma for its copy in session B.
  const ines = () => actAs('9000000022');
  const uma = () => actAs('9000000023');
  const sessionFrom = (year: number, name: string) => ({ name, starts: `${year}-04-01`, ends: `${year + 1}-03-31` });
  const sessions = ella().service(sessionService);
  const { id: sessionA } = await sessions.addSession({ ...sessionFrom(2026, 'A'), copiedId: noCopy });
  await ella().service(classService).addClass(newClass);
  const placeIn = async (session: number) =>
    (await ella(String(session)).service(placeService).places({ counts: 'waiting' })).places[0]!;
  const classOne = await placeIn(sessionA);
  await admit(ella(String(sessionA)), newStudent, classOne);
  const people = ella(String(sessionA)).service(peopleService);
  const chat = ella().service(chatService);
  const findGroup = async (who: ActingPerson, wanted: string) =>
    (await who.service(chatService).groups()).groups.find(({ name }) => name === wanted)!.key;
  /** Adds a colleague and makes her a teacher of a class by adding her to its chat group. */
  const addTeacher = async (first: string, phones: string, groupName: string) => {
    await people.addColleague({ first, last: 'Roy', phones, birth: '1990-02-03', gender: 'F', mail: '' });
    const group = await findGroup(ella(), groupName);
    const { colleagues } = await chat.colleagues({ branch: '', group, type: orgTypes.school });
    const colleague = colleagues.find(({ name }) => name.startsWith(first))!;
    await chat.addMember({ person: colleague.key, group });
  };
  await addTeacher('Ines', '9000000022', 'One');

  const readSheet = async (who: ActingPerson, name = 'One') => {
    const group = await findGroup(who, name);
    return (await who.service(attendanceService).classSheet({ group, branch: '', type: orgTypes.school })).people;
  };
  const staffSheet = async () => {
    const group = await findGroup(ella(), 'Staff');
    return ella().service(attendanceService).staffSheet({ group, branch: '', type: orgTypes.school });
  };
  // While there is no next session, nobody can be promoted.
  setClock(momentOf('2027-04-01', '07:30'));
  await assert.rejects(staffSheet(), { message: /^The session A has ended. Please add the next one/ });
  await assert.rejects(readSheet(ines()), { message: 'The session A has ended. Ella Brook can add the next one.' });
  setClock(momentOf('2027-02-28', '12:00'));
  const { id: sessionB } = await sessions.addSession({ ...sessionFrom(2027, 'B'), copiedId: String(sessionA) });
  // The copied class has the same teacher. But teachers see the groups of a session only once it has begun.
  assert.deepEqual(
    [await groupsOf(ella()), await groupsOf(ines())],
    [
      ['Staff', 'One', 'One (B)'],
      ['Staff', 'One'],
    ],
  );
  await addTeacher('Uma', '9000000023', 'One (B)');
  assert.deepEqual(await groupsOf(uma()), ['Staff']);

  setClock(momentOf('2027-03-31', '12:00'));
  assert.equal((await readSheet(ines())).length, 1);
  setClock(momentOf('2027-04-01', '08:00'));
  await assert.rejects(readSheet(ines()), { message: /^The session A has ended. Ella Brook can promote/ });
  await assert.rejects(readSheet(ella()), { message: /^The session A has ended. Please promote/ });
  const nextClassOne = await placeIn(sessionB);
  const places = {
    from: [classOne.id],
    fromClass: [classOne.classId],
    to: [nextClassOne.id],
    toClass: [nextClassOne.classId],
  };
  await sessions.promoteStudents({ ...places, target: String(sessionB), charges: false });
  for (const teacher of [ines(), uma()]) {
    assert.deepEqual(
      (await readSheet(teacher)).map(({ name }) => name),
      ['Asim Das'],
    );
  }
  // Ines keeps last year's class, where she can still enter marks. But nobody would read a message there.
  const allHaveLeft = { message: 'The session A has ended. All students have left this class.' };
  await assert.rejects(readSheet(ines(), 'One (A)'), allHaveLeft);
  const { id: lastYears } = (await ines().service(chatService).groups()).groups.find(({ name }) => name === 'One (A)')!;
  const none = [''];
  const others = { senders: none, senderNames: none, roles: none, files: none, devices: none, localIds: none };
  const message = { texts: ['Please collect your reports'], groups: [lastYears], groupName: '', ...others };
  const sent = ines()
    .service(chatService)
    .sendMessages({ ...message, addressees: none, addresseeNames: none });
  await assert.rejects(sent, allHaveLeft);
  assert.deepEqual(
    [await groupsOf(ella()), await groupsOf(ines())],
    [
      ['Staff', 'One'],
      ['Staff', 'One', 'One (A)'],
    ],
  );
});

test('the first section that a class gets takes over its students, its chat group and the messages there', async () => {
  const chat = asha().service(chatService);
  const groups = async () => (await chat.groups()).groups;
  const ten = (await groups()).find(({ name }) => name === '10')!;
  const classes = asha().service(classService);
  const classId = kiran().account.class!;
  const { id } = await classes.addSection({ name: 'A', schoolClass: classId });
  // A colleague has opened the form for a new student before the class got its section.
  const place = { id: `c${classId}`, classId };
  await admit(asha(), { ...otherDetails, first: 'Asim', phones: '9000000021', admissionId: '1' }, place);
  assert.equal(actAs('9000000021').account.section, String(id));
  await classes.addSection({ name: 'B', schoolClass: kiran().account.class });
  assert.equal(kiran().account.section, String(id));
  assert.deepEqual(await groupsOf(kiran()), ['10 A']);
  const after = await groups();
  assert.equal(after.find(({ id }) => id === ten.id)?.name, '10 A');
  assert.ok(after.some(({ name }) => name === '10 B') && !after.some(({ name }) => name === '10'));
  assert.ok((await kiran().service(chatService).newestMessages({ group: ten.key })).messages.length);
  // In the other branch the class still has no sections.
  assert.ok((await groupsOf(actAs(demoPhones.leela))).includes('10'));
});

test('a student who is moved to another section gets its push messages at once', async () => {
  const phone = openPhone(nina());
  await moveStudent('Nina Paul', '7 B', '8 A');
  assert.deepEqual(phone.takeMessages(), [placesMessage]);
  assert.deepEqual(await groupsOf(nina()), ['8 A']);
  // The phone has asked only for the topics of the old section, and gets those of the new one nevertheless.
  const students = { section: Number((await findSection('8 A')).id) };
  notify([topicOf(orgTypes.school, students)], 'summary');
  assert.deepEqual(phone.takeMessages(), ['data: summary\n\n']);
  phone.close();
});

test('parents whose app is open hear of a child at once, also when the office had mistyped their number', async t => {
  const phone = openPhone(nina());
  t.after(phone.close);
  const place = await findSection('7 B');
  // Nina's parents have another child admitted, but the office mistypes their number. So their phone hears nothing until
  // the office corrects it.
  const { key } = await admit(asha(), { ...newStudent, phones: '9000000029' }, place);
  assert.deepEqual(phone.takeMessages(), []);
  const details = { ...otherDetails, first: newStudent.first, phones: demoPhones.nina, role: roles.student };
  const places = { from: place.id, to: place.id };
  await asha()
    .service(peopleService)
    .changeDetails({ ...details, ...places, member: key, changed: 'phone' });
  assert.deepEqual(phone.takeMessages(), [placesMessage]);
  // For the next child, the office types the right number at once.
  await admit(asha(), { ...newStudent, first: 'Ines', phones: demoPhones.nina, admissionId: '2' }, place);
  assert.ok(phone.takeMessages().includes(placesMessage));
});

test('a student who is moved to another class can finish an exam of the old one, but can’t begin another', async () => {
  const exams = ravi().service(examService);
  const day = today();
  const form = { startDay: day, startTime: '10:00', endDay: day, endTime: '13:00', shuffle: false, instructions: '' };
  const addExam = async (title: string) => {
    const { key: exam } = await exams.addExam({ ...form, title, kind: 'practice' });
    const seven = (await exams.classes({ exam })).classes.find(({ name }) => name === '7')!;
    const [subject] = (await exams.subjects({ schoolClass: seven.key })).subjects;
    await exams.addPart({ exam, schoolClass: seven.key, subject: subject!.key });
    const { key: section } = await exams.addSection({ exam, name: 'Part A', remark: '', total: '' });
    const question = { parent: noStem, marks: '1', type: 'words', text: 'Why?', correct: -1, options: '[]', files: '' };
    await exams.addQuestion({ exam, section, ...question });
    await exams.publishExam({ exam, published: true });
    return exam;
  };
  const begunExam = await addExam('Begun');
  const otherExam = await addExam('Other');
  setClock(momentOf(day, '10:30'));
  await nina().service(sittingService).openPaper({ exam: begunExam, mode: 'sit', device: 'phone' });
  const findExam = async (exam: string) =>
    (await exams.exams({ published: true, month: `${day.slice(0, 7)}-01` })).exams.find(({ key }) => key === exam)!;
  // Both exams are for the same students. After the move Nina still counts among those of the exam that she has begun,
  // but not among those of the other one.
  const { students, places } = await findExam(otherExam);
  await moveStudent('Nina Paul', '7 B', '8 A');
  assert.equal((await findExam(begunExam)).students, students);
  const afterMove = await findExam(otherExam);
  assert.deepEqual([afterMove.students, afterMove.places], [students - 1, places]);
  const openPaper = (exam: string) => nina().service(sittingService).openPaper({ exam, mode: 'sit', device: 'phone' });
  await openPaper(begunExam);
  await assert.rejects(openPaper(otherExam), { name: 'Refused' });
});
