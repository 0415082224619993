import assert from 'node:assert/strict';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, beforeEach, test } from 'node:test';
import { commonCodes } from '../../contract/codes.ts';
import { courseService, videoModule } from '../../contract/services/courses.ts';
import { importService } from '../../contract/services/imports.ts';
import { questionService } from '../../contract/services/questions.ts';
import { sessionService } from '../../contract/services/sessions.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { actAs, addUpload, demoPhones, openDemo, refused } from '../testing.ts';
import { momentOf, now, plusDays, setClock, today } from './clock.ts';
import { pathOf } from './files.ts';

// The demo writes real files, so they get a folder of their own.
settings.data = mkdtempSync(join(tmpdir(), 'courses-'));
beforeEach(openDemo);
after(() => rmSync(settings.data, { recursive: true }));

/** What pages send beside the key of a lesson. The server ignores it. */
const ignored = { context: '', flag: '', chapter: '' };
/** What pages send beside the key of a subject that a student studies. The server ignores it too. */
const ignoredPlace = { section: '', class: '' };
/** Sent by a page that saves its texts over whatever colleagues have written since. */
const overwrites = { seen: [] };
const names = (list: readonly { name: string }[]) => list.map(({ name }) => name);
/** The ids of two videos, as the web addresses of their pages have them. */
const videoId = 'WUvTyaaNkzM';
const otherVideoId = 'EK32jo7i5LQ';
const courses = (phone: string) => actAs(phone).service(courseService);

/* The phone numbers of the people who act here. */
/** Administrator of the school's head branch. */
const asha = demoPhones.asha;
/** A teacher, and an author of all subjects that class 7 studies. */
const ravi = demoPhones.ravi;
/** A teacher who is no author of a subject. */
const isha = demoPhones.isha;
/** Students of 7 A and 7 B. */
const maya = demoPhones.maya;
const nina = demoPhones.nina;
/** A student of class 5. */
const tara = demoPhones.tara;
/** Administrator of the school's branch Lakeside. */
const leela = demoPhones.leela;
/** Administrator and student of the coaching institute. */
const omar = demoPhones.omar;
const lena = demoPhones.lena;

test('students read what is published for their class; staff work on what they write', async () => {
  const teacher = courses(ravi);
  assert.deepEqual(names((await teacher.subjects()).subjects), ['English', 'Mathematics', 'Science']);
  assert.deepEqual((await courses(isha).subjects()).subjects, []);
  const [english] = (await courses(nina).studiedSubjects()).subjects;
  const read = async (phone: string) =>
    names((await courses(phone).studiedChapters({ subject: english!.key, ...ignoredPlace })).chapters);
  // The last of the four chapters is not published.
  assert.equal((await read(nina)).length, 3);
  const { chapters } = await teacher.chapters({ subject: english!.key });
  assert.equal(chapters.length, 4);
  await teacher.publishChapter({ published: false, chapter: chapters[0]!.key });
  // Now the first chapter isn't published either.
  assert.deepEqual(await read(maya), names(chapters.slice(1, 3)));

  const open = (phone: string, lesson: string) => courses(phone).lesson({ lesson, ...ignored });
  await assert.rejects(open(nina, chapters[0]!.key), refused(commonCodes.notAllowed));
  // Tara's class doesn't study the subject.
  await assert.rejects(read(tara), refused(commonCodes.notAllowed));
  // Only the authors of a subject add chapters to it.
  await assert.rejects(
    courses(isha).addChapter({ name: 'Mine', subject: english!.key }),
    refused(commonCodes.notAllowed),
  );
  await assert.rejects(
    courses(nina).addChapter({ name: 'Mine', subject: english!.key }),
    refused(commonCodes.notAllowed),
  );
  // Only those who manage the courses add subjects.
  await assert.rejects(teacher.addSubject({ name: 'Robotics', colour: 'pink' }), refused(commonCodes.notAllowed));

  // The lesson of a topic has only the summaries that are about this topic. They name it as "id@@name".
  const { topics } = await open(nina, chapters[1]!.key);
  const { summaries } = await open(nina, topics[0]!.key);
  assert.deepEqual(
    summaries.map(({ heading, topics }) => [heading, topics]),
    [['Hearing the beat', `${topics[0]!.id}@@Rhyme and rhythm`]],
  );
});

test('a coaching student reads the chapters that the batch takes', async () => {
  const teacher = courses(omar);
  const student = courses(lena);
  const { subjects, session } = await student.studiedSubjects();
  // Batches have their own dates, so a coaching student gets no academic session.
  assert.equal(session, null);
  const [physics] = subjects;
  const read = async () => names((await student.studiedChapters({ subject: physics!.key, ...ignoredPlace })).chapters);
  const before = await read();
  const [batch] = (await teacher.batches()).batches;
  const { chapters } = await teacher.chaptersOfBatch({ batch: batch!.key, subject: physics!.key });
  const [first] = chapters;
  await teacher.unlinkChapter({ batchChapter: first!.linkKey, chapter: first!.key, batch: batch!.key });
  assert.deepEqual(await read(), before.slice(1));
  // Two taps on "Add" make one link.
  const links = [1, 2].map(() => teacher.linkChapter({ batch: batch!.key, chapter: first!.key }));
  assert.equal(new Set((await Promise.all(links)).map(({ key }) => key)).size, 1);
  assert.deepEqual(await read(), before);

  // A question names the batch in which its chapter is taught, even if the student has joined another one since.
  const { id: account, branch, className, sectionName } = actAs(lena).account;
  const course = store.add('class', { branch, name: 'Guitar', position: 9 });
  const section = store.add('section', { branch, class: course, name: 'Sunday' });
  store.add('enrolment', { account, class: course, section, since: today() });
  assert.equal(actAs(lena).account.className, 'Guitar');
  const questions = actAs(lena).service(questionService);
  const asked = { lesson: first!.key, text: 'Why does light bend there?', files: '', topics: [] };
  const { key: question } = await questions.ask(asked);
  const { questions: rows } = await questions.question({ question, openedFrom: 'list' });
  assert.equal(rows[0]!.place, `${className}-${sectionName}`);
});

test('teachers still find a batch after its last day if it has tests, below the running batches', async () => {
  const batches = async () => (await courses(omar).batches()).batches.map(({ name, ended }) => [name, ended]);
  // A third batch of the demo has ended, and is not listed because it had no tests.
  assert.deepEqual(await batches(), [
    ['Morning', false],
    ['Noon', false],
  ]);
  const { ends } = store.one<{ ends: string }>(
    "select ends from batch join section on section.id = batch.section where name = 'Morning'",
  )!;
  setClock(momentOf(plusDays(ends, 1), '12:00'));
  // Tests can be given only to batches that have not ended.
  assert.deepEqual(await batches(), [
    ['Noon', false],
    ['Morning', true],
  ]);
});

test('names and texts are kept without the blanks around them, and refused when nothing is left', async () => {
  const office = courses(asha);
  const { key: subject } = await office.addSubject({ name: '  मराठी ', colour: 'pink' });
  const { key: chapter } = await office.addChapter({ name: 'பாடம் 1 & more', subject });
  const { key: topic } = await office.addTopic({ name: 'A@@B', chapter });
  await office.addSummary({ heading: 'One', text: ' Two\nlines ', chapter, topics: [topic] });
  assert.equal((await office.subjects()).subjects.at(-1)!.name, 'मराठी');
  assert.deepEqual(names((await office.chapters({ subject })).chapters), ['பாடம் 1 & more']);
  const { summaries } = await office.lesson({ lesson: chapter, ...ignored });
  assert.equal(summaries[0]!.text, 'Two\nlines');
  // In "id@@name", the name of the topic may contain "@@" too.
  assert.match(summaries[0]!.topics!, /^\d+@@A@@B$/);

  const [english] = (await office.subjects()).subjects;
  const otherChapter = (await office.chapters({ subject: english!.key })).chapters[0]!.key;
  const video = { chapter, video: videoId, title: 'One', picture: '', module: videoModule, topics: [] };
  const refusedCalls = {
    'a name of blanks': office.addSubject({ name: ' \n ', colour: 'pink' }),
    'an unknown colour': office.addSubject({ name: 'Ink', colour: 'red;x' }),
    'a name of more than 50 characters': office.renameChapter({ name: 'x'.repeat(51), chapter }),
    'a text of blanks': office.addSummary({ heading: 'One', text: '  ', chapter, topics: [] }),
    'a topic of another chapter': office.addSummary({
      heading: 'One',
      text: 'Two',
      chapter: otherChapter,
      topics: [topic],
    }),
    'no id of a video': office.addVideo({ ...video, video: '"><script>' }),
    'no web address of a picture': office.addVideo({ ...video, picture: 'javascript:1' }),
  };
  for (const [fault, call] of Object.entries(refusedCalls))
    await assert.rejects(call, refused(commonCodes.notValid), fault);
});

test('two people who edit the same summary, file or video lose nothing, and are told of newer texts', async () => {
  const teacher = courses(ravi);
  const subject = (await teacher.subjects()).subjects.find(({ name }) => name === 'Science')!.key;
  const chapter = (await teacher.chapters({ subject })).chapters[0]!.key;
  const lesson = () => teacher.lesson({ lesson: chapter, ...ignored });
  await teacher.addVideo({ chapter, video: videoId, title: 'Old', picture: '', module: videoModule, topics: [] });
  const { summaries, files, videos, topics: ownTopics } = await lesson();
  const summary = summaries[0]!;
  const file = files[0]!;
  const video = videos[0]!;
  const topics = [ownTopics[0]!.key];
  const topicId = (text: string | null) => text?.split('@@')[0] ?? '';
  /** The field that somebody has changed in a form, with the value that it had when the form was opened. */
  interface Edit {
    changed: string;
    seen: string[];
  }
  /** For each kind of material, its form: `titleField` is the name of its title, and `title` and `topic` its values. */
  const forms = {
    summary: {
      save: (heading: string, edit: Edit) =>
        teacher.changeSummary({
          summary: summary.key,
          heading,
          text: 'Not saved, because nobody changed it',
          topics,
          ...edit,
        }),
      titleField: 'heading',
      title: summary.heading,
      topic: topicId(summary.topics),
      stored: async () => (await lesson()).summaries[0]!,
    },
    file: {
      save: (name: string, edit: Edit) =>
        teacher.changeFile({ chapterFile: file.key, name: `${name}.pdf`, tag: 'Book', topics, ...edit }),
      titleField: 'name',
      title: file.name.replace(/\.\w+$/, ''),
      topic: topicId(file.topics),
      stored: async () => (await lesson()).files.find(({ id }) => id === file.id)!,
    },
    video: {
      save: (title: string, edit: Edit) =>
        teacher.changeVideo({
          // Videos have no `key`. Calls send their id.
          chapterVideo: video.id,
          video: otherVideoId,
          title,
          picture: '',
          module: videoModule,
          topics,
          ...edit,
        }),
      titleField: 'title',
      title: 'Old',
      topic: '',
      stored: async () => (await lesson()).videos[0]!,
    },
  };
  for (const [kind, { save, titleField, title, topic, stored }] of Object.entries(forms)) {
    // Two people open the form. She saves a new title, then he another topic. His form still has the old title.
    await save('Hers', { changed: titleField, seen: [title] });
    await save('Old title', { changed: 'topic', seen: [topic] });
    // The record has her title and his topic, which is stored as "id@@name".
    assert.match(JSON.stringify(await stored()), /Hers.*@@|@@.*Hers/, kind);
    // He can only replace her title once he has seen it.
    const unseen = save('His', { changed: titleField, seen: [title] });
    await assert.rejects(unseen, refused(commonCodes.changedMeanwhile), kind);
    await save('His', { changed: titleField, seen: ['Hers'] });
    assert.match(JSON.stringify(await stored()), /His/, kind);
  }
  // Nobody changed the text of the summary, so the text in the forms was never saved.
  assert.equal((await lesson()).summaries[0]!.text, summary.text);
});

type Courses = ReturnType<typeof courses>;
/** The subject English of a branch, with its chapters. */
async function englishOf(office: Courses) {
  const subject = (await office.subjects()).subjects.find(({ name }) => name === 'English')!;
  const { chapters } = await office.chapters({ subject: subject.key });
  return { ...subject, chapters };
}
const openChapter = (office: Courses, { key }: { key: string }) => office.lesson({ lesson: key, ...ignored });
/** Lakeside takes English over from the head branch. Both then have a first chapter with the same contents. */
async function takeEnglishOver() {
  const headOffice = courses(asha);
  const lakeside = courses(leela);
  const imports = actAs(leela).service(importService);
  const [seven] = (await imports.headClasses()).classes;
  const [english, , science] = (await imports.headSubjects({ schoolClass: seven!.key })).subjects;
  // A branch can copy a subject alone and its contents later, as English here, or both in one step, as Science.
  await imports.takeSubjects({ subjects: [english!.key] });
  await imports.takeContents({ subjects: [english!.key, science!.key], ownClass: seven!.key });
  const takeContentsAgain = () => imports.takeContents({ subjects: [english!.key], ownClass: seven!.key });
  const original = (await englishOf(headOffice)).chapters[0]!;
  const copy = (await englishOf(lakeside)).chapters[0]!;
  return { headOffice, lakeside, imports, takeContentsAgain, original, copy };
}

test('a branch takes a subject over, with what is published and the authors who work in both branches', async () => {
  const { headOffice, lakeside, imports, original, copy } = await takeEnglishOver();
  const english = await englishOf(lakeside);
  assert.deepEqual([english.classes, english.authors], ['7', 'Joseph Varghese']);
  // The fourth chapter of English is not published, so it was not copied.
  assert.equal(english.chapters.length, 3);
  // The same holds for a summary that is added while its chapter is not published.
  const summariesBefore = (await openChapter(lakeside, copy)).summaries;
  await headOffice.publishChapter({ published: false, chapter: original.key });
  await headOffice.addSummary({ heading: 'Not ready', text: 'Yet', chapter: original.key, topics: [] });
  await imports.syncContents();
  assert.deepEqual((await openChapter(lakeside, copy)).summaries, summariesBefore);

  // An author whom the branch has taken off the subject doesn't come back with "Sync Authors".
  const { authors } = await lakeside.authorsOfSubject({ subject: english.key });
  // Of the possible authors, only those of this subject have a `linkKey`.
  const author = authors.find(({ linkKey }) => linkKey)!;
  await lakeside.unlinkAuthor({ subjectAuthor: author.linkKey });
  await imports.syncAuthors();
  assert.equal((await englishOf(lakeside)).authors, '');
  await lakeside.linkAuthor({ subject: english.key, author: author.key });
  assert.equal((await englishOf(lakeside)).authors, 'Joseph Varghese');
});

test('a branch takes a subject over again for a class to which the head branch has added it since', async () => {
  const { headOffice, lakeside, imports } = await takeEnglishOver();
  const english = (await englishOf(headOffice)).key;
  const { classes } = await headOffice.classesOfSubject({ subject: english });
  const [eight, nine] = ['8', '9'].map(name => classes.find(one => one.name === name)!);
  for (const { key } of [eight!, nine!]) await headOffice.linkClass({ schoolClass: key, subject: english });
  // Then the head branch prepares a later year, whose classes study the same.
  const sessions = actAs(asha).service(sessionService);
  const copiedId = String((await sessions.sessions()).sessions.find(({ name }) => name === '2026-27')!.id);
  const later = { name: '2028-29', starts: '2028-04-01', ends: '2029-03-31', copiedId };
  const session = String((await sessions.addSession(later)).id);
  await sessions.switchSession({ session, value: 'on', what: 'active' });
  const offered = async () => (await imports.headSubjects({ schoolClass: String(eight!.id) })).subjects;
  const [offeredEnglish] = await offered();
  assert.ok(!offeredEnglish!.taken);
  const subjects = [offeredEnglish!.key];
  await imports.takeSubjects({ subjects, schoolClass: String(eight!.id) });
  assert.ok((await offered())[0]!.taken);
  assert.equal((await englishOf(lakeside)).classes, '7,8');
  await imports.takeContents({ subjects, ownClass: String(nine!.id) });
  assert.equal((await englishOf(lakeside)).classes, '7,8,9');
  setClock(momentOf(later.starts, '12:00'));
  assert.equal((await englishOf(courses(leela))).classes, '7,8,9');
});

test('a branch renews the courses that it took over without losing what it changed itself', async () => {
  const { headOffice, lakeside, imports, takeContentsAgain, original, copy } = await takeEnglishOver();
  // Lakeside changes the first summary, removes the second and renames the chapter.
  const [first, second, third] = (await openChapter(lakeside, copy)).summaries;
  const ours = { heading: 'Ours', text: 'Written at Lakeside', topics: [], ...overwrites };
  await lakeside.changeSummary({ ...ours, summary: first!.key });
  await lakeside.deleteSummary({ summary: second!.key });
  await lakeside.renameChapter({ name: 'Our stories', chapter: copy.key });
  // The head branch changes all summaries, adds one and renames two chapters.
  const theirs = { text: 'New at the head branch', topics: [], ...overwrites };
  for (const { key, heading } of (await openChapter(headOffice, original)).summaries)
    await headOffice.changeSummary({ ...theirs, heading, summary: key });
  await headOffice.addSummary({ heading: 'Added', text: 'Later', chapter: original.key, topics: [] });
  const [, poems, grammar] = (await englishOf(headOffice)).chapters;
  await headOffice.renameChapter({ name: 'Their stories', chapter: original.key });
  await headOffice.renameChapter({ name: 'Their poems', chapter: poems!.key });

  const readSummaries = async () =>
    (await openChapter(lakeside, copy)).summaries.map(({ heading, text }) => [heading, text]);
  // The second synchronisation finds nothing new.
  for (const time of ['once', 'twice']) {
    await imports.syncContents();
    assert.deepEqual(names((await englishOf(lakeside)).chapters), ['Our stories', 'Their poems', grammar!.name], time);
    const expected = [
      ['Ours', 'Written at Lakeside'],
      [third!.heading, 'New at the head branch'],
      ['Added', 'Later'],
    ];
    assert.deepEqual(await readSummaries(), expected, time);
  }
  // Importing the content again restores the summary that Lakeside had deleted.
  await takeContentsAgain();
  const headings = (await readSummaries()).map(([heading]) => heading);
  assert.deepEqual(headings, ['Ours', second!.heading, third!.heading, 'Added']);
});

test('a chapter and its copy in another branch share a file, which is deleted with the last of them', async () => {
  const { headOffice, lakeside, original, copy } = await takeEnglishOver();
  const [originalFile] = (await openChapter(headOffice, original)).files;
  const [copiedFile] = (await openChapter(lakeside, copy)).files;
  assert.equal(copiedFile!.file, originalFile!.file);
  const path = pathOf(originalFile!.file);
  await headOffice.deleteFile({ chapterFile: originalFile!.key });
  assert.ok(existsSync(path));
  await lakeside.deleteFile({ chapterFile: copiedFile!.key });
  assert.ok(!existsSync(path));
});

test('a subject names its classes, whatever is in their names, and the authors who still work here', async () => {
  const english = async () => (await courses(asha).subjects()).subjects[0]!;
  assert.deepEqual([(await english()).classes, (await english()).authors], ['7', 'Ravi Sen,Joseph Varghese']);
  store.run("update class set name = '7, evening' where name = '7'");
  store.run('update account set active = 0 where id = ?', actAs(ravi).account.id);
  // Names are joined by ",", so a comma within a name is escaped.
  assert.deepEqual([(await english()).classes, (await english()).authors], ['7%2C evening', 'Joseph Varghese']);
});

test('only files of the sender come into a chapter, and none that devices refuse', async () => {
  const teacher = courses(ravi);
  const [subject] = (await teacher.subjects()).subjects;
  const [chapter] = (await teacher.chapters({ subject: subject!.key })).chapters;
  const add = (name: string, file = 'fabc') =>
    teacher.addFile({ chapter: chapter!.key, name, size: '1', file, duration: '', tag: 'Notes', topics: [] });
  // Asha's file belongs to a notice. If it were in a chapter too, deleting it there would remove it from the notice.
  addUpload(actAs(asha), { id: 'fabc', module: 'NOTICE', name: 'a.pdf', type: 'application/pdf' });
  await assert.rejects(add('a.pdf'), refused(commonCodes.notAllowed));
  // From here on the file is Ravi's own.
  store.run("update file set account = ? where id = 'fabc'", Number(actAs(ravi).account.id));
  await assert.rejects(add('a.exe'), refused(commonCodes.notValid));
  // The reply to the first call was lost, so Ravi corrects the name and saves the same upload again.
  await add('q.pdf');
  const { key: chapterFile } = await add('a.pdf');
  const { files: added } = await teacher.lesson({ lesson: chapter!.key, ...ignored });
  assert.deepEqual(names(added.filter(({ file }) => file === 'fabc')), ['a.pdf']);
  addUpload(actAs(ravi), { id: 'fdef', module: 'LMSNTS', name: 'b.pdf', type: 'application/pdf' });
  await add('b.pdf', 'fdef');

  // A file that gets another tag comes last in the list. With only a new name it keeps its position.
  const change = async (name: string, tag: string) => {
    // Files are listed by the time at which they got their tag.
    setClock(now() + 1000);
    await teacher.changeFile({ chapterFile, name, tag, topics: [], ...overwrites });
    const { files } = await teacher.lesson({ lesson: chapter!.key, ...ignored });
    return names(files).filter(name => /^[abc]\.pdf$/.test(name));
  };
  assert.deepEqual(await change('c.pdf', 'Notes'), ['c.pdf', 'b.pdf']);
  assert.deepEqual(await change('c.pdf', 'Book'), ['b.pdf', 'c.pdf']);
});

test('a file whose tag no form offers can be changed', async () => {
  const teacher = courses(ravi);
  const subject = (await teacher.subjects()).subjects.find(({ name }) => name === 'Mathematics')!.key;
  const [integers] = (await teacher.chapters({ subject })).chapters;
  const onlyFile = async () => (await teacher.lesson({ lesson: integers!.key, ...ignored })).files[0]!;
  const { key: chapterFile, tag } = await onlyFile();
  assert.equal(tag, 'Practice Question');
  // The form starts without a tag, and is saved only with one that it offers.
  const chosenTag = { tag: 'Assignment', changed: 'name,tag', seen: ['Integers, practice 1', ''] };
  await teacher.changeFile({ chapterFile, name: 'Integers.pdf', topics: [], ...chosenTag });
  const changedFile = await onlyFile();
  assert.deepEqual([changedFile.name, changedFile.tag], ['Integers.pdf', 'Assignment']);
});

test('subjects of a new class are linked to the subjects of the learning page', async () => {
  const imports = actAs(asha).service(importService);
  const eight = (await imports.unlinkedClasses()).classes.find(({ name }) => name === '8');
  const { subjects, learningSubjects } = await imports.unlinkedSubjects({ schoolClass: eight!.key });
  const mathematics = subjects.find(({ name }) => name === 'Mathematics')!;
  const learningSubject = learningSubjects.find(({ name }) => name === 'Mathematics')!;
  await imports.linkSubjects({
    subjects: [mathematics.key],
    learningSubjects: [learningSubject.key],
    schoolClass: eight!.key,
  });
  const left = await imports.unlinkedSubjects({ schoolClass: eight!.key });
  assert.deepEqual(names(left.subjects), names(subjects.filter(one => one !== mathematics)));
  const { subjects: taught } = await courses(asha).subjects();
  assert.equal(taught.find(({ name }) => name === 'Mathematics')!.classes, '7,8');
  // When the learning subject is taken off the class, the class's own subject can be linked again.
  const { classes } = await courses(asha).classesOfSubject({ subject: learningSubject.key });
  await courses(asha).unlinkClass({ subjectClass: classes.find(({ name }) => name === '8')!.linkKey });
  assert.deepEqual((await imports.unlinkedSubjects({ schoolClass: eight!.key })).subjects, subjects);
  // The subjects of class 8 can't be linked as if they were those of class 7. Branch 1 is the head branch.
  const [seven] = store.all<{ id: number }>("select id from class where name = '7' and branch = 1 order by id");
  await assert.rejects(
    imports.linkSubjects({
      subjects: [subjects[0]!.key],
      learningSubjects: [learningSubject.key],
      // The key of a class is its id.
      schoolClass: seven!.id,
    }),
    refused(commonCodes.notValid),
  );
});
