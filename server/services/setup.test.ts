import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { activityCodes, commonCodes } from '../../contract/codes.ts';
import { roles } from '../../contract/records.ts';
import { accessText, tokenOf } from '../../contract/rights.ts';
import { calendarService } from '../../contract/services/calendar.ts';
import { chatService } from '../../contract/services/chat.ts';
import { classService, sectionService, standardClasses, standardClassOf } from '../../contract/services/classes.ts';
import { driveService } from '../../contract/services/drive.ts';
import { feedService, newsKind } from '../../contract/services/feed.ts';
import { counterService, duesService } from '../../contract/services/fees.ts';
import { noneChosen, schoolHome } from '../../contract/services/home.ts';
import { allPlaces, loginService } from '../../contract/services/logins.ts';
import { cycleKind, meetingService } from '../../contract/services/meetings.ts';
import { messageService } from '../../contract/services/messages.ts';
import { peopleService, placeService, profileService } from '../../contract/services/people.ts';
import { noCopy, sessionService } from '../../contract/services/sessions.ts';
import { plusDays, today } from '../domain/clock.ts';
import { isFileUsed } from '../domain/files.ts';
import { readOutbox } from '../domain/outbox.ts';
import { signedKey } from '../domain/secrets.ts';
import { store } from '../store/store.ts';
import { type ActingPerson, actAs, addUpload, demoPhones, openDemo, refused } from '../testing.ts';

beforeEach(openDemo);
/** The administrator of Greenfield School. */
const asha = () => actAs(demoPhones.asha);
/** A student of class 7 B at Greenfield School. */
const meera = () => actAs(demoPhones.meera);
/** Acts as a person who has chosen another academic session than the running one. */
const actInSession = (phone: string, session: string) => actAs(phone, undefined, { session });
const year = Number(today().slice(0, 4));
/** What the form for a new class sends. Level 2 stands for "Class 1" in `standardClasses`. */
const classOne = { name: 'One', level: 2 };
/** Asha uploads a file, "Rivers.pdf". */
const uploadRivers = () => addUpload(asha(), { id: 'f1', module: 'DRVE', name: 'Rivers.pdf', type: '', size: 10 });
/** The file for the call that adds it to a folder. The server reads only `files`, with the file's id, name and size. */
const riversFile = { ids: ['f1'], names: [], files: 'f1@Rivers.pdf@10@,' };

test('a new school adds its first session with classes, and copies them into the next one', async () => {
  // Ella Brook is the administrator of a school that has only just been added.
  const ella = actAs(demoPhones.ella);
  const sessions = ella.service(sessionService);
  const classes = ella.service(classService);
  const sections = ella.service(sectionService);
  await assert.rejects(classes.addClass(classOne), {
    ...refused(commonCodes.withReason),
    message: 'Add a session first',
  });
  const first = { name: 'First', starts: `${year}-01-01`, ends: `${year}-12-31`, copiedId: noCopy };
  await sessions.addSession(first);
  const { id: firstClass } = await classes.addClass(classOne);
  await classes.addSection({ name: 'A', schoolClass: firstClass });
  await classes.addSubject({ name: 'English', schoolClass: firstClass });
  await assert.rejects(classes.addClass({ ...classOne, name: 'one ' }), refused(activityCodes.duplicate));

  const next = { name: 'Next', starts: `${year + 1}-01-01`, ends: `${year + 1}-12-31` };
  const { id, active } = (await sessions.sessions()).sessions[0]!;
  assert.equal(active, true);
  for (const [change, code] of [
    [{ starts: `${year}-12-31` }, activityCodes.sessionsOverlap],
    [{ ends: next.starts }, activityCodes.endsTooSoon],
    [{ ends: `${year + 2}-01-03` }, activityCodes.sessionTooLong],
    [{ name: 'first' }, activityCodes.duplicate],
    [{ ends: 'soon' }, commonCodes.notValid],
  ] as const)
    await assert.rejects(
      sessions.addSession({ ...next, copiedId: id, ...change }),
      refused(code),
      JSON.stringify(change),
    );
  const { id: session } = await sessions.addSession({ ...next, copiedId: id });
  const inNextSession = actInSession(demoPhones.ella, String(session));
  const [copied] = (await inNextSession.service(classService).classes({ list: 'names' })).classes;
  assert.equal(copied?.name, 'One');
  assert.notEqual(copied?.id, String(firstClass));
  assert.equal((await sections.sections({ schoolClass: copied?.id })).sections[0]?.name, 'A');
  assert.equal((await classes.subjects({ schoolClass: copied?.id })).subjects[0]?.name, 'English');
  const runningSession = async () =>
    (await ella.service(schoolHome).home({ day: '', session: noneChosen })).sessions.find(({ current }) => current)
      ?.name;
  assert.equal(await runningSession(), 'First');
  // A session that somebody switches off by mistake is still the running one as long as its days last.
  await sessions.switchSession({ session: id, value: 'off', what: 'active' });
  assert.equal(await runningSession(), 'First');
});

test('a new school that has begun with a session of another year works in this year’s as soon as there is one', async () => {
  const ella = actAs(demoPhones.ella);
  const sessions = ella.service(sessionService);
  const runningSession = async () =>
    (await ella.service(schoolHome).home({ day: '', session: noneChosen })).sessions.find(({ current }) => current)
      ?.name;
  const sessionOf = (year: number) => ({ name: `${year}`, starts: `${year}-01-01`, ends: `${year}-12-31` });
  await sessions.addSession({ ...sessionOf(year - 1), copiedId: noCopy });
  // The year is mistyped at first.
  const { id } = await sessions.addSession({ ...sessionOf(year + 1), copiedId: noCopy });
  assert.equal(await runningSession(), `${year - 1}`);
  await sessions.changeSession({ ...sessionOf(year), session: String(id), changed: '' });
  assert.equal(await runningSession(), `${year}`);
});

test('a class whose name was mistyped gets its standard class with the right name', async () => {
  const ella = actAs(demoPhones.ella);
  const classes = ella.service(classService);
  const session = { name: 'A', starts: `${year}-01-01`, ends: `${year}-12-31`, copiedId: noCopy };
  await ella.service(sessionService).addSession(session);
  // The form proposes "Less than 1" for a name that it doesn't understand.
  const add = (name: string, level = standardClassOf(name)) => classes.addClass({ name, level });
  const { id: seventh } = await add('Sevnth');
  const { id: lotus } = await add('Lotus', standardClassOf('Class 3'));
  await add('Class 5');
  const namesInOrder = async () => (await classes.classes({ list: 'names' })).classes.map(({ name }) => name);
  assert.deepEqual(await namesInOrder(), ['Sevnth', 'Lotus', 'Class 5']);
  await classes.renameClass({ schoolClass: seventh, name: 'Seventh' });
  // The office has chosen this standard class itself.
  await classes.renameClass({ schoolClass: lotus, name: 'Lotus 9' });
  assert.deepEqual(await namesInOrder(), ['Lotus 9', 'Class 5', 'Seventh']);
  // It has also chosen "Less than 1" for a class whose name has a number.
  const juniors = [];
  for (const name of ['Junior 1', 'Nursery']) juniors.push(await add(name, standardClassOf('Nursery')));
  await classes.renameClass({ schoolClass: juniors[0]!.id, name: 'Junior I' });
  assert.deepEqual((await namesInOrder()).slice(0, 2), ['Junior I', 'Nursery']);
  for (const { id } of juniors) await classes.deleteClass({ schoolClass: id });
  // This name says nothing about the standard class.
  await classes.renameClass({ schoolClass: seventh, name: 'Rose' });
  assert.deepEqual(await namesInOrder(), ['Lotus 9', 'Class 5', 'Rose']);
});

test('the chat lists new classes in the same order as the office', async () => {
  const ella = actAs(demoPhones.ella);
  const session = { name: 'A', starts: `${year}-01-01`, ends: `${year}-12-31`, copiedId: noCopy };
  await ella.service(sessionService).addSession(session);
  const names = ['Nursery', 'LKG', 'UKG', '1'];
  for (const name of names) await ella.service(classService).addClass({ name, level: standardClassOf(name) });
  const { groups } = await ella.service(chatService).groups();
  assert.deepEqual(
    groups.map(({ name }) => name),
    ['Staff', ...names],
  );
});

test('the standard class of a new class is guessed from its name', () => {
  const levelOf = (wanted: string) => standardClasses.find(([, label]) => label === wanted)![0];
  // The name of the new class, and the standard class that is guessed.
  for (const [name, label] of [
    ['7', 'Class 7'],
    ['VII', 'Class 7'],
    ['Grade 7th', 'Class 7'],
    ['Class One', 'Class 1'],
    ['XI Commerce', 'Class 11 - Commerce'],
    ['12', 'Class 12'],
    ['VIIth B', 'Class 7'],
    ['UKG 2', 'Less than 1'],
    ['KG1', 'Less than 1'],
    ['K.G. II', 'Less than 1'],
    ['PP2', 'Less than 1'],
    ['Balvatika 3', 'Less than 1'],
    ['Chess', 'Less than 1'],
  ] as const)
    assert.equal(standardClassOf(name), levelOf(label), name);
});

test('a new school can charge a fee to its first student', async () => {
  const ella = actAs(demoPhones.ella);
  await ella
    .service(sessionService)
    .addSession({ name: 'A', starts: `${year}-01-01`, ends: `${year}-12-31`, copiedId: noCopy });
  const { id } = await ella.service(classService).addClass(classOne);
  const { key: student } = await ella.service(peopleService).admitStudent({
    first: 'Asim',
    last: 'Das',
    phones: '9000000021',
    gender: 'M',
    birth: '2018-05-04',
    fee: true,
    admissionId: '1',
    // The place of a class without sections.
    place: `c${id}`,
    classId: id,
    day: '',
    mother: '',
    father: '',
    address: '',
    mail: '',
  });
  const counter = ella.service(counterService);
  const component = (await counter.feeKinds()).kinds.find(({ name }) => name === 'Books')!;
  await counter.addCharge({
    student,
    names: ['Books'],
    kinds: [component.key],
    days: [`${year}-02-01`],
    amounts: ['300'],
    types: ['debit'],
    notes: [''],
    classId: id,
    // The server ignores these three.
    billed: false,
    draft: true,
    none: [],
  });
  assert.deepEqual(
    (await ella.service(duesService).dues()).students.map(({ name, balance }) => [name, balance]),
    [['Asim Das', '300']],
  );
});

test('a head branch without sections of its own counts as an office as soon as another branch has students', async () => {
  const ella = actAs(demoPhones.ella);
  const isOffice = async () => (await ella.service(schoolHome).home({ day: '', session: noneChosen })).isOffice;
  assert.equal(await isOffice(), false);
  const { organisation } = ella.account;
  const branch = store.add('branch', { organisation: Number(organisation), name: 'North', head: 0 });
  // A student in the other branch.
  store.run("insert into account(person, branch, role, since) select min(id), ?, 'S', 0 from person", branch);
  assert.equal(await isOffice(), true);
  await ella
    .service(sessionService)
    .addSession({ name: 'A', starts: `${year}-01-01`, ends: `${year}-12-31`, copiedId: noCopy });
  const { id } = await ella.service(classService).addClass(classOne);
  await ella.service(classService).addSection({ name: 'A', schoolClass: id });
  assert.equal(await isOffice(), false);
});

test('a class or section can’t be deleted while any other record uses it', async () => {
  const classes = asha().service(classService);
  const { account } = meera();
  await assert.rejects(classes.deleteClass({ schoolClass: account.class }), refused(activityCodes.inUse));
  await assert.rejects(classes.deleteSection({ section: account.section }), refused(activityCodes.inUse));
  const { id } = await classes.addClass({ ...classOne, name: 'Robotics' });
  const { id: subject } = await classes.addSubject({ name: 'Motors', schoolClass: id });
  // Neither a subject of the learning module nor an empty chat group keeps a class from being deleted.
  store.run('insert into subject_class(learning_subject, class) select min(id), ? from learning_subject', id);
  // Branch 1 is Greenfield School, and "S" marks the chat group of a class.
  const group = store.insert("insert into chat_group(branch, kind, class) values (1, 'S', ?)", id);
  store.addWithoutId('chat_member', { chat_group: group, account: actAs(demoPhones.isha).account.id });
  const { groups, subjects } = await classes.overview({ schoolClass: id });
  assert.deepEqual([groups.at(-1)!.teachers, subjects.map(({ name }) => name)], ['Isha Nair', ['Motors']]);
  const message = store.insert(
    "insert into chat_message(chat_group, sender, role, text, files, time) values (?, ?, 'A', 'Hello', '', 0)",
    group,
    asha().account.id,
  );
  await assert.rejects(classes.deleteClass({ schoolClass: id }), refused(activityCodes.inUse));
  await asha()
    .service(chatService)
    .deleteMessages({ messages: [signedKey('chat message', message)] });
  await classes.deleteClass({ schoolClass: id });
  // A colleague whose list still shows the subject of the deleted class may try to delete it.
  await assert.rejects(classes.deleteSubject({ subject }), {
    ...refused(commonCodes.notAllowed),
    message: /not there any more/,
  });
});

test('students keep their class when somebody switches off the running session', async () => {
  const sessions = asha().service(sessionService);
  const { account } = meera();
  // The list begins with next year's session.
  const [, running, lastYears] = (await sessions.sessions()).sessions;
  // Last year Meera was in 7 A. She must not fall back into it now.
  store.run(
    `insert into enrolment(account, academic_session, class, section)
     select ?, ?, class, id from section where class = ? and branch = ? and name = 'A'`,
    account.id,
    lastYears!.id,
    account.class,
    account.branch,
  );
  await sessions.switchSession({ session: running!.id, value: 'off', what: 'active' });
  assert.equal(meera().account.section, account.section);
});

test('attendance stays with its dates when the first day of a session is changed', async () => {
  const sessions = asha().service(sessionService);
  const before = (await meera().service(feedService).dashboard({ part: 'own' })).summary;
  const { id, name, ends } = (await sessions.sessions()).sessions.find(({ starts }) => starts === before.starts)!;
  await sessions.changeSession({ session: id, name, starts: plusDays(before.starts!, 10), ends });
  const after = (await meera().service(feedService).dashboard({ part: 'own' })).summary;
  // The attendance text has a letter for each day of a year. The session now begins ten days later, so the letters of
  // its former first ten days are at the end. "X" stands for a day without attendance.
  const lettersBefore = before.attendance.padEnd(366, 'X');
  assert.equal(after.attendance, lettersBefore.slice(10) + lettersBefore.slice(0, 10));
});

test('a holiday is shown and announced only to its audience: in the calendar, in the feed and by SMS', async () => {
  const calendar = asha().service(calendarService);
  const calendarOf = async (who: ActingPerson) =>
    (await who.service(feedService).dashboard({ part: 'calendar' })).calendar!.map(({ name }) => name);
  const tomorrow = plusDays(today(), 1);
  const span = { starts: tomorrow, ends: tomorrow };
  const entry = { ...span, name: 'Kite day', type: 'holiday', reach: 'branch', audience: 'students' };
  const startsAfterEnd = { ...entry, starts: '2999-01-01' };
  await assert.rejects(calendar.addEntry(startsAfterEnd), refused(commonCodes.notValid));
  const { id } = await calendar.addEntry(entry);
  assert.ok((await calendarOf(meera())).includes('Kite day'));
  assert.ok(!(await calendarOf(actAs(demoPhones.ravi))).includes('Kite day'));
  const [news] = (await meera().service(feedService).studentFeed({ after: 0 })).items;
  assert.match(news!.text, /^Holiday: Kite day, \d\d-\w{3}-\d{4}$/);
  await calendar.announceEntry({ ...entry, confirmed: true });
  const sent = readOutbox().filter(({ text }) => text.includes('Kite day'));
  assert.ok(sent.some(({ to }) => to === demoPhones.meera) && !sent.some(({ to }) => to === demoPhones.ravi));
  // A family can have children in two branches of a school, and only one of them has a holiday.
  assert.match(sent[0]!.text, /^Main, Greenfield School: Holiday: Kite day/);
  // The holiday turns out to be for the staff alone, so the students have to come.
  await calendar.changeEntry({ entry: id, ...entry, audience: 'staff', changed: 'audience' });
  assert.ok(!(await calendarOf(meera())).includes('Kite day'));
  const [correction] = (await meera().service(feedService).studentFeed({ after: 0 })).items;
  assert.match(correction!.text, /^Not for you any more: Holiday: Kite day/);
  const ravi = actAs(demoPhones.ravi);
  const [newsOfStaff] = (await ravi.service(feedService).staffFeed({ after: 0 })).items;
  assert.match(newsOfStaff!.text, /^Changed: Holiday: Kite day/);
  await calendar.deleteEntry({ entry: id });
  assert.ok(!(await calendarOf(ravi)).includes('Kite day'));
});

test('a file whose sender has left, or no longer manages the drive, can be removed by colleagues who do', async () => {
  const isha = actAs(demoPhones.isha);
  const setRights = (access: string | null) => store.change('account', { id: isha.account.id }, { access });
  const managesDrive = accessText([tokenOf('drive')]);
  setRights(managesDrive);
  const { id, key } = await asha().service(driveService).addFolder({ name: 'Maps', access: 'everybody', classes: [] });
  const files = addUpload(isha, { id: 'f2', module: 'DRVE' });
  await isha.service(driveService).addFiles({ folder: id, ids: [], names: [], files });
  const read = async (reader: ActingPerson) => (await reader.service(feedService).folder({ folder: key })).files[0];
  assert.equal((await read(asha()))!.mayRemove, false);
  setRights(null);
  assert.equal((await read(asha()))!.mayRemove, true);
  setRights(managesDrive);
  await asha().service(peopleService).endMember({ member: isha.account.member, ends: true, role: roles.staff });
  // Students read the file, and can't remove it.
  assert.equal((await read(meera()))!.mayRemove, false);
  const { key: file } = (await read(asha()))!;
  await asha().service(driveService).removeFile({ file });
  assert.equal(await read(asha()), undefined);
});

test('students see a folder only if it is for their class, and staff only with the right for the drive', async () => {
  const drive = asha().service(driveService);
  const folders = async (who: ActingPerson) =>
    (await who.service(feedService).dashboard({ part: 'all' })).folders!.map(({ name }) => name);
  await assert.rejects(
    drive.addFolder({ name: 'Maps', access: 'classes', classes: [] }),
    refused(commonCodes.chooseOne),
  );
  const classes = [meera().account.class];
  const { id } = await drive.addFolder({ name: 'Maps', access: 'classes', classes });
  await assert.rejects(
    drive.addFolder({ name: 'maps', access: 'everybody', classes: [] }),
    refused(activityCodes.duplicate),
  );
  /** A student of another class. */
  const dev = () => actAs(demoPhones.dev, ({ role }) => role === roles.student);
  assert.ok((await folders(meera())).includes('Maps'));
  assert.ok(!(await folders(dev())).includes('Maps'));
  const isha = () => actAs(demoPhones.isha);
  assert.ok(!(await folders(isha())).includes('Maps'));
  store.change('account', { id: isha().account.id }, { access: accessText([tokenOf('drive')]) });
  assert.ok((await folders(isha())).includes('Maps'));
  const addFile = () => drive.addFiles({ folder: id, ...riversFile });
  // People can only add files that they have uploaded themselves.
  await assert.rejects(addFile(), refused(commonCodes.notValid));
  uploadRivers();
  await addFile();
  // The reply was lost, so Asha saves the file again. The folder has it only once.
  await addFile();
  const newestNews = async (who = meera()) => (await who.service(feedService).studentFeed({ after: 0 })).items[0]!.text;
  assert.match(await newestNews(), /Maps/);
  // As long as the person who has added a file manages the drive, nobody else can remove it.
  const filesOf = async (who: ActingPerson) =>
    (await who.service(feedService).folder({ folder: signedKey('folder', id) })).files;
  const [file, ...others] = await filesOf(isha());
  assert.deepEqual([file?.mayRemove, others], [false, []]);
  await assert.rejects(isha().service(driveService).removeFile({ file: file!.key }), refused(commonCodes.notAllowed));
  assert.equal((await filesOf(asha()))[0]?.mayRemove, true);
  await drive.removeFile({ file: file!.key });
  assert.deepEqual(await filesOf(asha()), []);
  // The file was also attached to the news about it, where nobody can open it any more either.
  assert.doesNotMatch(await newestNews(), /Maps/);
  assert.ok(!isFileUsed({ id: 'f1' }));
  // The demo's folder "Mathematics" lies inside a folder for class 7. So only students of class 7 hear of its new files.
  const inner = store.one<{ id: number }>("select id from drive_folder where name = 'Mathematics'")!;
  uploadRivers();
  await drive.addFiles({ folder: inner.id, ...riversFile });
  assert.match(await newestNews(), /Mathematics/);
  assert.doesNotMatch(await newestNews(dev()), /Mathematics/);
  // The office makes the outer folder one for the staff. Then no student can open the file from the feed either.
  const outer = store.one<{ id: number; name: string }>(
    'select id, name from drive_folder where id = (select parent from drive_folder where id = ?)',
    inner.id,
  )!;
  await drive.changeFolder({ folder: outer.id, name: outer.name, access: 'staff', classes: [], changed: 'access' });
  assert.doesNotMatch(await newestNews(), /Mathematics/);
  const [newsOfStaff] = (await isha().service(feedService).staffFeed({ after: 0 })).items;
  assert.match(newsOfStaff!.text, /Mathematics/);
  await drive.changeFolder({ folder: id, name: 'Atlas', access: 'staff', classes });
  assert.ok(!(await folders(meera())).includes('Atlas'));
  assert.deepEqual(await drive.folder({ folder: id }), {
    folders: [{ name: 'Atlas', access: 'staff' }],
    classes: [],
    errorCode: null,
  });
});

test('a student of two courses sees the folders of both', async () => {
  const drive = actAs(demoPhones.omar).service(driveService);
  const lena = actAs(demoPhones.lena);
  const joined = store.one<{ id: number; class: number }>(
    `select s.id, s.class from section s join class c on c.id = s.class where c.name = 'Foundation'`,
  )!;
  store.addWithoutId('enrolment', { account: Number(lena.account.id), class: joined.class, section: joined.id });
  for (const [name, course] of Object.entries({ Maps: lena.account.class, Essays: String(joined.class) }))
    await drive.addFolder({ name, access: 'classes', classes: [course] });
  const { folders } = await lena.service(feedService).dashboard({ part: 'all' });
  assert.deepEqual(
    folders!.map(({ name }) => name).filter(name => /Maps|Essays/.test(name)),
    ['Essays', 'Maps'],
  );
});

test('homework and files for a class reach its students in this branch, but not those in another branch', async () => {
  /** The administrator of the other branch. */
  const leela = actAs(demoPhones.leela);
  const { places } = await leela.service(placeService).places({ counts: 'waiting' });
  /** Meera's brother, who uses the same phone number. The homework is given to his class, 10. */
  const kiran = () => actAs(demoPhones.meera, ({ className }) => className === '10');
  /** Students of the same two classes in the other branch. */
  const otherStudents = await Promise.all(
    [kiran().account.class, meera().account.class].map(async (wantedClass, index) => {
      const { id: place, classId } = places.find(one => one.classId === wantedClass)!;
      const phone = `900000007${index}`;
      await leela.service(peopleService).admitStudent({
        first: 'Ana',
        last: 'Pinto',
        phones: phone,
        gender: 'F',
        birth: '2012-05-04',
        fee: false,
        admissionId: `L${index}`,
        place,
        classId,
        day: '',
        mother: '',
        father: '',
        address: '',
        mail: '',
      });
      return () => actAs(phone);
    }),
  );
  const chat = asha().service(chatService);
  const { key: group } = (await chat.groups()).groups.find(({ name }) => name === '10')!;
  const [subject] = (await chat.subjects({ group, type: '', toolRole: '' })).subjects;
  const homework = { subject: subject!.name, subjectKey: subject!.key, text: 'Read on', files: [], names: [] };
  await chat.giveHomework({ ...homework, group, type: '', branch: '' });
  uploadRivers();
  const drive = asha().service(driveService);
  const classes = [kiran().account.class, meera().account.class];
  const { id } = await drive.addFolder({ name: 'Maps', access: 'classes', classes });
  await drive.addFiles({ folder: id, ...riversFile });

  /** What kinds of news somebody got about the homework and the folder. */
  const newsOf = async (who: () => ActingPerson) =>
    (await who().service(feedService).studentFeed({ after: 0 })).items
      .filter(({ text }) => /Maps|Read on/.test(text))
      .map(({ title }) => newsKind(title));
  assert.deepEqual(await Promise.all([kiran, meera, ...otherStudents].map(newsOf)), [
    ['Drive', 'Homework'],
    ['Drive'],
    [],
    [],
  ]);
});

test('the calendar on the home has entries from the first day of the running session on, and of the next one', async () => {
  const calendar = asha().service(calendarService);
  const { starts: firstDay, ends: lastDay } = (await meera().service(feedService).dashboard({ part: 'own' })).summary;
  const entry = { type: 'holiday', reach: 'branch', audience: 'everybody' };
  for (const [name, starts, ends] of [
    ['Long over', plusDays(firstDay!, -9), plusDays(firstDay!, -1)],
    ['Into the year', plusDays(firstDay!, -3), plusDays(firstDay!, 3)],
    ['Next year', plusDays(lastDay!, 2), plusDays(lastDay!, 2)],
  ] as const)
    await calendar.addEntry({ ...entry, name, starts, ends });
  const shown = (await meera().service(feedService).dashboard({ part: 'calendar' })).calendar!.map(({ name }) => name);
  assert.deepEqual([shown[0], shown.at(-1)], ['Into the year', 'Next year']);
});

test('two people who change different fields of an entry, a session or a folder both keep their changes', async () => {
  const calendar = asha().service(calendarService);
  const entry = {
    name: 'Fair',
    type: 'event',
    starts: `${year}-05-02`,
    ends: `${year}-05-02`,
    reach: 'branch',
    audience: 'everybody',
  };
  const { id } = await calendar.addEntry(entry);
  await calendar.changeEntry({ ...entry, entry: id, ends: `${year}-05-03`, changed: 'ends' });
  await calendar.changeEntry({ ...entry, entry: id, name: 'Book fair', changed: 'name' });
  const saved = (await calendar.entries({ year: String(year) })).entries.find(one => one.id === String(id))!;
  assert.deepEqual([saved.name, saved.ends], ['Book fair', `${year}-05-03`]);

  const sessions = asha().service(sessionService);
  const before = (await sessions.sessions()).sessions[0]!;
  await sessions.changeSession({ ...before, session: before.id, name: 'Renamed', changed: 'name' });
  const earlierEnd = plusDays(before.ends, -10);
  await sessions.changeSession({ ...before, session: before.id, ends: earlierEnd, changed: 'ends' });
  const after = (await sessions.sessions()).sessions[0]!;
  assert.deepEqual([after.name, after.ends], ['Renamed', earlierEnd]);
  /** Somebody whose page still says that everybody sees the session hides it from one group. */
  const hideFrom = (group: 'staff' | 'students') => {
    const seenBy = group === 'staff' ? 'students' : 'staff';
    return sessions.switchSession({ session: before.id, value: seenBy, what: 'shown', changed: group });
  };
  await hideFrom('staff');
  await hideFrom('students');
  assert.equal((await sessions.sessions()).sessions[0]!.shown, 'nobody');

  const drive = asha().service(driveService);
  const { id: folder } = await drive.addFolder({ name: 'Maps', access: 'everybody', classes: [] });
  const classes = [meera().account.class];
  await drive.changeFolder({ folder, name: 'Maps', access: 'classes', classes, changed: 'access,classes' });
  await drive.changeFolder({ folder, name: 'Atlas', access: 'everybody', classes: [], changed: 'name' });
  const { folders, classes: chosen } = await drive.folder({ folder });
  assert.deepEqual([folders[0], chosen[0]], [{ name: 'Atlas', access: 'classes' }, { classes: classes[0] }]);
});

test('a school rates students in exactly four areas, and only one rating cycle can be open', async () => {
  const meetings = asha().service(meetingService);
  const { areas } = await meetings.areas();
  const ids = areas.map(({ id }) => id);
  const fiveAreas = ids.slice(0, 5);
  const oneAreaTwice = [...ids.slice(0, 3), ids[0]];
  await assert.rejects(meetings.chooseAreas({ ids: fiveAreas }), refused(commonCodes.withReason));
  await assert.rejects(meetings.chooseAreas({ ids: oneAreaTwice }), refused(commonCodes.withReason));
  await meetings.chooseAreas({ ids: ids.slice(1, 5) });
  assert.equal((await meetings.areas()).chosen[0]?.chosen, ids.slice(1, 5).join());
  const first = (await meetings.addCycle({ name: 'Autumn', kind: cycleKind })).id;
  const second = (await meetings.addCycle({ name: 'Spring', kind: cycleKind })).id;
  const switchCycle = (cycle: number, field: string, value: string) =>
    meetings.switchCycle({ cycle, value, field, kind: cycleKind, record: null, name: '' });
  const openCycle = (cycle: number) => switchCycle(cycle, 'open', 'open');
  const closeCycle = (cycle: number) => switchCycle(cycle, 'open', 'closed');
  for (const { id, open } of (await meetings.cycles()).cycles) {
    if (open) await closeCycle(Number(id));
  }
  await openCycle(first);
  await assert.rejects(openCycle(second), { message: 'Only 1 cycle is allowed' });
  await closeCycle(first);
  await openCycle(second);
  await switchCycle(second, 'published', 'published');
  assert.deepEqual(
    (await meetings.cycles()).cycles.slice(-2).map(({ name, open, published }) => [name, open, published]),
    [
      ['Autumn', false, false],
      ['Spring', true, true],
    ],
  );
});

test('a section that is promoted twice moves and is charged only once', async () => {
  // Sessions are listed with the newest first.
  const { sessions } = await asha().service(sessionService).sessions();
  const runningIndex = sessions.findIndex(({ starts }) => starts <= today());
  const next = sessions[runningIndex - 1]!;
  const running = sessions[runningIndex]!;
  const previous = sessions[runningIndex + 1]!;
  const places = async (session: string) =>
    (await actInSession(demoPhones.asha, session).service(placeService).places({ counts: 'waiting' })).places;
  const from = (await places(running.id)).find(({ id }) => id === meera().account.section)!;
  const to = (await places(next.id)).find(({ className, name }) => className === '8' && name === 'A')!;
  store.run("insert into class_fee(class, name, amount) values (?, 'Year', 100000)", Number(to.classId));
  /** Promotes Meera's section to a place of an academic session. */
  const promoteTo = (place: { id: string; classId: string }, session: { id: string }) =>
    asha()
      .service(sessionService)
      .promoteStudents({
        from: [from.id],
        fromClass: [from.classId],
        to: [place.id],
        toClass: [place.classId],
        target: session.id,
        charges: true,
      });
  // Students can't be promoted within their session, nor to a class that the next session doesn't have.
  await assert.rejects(promoteTo(from, running), refused(commonCodes.notValid));
  await assert.rejects(promoteTo(from, next), refused(commonCodes.notValid));
  await promoteTo(to, next);
  await promoteTo(to, next);
  // Profiles are marked as promoted once the student's fees are received in a later session. For last year's profile
  // that is the running session. This year's is not marked yet: the next session has not begun.
  const profile = { student: signedKey('member', meera().account.id), role: roles.student, place: '' };
  const profiles = asha().service(profileService);
  const isPromoted = async (session: string) => (await profiles.student({ ...profile, session })).promoted ?? false;
  assert.equal(await isPromoted(previous.id), true);
  assert.equal(await isPromoted(running.id), false);
  // All students of 7 B are in 8 A now, so they can't be promoted to 8 B.
  const otherSection = (await places(next.id)).find(({ className, name }) => className === '8' && name === 'B')!;
  await assert.rejects(promoteTo(otherSection, next), refused(commonCodes.withReason));
  const chargeCount = store.all("select 1 from charge where name = 'Year'").length;
  assert.equal(chargeCount, Number(from.students));
  assert.equal((await places(next.id)).find(({ id }) => id === to.id)?.students, from.students);
  assert.equal((await places(running.id)).find(({ id }) => id === from.id)?.promoted, true);
});

test('an SMS can be sent to a whole class or to one of its sections', async () => {
  const { places } = await asha().service(placeService).places({ counts: 'waiting' });
  // Classes of an earlier session are listed too while students there wait to be promoted.
  const sections = places.filter(({ className, earlier }) => className === '7' && !earlier);
  /** Sends an SMS and returns how many people got it. */
  const send = async (audience: string, to: string) => {
    const before = readOutbox().length;
    await asha().service(messageService).send({ audience, text: 'The bus is late', to, class: to });
    return readOutbox().length - before;
  };
  const [firstSection, ...otherSections] = sections;
  const inFirstSection = await send('place', firstSection!.id);
  let inAllSections = inFirstSection;
  for (const { id } of otherSections) inAllSections += await send('place', id);
  assert.ok(inFirstSection && inFirstSection < inAllSections);
  assert.equal(await send('class', firstSection!.classId), inAllSections);
  // No class and no section has the id 0.
  for (const audience of ['class', 'place']) await assert.rejects(send(audience, '0'), refused(commonCodes.notValid));
});

test('the office sees who has not signed in lately, and can remind them', async () => {
  const { account } = meera();
  const logins = asha().service(loginService);
  const { rows } = await logins.logins({ place: allPlaces, period: '15' });
  // The figure on the home is the sum of this list, for the session that the page has chosen. In the demo, last year's
  // session has no students. The list of sessions begins with next year's.
  const [, running, lastYears] = (await asha().service(sessionService).sessions()).sessions;
  const figureOf = async (session: string) =>
    (await asha().service(schoolHome).home({ day: '', session })).figures[0]!.logins;
  const active = rows.reduce((sum, one) => sum + Number(one.active), 0);
  assert.deepEqual([await figureOf(running!.id), await figureOf(lastYears!.id)], [active, 0]);
  // In this list of sections, `idOrLastVisit` is a section's id.
  const meerasSection = rows.find(({ idOrLastVisit }) => idOrLastVisit === account.section)!;
  /** The students of a section who have not signed in for 15 days. */
  const absentees = async (section = meerasSection) =>
    (await logins.logins({ place: section.key, period: '15' })).rows.map(one => one.name);
  // A student who has never signed in may have no name yet, only a phone number.
  assert.deepEqual(await absentees(rows.find(one => one.class === '6' && one.name === 'A')), [demoPhones.unnamed]);
  assert.equal((await absentees()).length, Number(meerasSection.students) - Number(meerasSection.active));
  assert.ok(!(await absentees()).includes('Meera Das'));
  store.run("update visit set day = '2020-01-01' where account = ?", account.id);
  assert.ok((await absentees()).includes('Meera Das'));
  await logins.remind({ places: [meerasSection.key], period: '15', text: 'Have a look', sms: true });
  const sent = readOutbox()
    .filter(({ text }) => text === 'Have a look')
    .map(({ to }) => to);
  assert.ok(sent.includes(demoPhones.meera) && sent.includes('meera.das@example.org'));
  await assert.rejects(
    logins.remind({ places: [], period: '15', text: 'Nobody', sms: true }),
    refused(commonCodes.chooseOne),
  );
});
