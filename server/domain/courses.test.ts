import assert from 'node:assert/strict';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, beforeEach, test } from 'node:test';
import { changedMeanwhile, courseService } from '../../contract/services/courses.ts';
import { importService } from '../../contract/services/imports.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { actAs, openDemo } from '../testing.ts';
import { now, setClock } from './clock.ts';
import { pathOf } from './files.ts';

// The demo's files are real ones.
settings.data = mkdtempSync(join(tmpdir(), 'courses-'));
beforeEach(openDemo);
after(() => rmSync(settings.data, { recursive: true }));

const refused = (code: number) => ({ name: 'Refused', code });
const names = (list: readonly { name: string }[]) => list.map(({ name }) => name);
const courses = (phone: string) => actAs(phone).service(courseService);
const [asha, ravi, maya, nina, lena, omar, leela, isha, tara] = [
  '9000000001',
  '9000000002',
  '9000000061',
  '9000000008',
  '9000000010',
  '9000000009',
  '9000000012',
  '9000000011',
  '9000000006',
] as const;

test('students read what is published for their class; staff work on what they write', async () => {
  const teacher = courses(ravi);
  assert.deepEqual(names((await teacher.getSub()).subList), ['English', 'Mathematics', 'Science']);
  assert.deepEqual((await courses(isha).getSub()).subList, []);
  const [english] = (await courses(nina).getStuSub()).subList;
  const read = async (phone: string) =>
    names((await courses(phone).getChapS({ subject: english!.xs, section: '', class: '' })).chapList);
  assert.equal((await read(nina)).length, 3);
  const { chapList } = await teacher.getChap({ subject: english!.xs });
  assert.equal(chapList.length, 4);
  await teacher.updChapPublish({ published: 'N', chapter: chapList[0]!.xc });
  assert.deepEqual(await read(maya), names(chapList.slice(1, 3)));

  const open = (phone: string, lesson: string) =>
    courses(phone).getSum({ lesson, context: '', flag: 'A', chapter: '' });
  await assert.rejects(open(nina, chapList[0]!.xc), refused(1001));
  // Another class, another teacher, and somebody who only reads.
  await assert.rejects(read(tara), refused(1001));
  await assert.rejects(courses(isha).addChap({ name: 'Mine', subject: english!.xs }), refused(1001));
  await assert.rejects(courses(nina).addChap({ name: 'Mine', subject: english!.xs }), refused(1001));
  await assert.rejects(teacher.addSub({ name: 'Robotics', colour: 'pink' }), refused(1001));

  // Opened by a topic, the page has only what is about it.
  const { topicList } = await open(nina, chapList[1]!.xc);
  const { sumList } = await open(nina, topicList[0]!.xt);
  assert.deepEqual(
    sumList.map(({ heading, tpc }) => [heading, tpc]),
    [['Hearing the beat', `${topicList[0]!.topicId}@@Rhyme and rhythm`]],
  );
});

test('a coaching student reads the chapters that the batch takes', async () => {
  const [teacher, student] = [courses(omar), courses(lena)];
  const [physics] = (await student.getStuSub()).subList;
  const read = async () => names((await student.getChapS({ subject: physics!.xs, section: '', class: '' })).chapList);
  const before = await read();
  const [batch] = (await teacher.getSecList()).chapList;
  const { chapList } = await teacher.getSubChapMap({ batch: batch!.xc, subject: physics!.xs });
  const [first] = chapList;
  await teacher.removeSecChpMap({ link: first!.xm, chapter: first!.xc, batch: batch!.xc });
  assert.deepEqual(await read(), before.slice(1));
  // A second tap links it no second time.
  const links = [1, 2].map(() => teacher.addSecChpMap({ batch: batch!.xc, chapter: first!.xc }));
  assert.equal(new Set((await Promise.all(links)).map(({ xl }) => xl)).size, 1);
  assert.deepEqual(await read(), before);
});

test('names and texts are kept without the blanks around them, and refused when nothing is left', async () => {
  const office = courses(asha);
  const { xl: subject } = await office.addSub({ name: '  मराठी ', colour: 'pink' });
  const { xl: chapter } = await office.addChap({ name: 'பாடம் 1 & more', subject });
  const { xl: topic } = await office.addTopic({ name: 'A@@B', chapter });
  await office.addSum({ heading: 'One', text: ' Two\nlines ', chapter, topics: [topic] });
  assert.equal((await office.getSub()).subList.at(-1)!.name, 'मराठी');
  assert.deepEqual(names((await office.getChap({ subject })).chapList), ['பாடம் 1 & more']);
  const { sumList } = await office.getSum({ lesson: chapter, context: '', flag: 'A', chapter });
  assert.equal(sumList[0]!.desc, 'Two\nlines');
  assert.match(sumList[0]!.tpc!, /^\d+@@A@@B$/);

  const [english] = (await office.getSub()).subList;
  const other = (await office.getChap({ subject: english!.xs })).chapList[0]!.xc;
  for (const wrong of [
    office.addSub({ name: ' \n ', colour: 'pink' }),
    office.addSub({ name: 'Ink', colour: 'red;x' }),
    office.editChap({ name: 'x'.repeat(51), chapter }),
    office.addSum({ heading: 'One', text: '  ', chapter, topics: [] }),
    // A topic of another chapter
    office.addSum({ heading: 'One', text: 'Two', chapter: other, topics: [topic] }),
    office.addVdoUrl({ chapter, video: '"><script>', title: 'One', picture: '', place: 'W', topics: [] }),
    office.addVdoUrl({ chapter, video: 'WUvTyaaNkzM', title: 'One', picture: 'javascript:1', place: 'W', topics: [] }),
  ])
    await assert.rejects(wrong, refused(1002));
});

test('two who write on one summary, file or video lose nothing, and are told of newer texts', async () => {
  const teacher = courses(ravi);
  const subject = (await teacher.getSub()).subList.find(({ name }) => name === 'Science')!.xs;
  const chapter = (await teacher.getChap({ subject })).chapList[0]!.xc;
  const lesson = () => teacher.getSum({ lesson: chapter, context: '', flag: 'A', chapter });
  await teacher.addVdoUrl({ chapter, video: 'WUvTyaaNkzM', title: 'Old', picture: '', place: 'W', topics: [] });
  const { sumList, noteList, vdoList, topicList } = await lesson();
  const [summary, file, video] = [sumList[0]!, noteList[0]!, vdoList[0]!];
  const topics = [topicList[0]!.xt];
  const seenTopic = (text: string | null) => text?.split('@@')[0] ?? '';
  const cases = {
    summary: {
      save: (text: string, more: object) =>
        teacher.editSum({ summary: summary.xs, heading: text, text: 'As it was opened', topics, ...changes(more) }),
      fields: { heading: summary.heading, topic: seenTopic(summary.tpc) },
      text: async () => (await lesson()).sumList[0]!,
    },
    file: {
      save: (text: string, more: object) =>
        teacher.updNotesName({ file: file.xn, name: `${text}.pdf`, tag: 'Book', topics, ...changes(more) }),
      fields: { name: file.name.replace(/\.\w+$/, ''), topic: seenTopic(file.tpc) },
      text: async () => (await lesson()).noteList.find(({ noteId }) => noteId === file.noteId)!,
    },
    video: {
      save: (text: string, more: object) =>
        teacher.updVdoUrl({
          ...{ id: video.id, video: 'EK32jo7i5LQ', title: text, picture: '', place: 'W', topics },
          ...changes(more),
        }),
      fields: { title: 'Old', topic: '' },
      text: async () => (await lesson()).vdoList[0]!,
    },
  };
  /** As a form sends it: the names of the changed fields, and what stood there. */
  function changes(seen: object) {
    return { changed: Object.keys(seen).join(), seen: Object.values(seen) };
  }
  for (const [kind, { save, fields, text }] of Object.entries(cases)) {
    const [[name, stood], [, topic]] = Object.entries(fields) as [[string, string], [string, string]];
    await save('Hers', { [name]: stood });
    // Only the topic was changed: the rest of the form is old by now.
    await save('Opened before', { topic });
    assert.match(JSON.stringify(await text()), /Hers.*@@|@@.*Hers/, kind);
    await assert.rejects(save('His', { [name]: stood }), refused(changedMeanwhile), kind);
    await save('His', { [name]: 'Hers' });
    assert.match(JSON.stringify(await text()), /His/, kind);
  }
  assert.equal((await lesson()).sumList[0]!.desc, summary.desc);
});

test('a branch takes courses over and renews them without losing what it changed itself', async () => {
  const [head, own] = [courses(asha), courses(leela)];
  const imports = actAs(leela).service(importService);
  const [seven] = (await imports.getCls()).schRes;
  const [english, , science] = (await imports.getClsSub({ class: seven!.key })).schRes;
  await imports.imprtSubAthr({ subjects: [english!.key] });
  const copied = (await own.getSub()).subList;
  // Only one of its authors works in both branches.
  assert.deepEqual([copied[0]!.name, copied[0]!.cls, copied[0]!.author], ['English', '7', 'Joseph Varghese']);
  await imports.imprtDta({ subjects: [english!.key, science!.key], own: seven!.key });

  const chaptersOf = async (office: typeof own, name: string) => {
    const subject = (await office.getSub()).subList.find(one => one.name === name)!;
    return { subject: subject.xs, list: (await office.getChap({ subject: subject.xs })).chapList };
  };
  const lesson = (office: typeof own, chapter: string) =>
    office.getSum({ lesson: chapter, context: '', flag: 'A', chapter });
  const mine = await chaptersOf(own, 'English');
  const theirs = await chaptersOf(head, 'English');
  assert.equal(mine.list.length, 3);

  // The branch changes one summary, removes one and renames a chapter; the head branch changes everything.
  const before = await lesson(own, mine.list[0]!.xc);
  const write = { heading: 'Ours', text: 'Written at Lakeside', topics: [], seen: [] };
  await own.editSum({ ...write, summary: before.sumList[0]!.xs });
  await own.deleteSum({ summary: before.sumList[1]!.xs });
  await own.editChap({ name: 'Our stories', chapter: mine.list[0]!.xc });
  const source = await lesson(head, theirs.list[0]!.xc);
  for (const { xs, heading } of source.sumList)
    await head.editSum({ heading, text: 'New at the head branch', summary: xs, topics: [], seen: [] });
  await head.addSum({ heading: 'Added', text: 'Later', chapter: theirs.list[0]!.xc, topics: [] });
  await head.editChap({ name: 'Their stories', chapter: theirs.list[0]!.xc });
  await head.editChap({ name: 'Their poems', chapter: theirs.list[1]!.xc });

  for (const time of ['once', 'twice']) {
    await imports.syncDta();
    const { list } = await chaptersOf(own, 'English');
    assert.deepEqual(names(list), ['Our stories', 'Their poems', theirs.list[2]!.name], time);
    const { sumList } = await lesson(own, list[0]!.xc);
    assert.deepEqual(
      sumList.map(({ heading, desc }) => [heading, desc]),
      [
        ['Ours', 'Written at Lakeside'],
        [source.sumList[2]!.heading, 'New at the head branch'],
        ['Added', 'Later'],
      ],
      time,
    );
  }

  // To take it over again brings back what was deleted; authors whose right was taken stay out until then.
  await imports.imprtDta({ subjects: [english!.key], own: seven!.key });
  assert.deepEqual(
    (await lesson(own, mine.list[0]!.xc)).sumList.map(({ heading }) => heading),
    ['Ours', ...source.sumList.slice(1).map(({ heading }) => heading), 'Added'],
  );
  const author = async () => (await own.getSub()).subList[0]!.author;
  const { subList } = await own.getSubOvMap({ subject: mine.subject });
  await own.delSubOvMap({ link: subList.find(({ xm }) => xm)!.xm });
  await imports.syncAuthors();
  assert.equal(await author(), '');
  await own.addSubOvMap({ subject: mine.subject, author: subList.find(({ xm }) => xm)!.xs });
  assert.equal(await author(), 'Joseph Varghese');

  // What is written in a chapter that was taken back is a draft.
  await head.updChapPublish({ published: 'N', chapter: theirs.list[0]!.xc });
  await head.addSum({ heading: 'Not ready', text: 'Yet', chapter: theirs.list[0]!.xc, topics: [] });
  await imports.syncDta();
  assert.equal((await lesson(own, mine.list[0]!.xc)).sumList.length, 4);

  // The file is shared: it goes when the last chapter that has it lets go.
  const [file] = source.noteList;
  const [copy] = (await lesson(own, mine.list[0]!.xc)).noteList;
  assert.equal(copy!.surl, file!.surl);
  await head.deleteNote({ file: file!.xn });
  assert.ok(existsSync(pathOf(file!.surl)));
  await own.deleteNote({ file: copy!.xn });
  assert.ok(!existsSync(pathOf(file!.surl)));
});

test('a subject names its classes, whatever is in their names, and the authors who still work here', async () => {
  const first = async () => (await courses(asha).getSub()).subList[0]!;
  assert.deepEqual([(await first()).cls, (await first()).author], ['7', 'Ravi Sen,Joseph Varghese']);
  store.run("update class set name = '7, evening' where name = '7'");
  store.run('update account set active = 0 where id = ?', actAs(ravi).account.accountid);
  assert.deepEqual([(await first()).cls, (await first()).author], ['7%2C evening', 'Joseph Varghese']);
});

test('only files of the sender come into a chapter, and none that devices refuse', async () => {
  const teacher = courses(ravi);
  const [subject] = (await teacher.getSub()).subList;
  const [chapter] = (await teacher.getChap({ subject: subject!.xs })).chapList;
  const add = (name: string) =>
    teacher.addNote({ chapter: chapter!.xc, name, size: '1', file: 'fabc', duration: '', tag: 'Notes', topics: [] });
  // Deleted from the chapter, it would be gone from the notice that has it.
  store.run(
    `insert into file(id, account, organisation, module, name, type, size, preview, time)
     values ('fabc', ?, 12, 'NOTICE', 'a.pdf', 'application/pdf', 1, 0, 0)`,
    Number(actAs(asha).account.accountid),
  );
  await assert.rejects(add('a.pdf'), refused(1001));
  store.run("update file set account = ? where id = 'fabc'", Number(actAs(ravi).account.accountid));
  await assert.rejects(add('a.exe'), refused(1002));
  const { xl: first } = await add('a.pdf');
  await add('b.pdf');

  // A file that comes under another tag stands last there; a new name alone leaves it where it is.
  const change = async (name: string, tag: string) => {
    setClock(now() + 1000);
    await teacher.updNotesName({ file: first, name, tag, topics: [], seen: [] });
    const { noteList } = await teacher.getSum({ lesson: chapter!.xc, context: '', flag: 'A', chapter: chapter!.xc });
    return names(noteList).filter(name => name.length < 6);
  };
  assert.deepEqual(await change('c.pdf', 'Notes'), ['c.pdf', 'b.pdf']);
  assert.deepEqual(await change('c.pdf', 'Book'), ['b.pdf', 'c.pdf']);
  setClock(Date.now());
});

test('subjects of a new class are linked to the courses that a branch has', async () => {
  const imports = actAs(asha).service(importService);
  const pending = async () => (await imports.getPndLinkClass()).schRes;
  const [eight] = (await pending()).filter(({ name }) => name === '8');
  const { schRes, subLst } = await imports.getLinkSub({ class: eight!.key });
  const mathematics = schRes.find(({ name }) => name === 'Mathematics')!;
  const target = subLst.find(({ name }) => name === 'Mathematics')!;
  await imports.updLink({ subjects: [mathematics.key], targets: [target.key], class: eight!.key });
  const left = await imports.getLinkSub({ class: eight!.key });
  assert.deepEqual(names(left.schRes), names(schRes.filter(one => one !== mathematics)));
  const { subList } = await courses(asha).getSub();
  assert.equal(subList.find(({ name }) => name === 'Mathematics')!.cls, '7,8');
  // Who stops teaching it to the class can link it anew.
  const { subList: classes } = await courses(asha).getClsSubMap({ subject: target.key });
  await courses(asha).removeClsSubMap({ link: classes.find(({ name }) => name === '8')!.xm });
  assert.deepEqual((await imports.getLinkSub({ class: eight!.key })).schRes, schRes);
  // Classes and subjects that don't belong together
  const [seven] = store.all<{ id: number }>("select id from class where name = '7' and branch = 1 order by id");
  await assert.rejects(
    imports.updLink({ subjects: [schRes[0]!.key], targets: [target.key], class: seven!.id }),
    refused(1002),
  );
});
