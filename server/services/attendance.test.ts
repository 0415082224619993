import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { activityCodes, commonCodes } from '../../contract/codes.ts';
import { dateText } from '../../contract/dates.ts';
import { absencesIn, lastAbsence, lessonsFromText, letterOn, monthFigures } from '../../contract/days.ts';
import { orgTypes, roles } from '../../contract/records.ts';
import {
  attendanceService,
  checkInService,
  readReport,
  subjectAttendanceService,
  toNotice,
} from '../../contract/services/attendance.ts';
import { chatService } from '../../contract/services/chat.ts';
import { enrolmentService } from '../../contract/services/enrolments.ts';
import { feedService } from '../../contract/services/feed.ts';
import { leaveService } from '../../contract/services/leave.ts';
import { plusDays, setClock, today } from '../domain/clock.ts';
import { store } from '../store/store.ts';
import { actAs, demoPhones, joinSecondBatch, openDemo, refused } from '../testing.ts';

const setTime = (time: string, day = today()) => setClock(Date.parse(`${day}T${time}+05:30`));
const setNoon = (day: string) => setTime('12:00', day);
// Each test begins at noon of 15 June 2026.
beforeEach(openDemo);

// Asha is the school's administrator, Ravi and Isha teach 7 B, and Meera is a student there.
const asha = () => actAs(demoPhones.asha);
const ravi = () => actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school);
const raviAtSummit = () => actAs(demoPhones.ravi, ({ type }) => type === orgTypes.coaching);
const isha = () => actAs(demoPhones.isha);
const meera = () => actAs(demoPhones.meera);
/** Finds the key of a group by its name. The group "7 B (2026-27)" of an earlier session is also found as "7 B". */
const groupKeyOf = async (who: ReturnType<typeof actAs>, wanted: string) =>
  (await who.service(chatService).groups()).groups.find(({ name }) => name?.replace(/ \(.*/, '') === wanted)!.key;
/** What all sheets send although the server ignores it. */
const ignoredFields = {
  records: [],
  days: [],
  absent: [],
  present: [],
  late: [],
  allHaveRecords: false,
  type: orgTypes.school,
  notify: true,
  /** The server reads this list, but most tests mark everybody by a tap. */
  untapped: [],
};
/** The same for the sheet of a class. */
const ignoredClassFields = {
  ...ignoredFields,
  ids: [],
  presentNames: [],
  lateNames: [],
  absentNames: [],
  className: '',
  absentCount: 0,
  presentCount: 0,
  lateCount: 0,
};
/** The same for the sheet of the staff. */
const ignoredStaffFields = { ...ignoredFields, ids: [], first: [], second: [], session: '' };
/** The news that somebody got about today's attendance. */
async function attendanceNews(who: ReturnType<typeof actAs>) {
  const feed = who.service(feedService);
  const { items } = await (who.account.role === roles.student ? feed.studentFeed : feed.staffFeed)({ after: 0 });
  return items
    .filter(({ title, text }) => title.startsWith('Attendance') && text.includes(dateText(today())))
    .map(({ text }) => text);
}

/**
 * Opens the sheet of 7 B. `save({ Meera: 'A' })` marks students by their first names. `letters()` returns today's
 * letters, each behind the student's initial: "MA NL" when Meera is absent and Nina late.
 */
async function openSheet(who = ravi()) {
  const server = who.service(attendanceService);
  const load = async () => server.classSheet({ group: await groupKeyOf(who, '7 B'), branch: 1, type: orgTypes.school });
  const { people, sessions } = await load();
  const { place, session, starts } = sessions[0]!;
  const idOf = (name: string) => people.find(row => row.name.startsWith(name))!.id;
  const save = (lettersByName: Record<string, string>, untappedNames: string[] = []) =>
    server.saveClassSheet({
      ...ignoredClassFields,
      // The server finds the group of the class by the id of the section.
      group: place,
      session,
      date: dateText(today()),
      marked: Object.keys(lettersByName).map(idOf),
      letters: Object.values(lettersByName),
      untapped: untappedNames.map(idOf),
    });
  /** Each person's initial with the letter of today, as the staff's sheet shows it. */
  const letters = async () =>
    (await load()).people.map(({ name, days }) => name[0] + letterOn(days, today(), starts, 'sheet')).join(' ');
  return { save, letters, load };
}

test('a save changes only the letters of its day, also from an old sheet, and an absence is told once', async () => {
  const first = await openSheet();
  const second = await openSheet(isha());
  const before = (await first.load()).people.map(({ days }) => days!);
  await first.save({ Meera: 'A', Nina: 'P' });
  await second.save({ Meera: 'A', Nina: 'L' });
  // Somebody saves the sheet in the same moment, and has tapped on nobody.
  await second.save({ Meera: 'P', Nina: 'P' }, ['Meera', 'Nina']);
  assert.equal(await first.letters(), 'MA NL');
  assert.deepEqual(await attendanceNews(meera()), [`Meera Das was absent on ${dateText(today())}.`]);
  // On the next day a colleague saves the sheet that was opened on 15 June.
  setNoon('2026-06-16');
  await second.save({ Meera: 'P', Nina: 'P' });
  // Back on 15 June, `letters` shows that the letters of that day are still the same.
  setNoon('2026-06-15');
  assert.equal(await first.letters(), 'MA NL');
  const after = (await first.load()).people.map(({ days }) => days!);
  // Each student has two new letters, those of 15 and 16 June.
  for (const [index, days] of after.entries()) {
    const daysBefore = before[index]!;
    assert.equal([...days].filter((letter, position) => letter !== daysBefore[position]).length, 2);
  }
  await first.save({ Meera: 'P' });
  assert.deepEqual(await attendanceNews(meera()), [`Meera Das was present on ${dateText(today())}.`]);
  await first.save({ Meera: 'L' });
  assert.deepEqual(await attendanceNews(meera()), [`Meera Das was late on ${dateText(today())}.`]);
});

test('the dashboard shows an absence on the right day, before and after the end of February', async () => {
  for (const day of ['2026-06-20', '2027-02-28', '2027-03-01', '2027-03-05']) {
    setNoon(day);
    const { save, letters } = await openSheet();
    await save({ Meera: 'A' });
    assert.match(await letters(), /^MA/);
    const { attendance: days, starts } = (await meera().service(feedService).dashboard({ part: 'own' })).summary;
    assert.equal(letterOn(days, day, starts!), 'A');
  }
});

test('in a session of a year and a day, the last day does not overwrite the first one', async () => {
  const { sessions } = await (await openSheet()).load();
  const { session, starts } = sessions[0]!;
  const lastDay = `${Number(starts!.slice(0, 4)) + 1}${starts!.slice(4)}`;
  store.run('update academic_session set ends = ? where id = ?', lastDay, session);
  setNoon(starts!);
  await (await openSheet()).save({ Meera: 'A' });
  setNoon(lastDay);
  const { save, letters, load } = await openSheet();
  await save({ Meera: 'L' });
  assert.match(await letters(), /^ML/);
  const { days } = (await load()).people.find(({ name }) => name === 'Meera Das')!;
  assert.equal(days![0], 'A');
});

test('a save for another class or day, with other letters, or by a colleague of another class is refused', async () => {
  const { save, load } = await openSheet();
  // "p" is a letter of the staff.
  await assert.rejects(save({ Meera: 'p' }), refused(commonCodes.notValid));
  const { sessions } = await load();
  const { place, session } = sessions[0]!;
  const sent = { ...ignoredClassFields, group: place, session, marked: [meera().account.member], letters: ['A'] };
  const service = ravi().service(attendanceService);
  await assert.rejects(
    service.saveClassSheet({ ...sent, date: '01-Jan-2020' }),
    refused(commonCodes.withReason),
    'the phone has a wrong date',
  );
  // Ravi doesn't teach class 10, whose `place` is "c6", and account 1 is Asha Rao's.
  await assert.rejects(
    service.saveClassSheet({ ...sent, group: 'c6', date: dateText(today()) }),
    refused(commonCodes.notAllowed),
  );
  await assert.rejects(
    service.saveClassSheet({ ...sent, marked: ['1'], date: dateText(today()) }),
    refused(commonCodes.notAllowed),
  );
  await assert.rejects(
    actAs(demoPhones.dev, ({ role }) => role === roles.staff)
      .service(attendanceService)
      .saveClassSheet({ ...sent, date: dateText(today()) }),
    refused(commonCodes.notAllowed),
    'a colleague who does not teach the class',
  );
  // The group of the new session has no students until somebody promotes them, and in the group of the previous session
  // no attendance can be taken any more.
  setNoon('2027-04-01');
  assert.deepEqual((await (await openSheet()).load()).people, []);
  const { groups } = await ravi().service(chatService).groups();
  const group = groups.find(({ name }) => name === '7 B (2026-27)')!.key;
  await assert.rejects(ravi().service(attendanceService).classSheet({ group, branch: 1, type: orgTypes.school }), {
    ...refused(commonCodes.withReason),
    message: /Asha Rao can promote/,
  });
  // Nobody is asked to promote students who have all left since the sheet was opened.
  store.run('update account set active = 0 where role = ?', roles.student);
  await assert.rejects(save({ Meera: 'A' }), { message: /All students have left this class/ });
});

test('the sheet shows who is on leave, and nobody can apply twice for the same day', async () => {
  const leave = meera().service(leaveService);
  const from = today();
  const to = plusDays(today(), 2);
  await leave.addLeave({ from, to, reason: 'Fever' });
  await assert.rejects(leave.addLeave({ from: to, to, reason: 'Fever' }), refused(activityCodes.leaveTaken));
  await assert.rejects(leave.addLeave({ from: to, to: from, reason: 'Fever' }), refused(commonCodes.notValid));
  // Students can't withdraw leave, so leave with a wrong year is refused.
  const aYearLater = '2027-06-17';
  await assert.rejects(leave.addLeave({ from: to, to: aYearLater, reason: 'Wedding' }), {
    ...refused(commonCodes.withReason),
    message: 'Please check the year of the last day: leave can last half a year at most',
  });
  // It is 15 June 2026: in this message, the first day is half a year ago, and the second is ten months from now.
  await assert.rejects(leave.addLeave({ from: '2025-06-20', to: '2025-06-20', reason: 'Wedding' }), {
    ...refused(commonCodes.withReason),
    message: 'Please check the year: leave can begin from 14-Dec-2025 to 11-Apr-2027',
  });
  assert.deepEqual((await leave.leaves()).leaves, [{ days: `${from}@${to}`, reason: 'Fever' }]);
  // A coaching institute has no sessions, but refuses a wrong year as well.
  const coached = actAs(demoPhones.lena, ({ type }) => type === orgTypes.coaching).service(leaveService);
  await assert.rejects(coached.addLeave({ from, to: aYearLater, reason: 'Fever' }), refused(commonCodes.withReason));
  await coached.addLeave({ from, to, reason: 'Fever' });
  const { leaves } = await (await openSheet()).load();
  assert.deepEqual(leaves, [{ id: meera().account.member, from, to, reason: 'Fever', name: 'Meera Das' }]);
});

test('leave can begin in one session and end in the next, but a wrong year is refused', async () => {
  const leave = meera().service(leaveService);
  const apply = (from: string, to: string) => leave.addLeave({ from, to, reason: 'Wedding' });
  // The session ends on 31 March 2027. Meera applies nine months before her leave, ten days before it, or during it, when
  // the next session has begun.
  for (const dayOfApplying of ['2026-06-15', '2027-03-20', '2027-04-02']) {
    setNoon(dayOfApplying);
    store.run('delete from leave');
    await apply('2027-03-30', '2027-04-03');
    await assert.rejects(apply('2027-04-04', '2028-04-05'), refused(commonCodes.withReason), 'ends a year too late');
    await assert.rejects(apply('2026-03-28', '2027-03-29'), refused(commonCodes.withReason), 'begins a year too early');
    await assert.rejects(apply('2028-03-30', '2028-04-03'), refused(commonCodes.withReason), 'both a year too late');
  }
  // It is 2 April 2027: these days are a year ago.
  await assert.rejects(apply('2026-03-30', '2026-04-03'), refused(commonCodes.withReason));
});

/** Isha checks in or out. The server ignores everything else that the page sends. */
const checkInOrOut = (direction: 'in' | 'out') =>
  isha().service(attendanceService).checkIn({
    starts: '',
    latest: '',
    ends: '',
    session: '',
    sessionStarts: '',
    sessionEnds: '',
    days: '',
    record: '',
    id: '',
    came: '',
    left: '',
    direction,
  });
const checkInRules = { latitude: '10', longitude: '20', range: 100, starts: '08:00', latest: '08:15', ends: '14:00' };

test('the times of coming and leaving decide whether a colleague was late or there for half a day', async () => {
  await asha().service(checkInService).saveCheckInRules(checkInRules);
  const lettersAfterComing = { 'on time': 'Q', late: 'F' };
  const lettersAfterLeaving = { 'whole day': 'p', 'whole day, late': 'P', 'first half': 'f', 'first half, late': 'F' };
  for (const [day, came, left, afterComing, afterLeaving] of [
    ['2026-06-16', '08:15', '14:00', 'on time', 'whole day'],
    ['2026-06-17', '08:16', '14:00', 'late', 'whole day, late'],
    ['2026-06-18', '08:00', '13:59', 'on time', 'first half'],
    ['2026-06-19', '09:00', '12:00', 'late', 'first half, late'],
  ] as const) {
    const letter = async () => {
      const { records, sessions } = await isha().service(attendanceService).ownAttendance();
      return letterOn(records[0]!.days, today(), sessions[0]!.starts, 'sheet');
    };
    setTime(came, day);
    await checkInOrOut('in');
    assert.equal(await letter(), lettersAfterComing[afterComing], `in at ${came}`);
    setTime(left, day);
    await checkInOrOut('out');
    assert.equal(await letter(), lettersAfterLeaving[afterLeaving], `${came} to ${left}`);
  }
});

test('a colleague checks in and out, and a letter that the office marks in between is kept', async () => {
  const own = isha().service(attendanceService);
  const id = isha().account.member;
  assert.deepEqual((await own.ownAttendance()).checkIn, []);
  await assert.rejects(checkInOrOut('in'), refused(commonCodes.notValid), 'the office has set no place and times yet');
  const settings = asha().service(checkInService);
  const refusedEntries = {
    'no latitude': { latitude: '' },
    'a time that does not exist': { ends: '24:10' },
    'staff are late before they can check in': { latest: '07:59' },
    'the day ends when staff begin to be late': { ends: '08:15' },
  };
  for (const [fault, entry] of Object.entries(refusedEntries)) {
    const call = settings.saveCheckInRules({ ...checkInRules, ...entry });
    await assert.rejects(call, refused(commonCodes.notValid), fault);
  }
  await settings.saveCheckInRules(checkInRules);

  setTime('08:05');
  await assert.rejects(checkInOrOut('out'), refused(commonCodes.withReason), 'she has not checked in');
  const office = asha().service(attendanceService);
  /**
   * Saves a letter for today: "A" absent, "f" there for the first half, "F" the same but late. `noticed` is the letter in
   * the notice that the office has unlocked the first half of her day.
   */
  const mark = (newLetter: string, noticed = 'f', untapped: string[] = []) =>
    office.saveStaffSheet({
      ...ignoredStaffFields,
      date: dateText(today()),
      marked: [id],
      letters: [newLetter],
      notices: [toNotice(id, 'first', noticed)],
      untapped,
    });
  const isToldOfMark = () => !!store.one("select 1 from feed_item where text like '%marked the first half%'");
  // The office marks her as absent before she comes. Her check-in corrects that.
  await mark('A', 'A');
  assert.ok(!isToldOfMark(), 'the half was unlocked, but got no tick');
  await mark('A');
  assert.ok(isToldOfMark());
  const presenceNews = async () => (await attendanceNews(isha())).filter(text => text.startsWith('Isha Nair was'));
  assert.deepEqual(await presenceNews(), ['Isha Nair was absent on 15-Jun-2026.']);
  assert.equal((await checkInOrOut('in')).time, '08:05');
  assert.deepEqual(await presenceNews(), ['Isha Nair was present on 15-Jun-2026.']);
  const { people, times, checksIn, sessions } = await office.staffSheet({
    group: await groupKeyOf(asha(), 'Staff'),
    branch: 1,
    type: orgTypes.school,
  });
  assert.deepEqual([checksIn, times], [true, [{ id, came: '08:05', left: null }]]);
  const letter = (days: string | null) => letterOn(days, today(), sessions[0]!.starts, 'sheet');
  assert.equal(letter(people.find(row => row.id === id)!.days), 'Q', 'she came on time and has not left yet');
  // No attendance is taken of administrators.
  assert.ok(!people.some(row => row.id === asha().account.member));
  // She has checked in while the office was saving its sheet, on which she had no letter yet.
  await mark('A', 'A', [id]);
  assert.equal(letter((await own.ownAttendance()).records[0]!.days), 'Q');
  // What the office marks after her check-in is kept, even if she checks in again.
  await mark('A');
  assert.equal((await checkInOrOut('in')).time, '08:05');
  assert.equal(letter((await own.ownAttendance()).records[0]!.days), 'A');
  // The office marks her as late for the first half. Once she checks out at the end, she was there for the whole day, but
  // still late: "P".
  await mark('F');
  setTime('14:05');
  assert.equal((await checkInOrOut('out')).time, '14:05');
  assert.equal((await checkInOrOut('out')).time, '14:05');
  const [row] = (await own.ownAttendance()).records;
  assert.deepEqual([letter(row!.days), row!.came, row!.left], ['P', '08:05', '14:05']);
  // The office corrects the day to a half. A second check-out, from an old screen, doesn't change that.
  await mark('f');
  assert.equal((await checkInOrOut('out')).time, '14:05');
  assert.equal(letter((await own.ownAttendance()).records[0]!.days), 'f');
});

test('in April the office and each colleague still count who was absent in March', async () => {
  await asha().service(checkInService).saveCheckInRules(checkInRules);
  const id = isha().account.member;
  const office = asha().service(attendanceService);
  const absence = { ...ignoredStaffFields, notices: [], marked: [id], letters: ['A'] };
  setNoon('2027-03-31');
  await office.saveStaffSheet({ ...absence, date: dateText(today()) });
  setNoon('2027-04-01');
  const { sessions } = await office.staffSheet({
    group: await groupKeyOf(asha(), 'Staff'),
    branch: 1,
    type: orgTypes.school,
  });
  const [running, previous] = sessions;
  assert.deepEqual([running?.starts, previous?.ends], ['2027-04-01', '2027-03-31']);
  const { rows } = await office.staffReport({ kind: 'days', session: previous!.session });
  const { before } = await isha().service(attendanceService).ownAttendance();
  for (const days of [readReport.days(rows).find(({ account }) => account === id)?.days, before[0]?.days])
    assert.equal(monthFigures('2027-03', [{ ...previous!, days: days! }]).absent, 1);
});

test('a coaching institute takes attendance for each subject, with new days every year', async () => {
  // The demo's own attendance could be of the same year.
  store.run('delete from batch_attendance');
  const teacher = raviAtSummit();
  const group = await groupKeyOf(teacher, 'Physics, morning batch');
  const { subjects } = await teacher.service(chatService).subjects({ group, type: orgTypes.coaching, toolRole: '' });
  const [physics, chemistry] = ['Physics', 'Chemistry'].map(name => subjects.find(one => one.name === name)!.id);
  // The teacher signs in again each time, because a sign-in doesn't last until the next of these days.
  const subjectAttendance = () => raviAtSummit().service(subjectAttendanceService);
  const load = (subject = physics) =>
    subjectAttendance().subjectSheet({ group, branch: '', subject, type: orgTypes.coaching });
  // The position of each day's letter. 29 February always has a letter of its own, at position 59. In years without
  // this day it is "X", as for every day without attendance.
  for (const [day, position] of [
    ['2026-12-31', 365],
    ['2027-03-01', 60],
    ['2027-12-31', 365],
  ] as const) {
    setNoon(day);
    const { people, sessions } = await load();
    const lena = people.find(({ name }) => name === 'Lena Voss')!;
    await subjectAttendance().saveSubjectSheet({
      ...ignoredClassFields,
      ...sessions[0]!,
      group: sessions[0]!.place,
      date: dateText(day),
      subject: physics,
      subjectName: '',
      marked: [lena.id],
      letters: ['A'],
    });
    const daysOf = async (subject = physics) => (await load(subject)).people.find(({ id }) => id === lena.id)!.days;
    assert.equal((await daysOf())![position], 'A');
    assert.equal((await daysOf())![59], 'X');
    assert.equal(await daysOf(chemistry), null);
  }
  // Lena's home shows the missed lessons of twelve months, of which the last is the present one. So in January 2027 it
  // begins with February 2026, and still shows December.
  for (const [day, lastMissed, starts, ends] of [
    ['2027-01-01', '12-31', '2026-02-01', '2027-01-31'],
    ['2027-03-02', '03-01', '2026-04-01', '2027-03-31'],
  ] as const) {
    setNoon(day);
    const { summary } = await actAs(demoPhones.lena).service(feedService).dashboard({ part: 'all' });
    assert.deepEqual([summary.starts, summary.ends], [starts, ends]);
    const missedLessons = lessonsFromText(summary.attendance, starts).map(({ subject, days }) => [
      subject,
      lastAbsence(days, starts, day),
      absencesIn(days, starts, '2026-12'),
    ]);
    assert.deepEqual(missedLessons, [['Physics', lastMissed, [31]]]);
  }
  // The teacher's sheet also has the letter of 31 December, but none for 1 January yet.
  setNoon('2027-01-01');
  const { people, sessions } = await load();
  const lettersOn = (day: string) => people.map(({ days }) => letterOn(days, day, sessions[0]!.starts));
  assert.deepEqual([lettersOn('2026-12-31').includes('A'), lettersOn('2027-01-01').includes('A')], [true, false]);
  // In the next year nothing is taken over for the same day.
  setNoon('2028-03-01');
  const lettersNextYear = (await load()).people.map(({ days }) => letterOn(days, '2028-03-01', '2028-01-01'));
  assert.ok(lettersNextYear.every(letter => letter === '' || letter === 'X'));
});

test('each batch of a course has its own attendance, and takes over the days of a batch that was left', async () => {
  store.run('delete from batch_attendance');
  const lena = actAs(demoPhones.lena);
  const { student, morning, enrolments } = await joinSecondBatch();
  /**
   * Opens the physics sheet of a batch. `lenasDays` are the days in June with attendance of hers, as `{ 15: 'A' }`, or
   * "none" when the sheet has no attendance of hers at all. `take` saves her letter of today.
   */
  const openPhysicsSheet = async (groupName: string) => {
    const group = await groupKeyOf(raviAtSummit(), groupName);
    const { subjects } = await raviAtSummit()
      .service(chatService)
      .subjects({ group, type: orgTypes.coaching, toolRole: '' });
    const subject = subjects.find(({ name }) => name === 'Physics')!.id;
    const subjectAttendance = raviAtSummit().service(subjectAttendanceService);
    const { people, sessions } = await subjectAttendance.subjectSheet({
      group,
      branch: '',
      subject,
      type: orgTypes.coaching,
    });
    const days = people.find(({ id }) => id === student)?.days;
    const lettersOfJune = [15, 16, 17].map(day => [day, letterOn(days, `2026-06-${day}`, '2026-01-01')] as const);
    return {
      lenasDays: days ? Object.fromEntries(lettersOfJune.filter(([, letter]) => letter !== 'X')) : 'none',
      take: (letter: string) =>
        subjectAttendance.saveSubjectSheet({
          ...ignoredClassFields,
          ...sessions[0]!,
          group: sessions[0]!.place,
          date: dateText(today()),
          subject,
          subjectName: '',
          marked: [student],
          letters: [letter],
        }),
    };
  };
  // The names of the chat groups through which Ravi opens the sheets of Lena's two batches.
  const morningGroup = 'Physics, morning batch';
  const lateGroup = 'Science 11 Late';
  const take = async (groupName: string, letter: string) => (await openPhysicsSheet(groupName)).take(letter);
  const lenasDays = async () => ({
    morning: (await openPhysicsSheet(morningGroup)).lenasDays,
    late: (await openPhysicsSheet(lateGroup)).lenasDays,
  });

  setNoon('2026-06-15');
  await take(morningGroup, 'A');
  assert.deepEqual(await lenasDays(), { morning: { 15: 'A' }, late: 'none' });
  await take(lateGroup, 'L');
  assert.deepEqual(await lenasDays(), { morning: { 15: 'A' }, late: { 15: 'L' } });
  assert.deepEqual((await attendanceNews(lena)).sort(), [
    'Lena Voss was absent in Physics (Science 11 - Morning) on 15-Jun-2026.',
    'Lena Voss was late in Physics (Science 11 - Late) on 15-Jun-2026.',
  ]);
  setNoon('2026-06-16');
  await take(morningGroup, 'A');
  setNoon('2026-06-17');
  await take(morningGroup, 'A');

  const { id } = enrolments.find(({ batchId }) => batchId === morning)!;
  const office = actAs(demoPhones.omar).service(enrolmentService);
  await office.changeEnrolment({ enrolment: id, student, batch: morning, change: 'leave' });
  // The sheet of the late batch takes over the absence of 16 June, but not that of today.
  assert.deepEqual(await lenasDays(), { morning: 'none', late: { 15: 'L', 16: 'A' } });
  // Her own home shows each absence only with the batch in which she missed the lesson.
  const { summary } = await lena.service(feedService).dashboard({ part: 'all' });
  assert.deepEqual(
    lessonsFromText(summary.attendance, summary.starts!).map(({ subject, days }) => [
      subject,
      absencesIn(days, summary.starts!, '2026-06'),
    ]),
    [
      ['Physics (Science 11 - Morning)', [15, 16, 17]],
      ['Physics (Science 11 - Late)', []],
    ],
  );
});
