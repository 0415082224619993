import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { commonCodes } from '../../contract/codes.ts';
import { orgTypes } from '../../contract/records.ts';
import { chatService } from '../../contract/services/chat.ts';
import { standingArguments, worksheetService } from '../../contract/services/worksheets.ts';
import { plusDays, today } from '../domain/clock.ts';
import { store } from '../store/store.ts';
import { actAs, demoPhones, openDemo, refused } from '../testing.ts';

before(openDemo);

/** Opens Tara Sen's account as a student of 5 A. She has another account at Sunrise School. */
const openTara = () => actAs(demoPhones.tara, ({ organisationName }) => organisationName === 'Greenfield School');
/** A coloured picture. The server refuses much shorter ones, which show an empty sheet. */
const picture = `data:image/png;base64,${'iVBORw0KGgo'.repeat(600)}`;

test('a student hands worksheets in, and whoever teaches the class sees them', async () => {
  const tara = openTara().service(worksheetService);
  const [year, month] = today().split('-');
  // `place` is the id of Tara's section. The server finds the group of the class by it.
  const { place } = await tara.ownDays({ month, year });
  const list = async () => (await tara.worksheets({ day: today(), place })).worksheets;
  // For today the demo gives class 5 a picture to colour, and a counting game in which students collect five stars.
  const [colouring, counting] = await list();
  /** `work` is the number of rounds that Tara has played, or the picture that she has coloured. */
  const submit = (worksheet: string, work: string, stars: string, kind: 'rounds' | 'colouring') =>
    tara.submitWorksheet({ worksheet, work, stars, kind });
  // Four stars are too few.
  await assert.rejects(submit(counting!.id, '1', '4', 'rounds'), refused(commonCodes.notValid));
  await submit(counting!.id, '1', '5', 'rounds');
  const wrongPictures = {
    'the address of a picture': 'https://example.org/a.png',
    'an empty sheet': picture.slice(0, 100),
    'a PNG picture that is called a JPEG': picture.replace('image/png', 'image/jpeg'),
  };
  for (const [fault, wrongPicture] of Object.entries(wrongPictures))
    await assert.rejects(submit(colouring!.id, wrongPicture, '', 'colouring'), refused(commonCodes.notValid), fault);
  // A counting game takes no picture, and a picture to colour takes no rounds.
  await assert.rejects(submit(counting!.id, picture, '9', 'colouring'), refused(commonCodes.notValid));
  await assert.rejects(submit(colouring!.id, '1', '9', 'rounds'), refused(commonCodes.notValid));
  await submit(colouring!.id, picture, '', 'colouring');
  // Tara's second phone still shows the worksheet, and she hands in another picture there.
  await assert.rejects(submit(colouring!.id, `${picture}AAAA`, '', 'colouring'), refused(commonCodes.withReason));
  assert.deepEqual(await list(), []);

  const asha = actAs(demoPhones.asha);
  const sheets = asha.service(worksheetService);
  // The server ignores the `stars` of this call.
  const statusOfTara = async (id: string) =>
    (await sheets.standing(standingArguments({ id, stars: 5 }))).students.find(({ name }) => name === 'Tara Sen')!;
  assert.equal((await statusOfTara(counting!.id)).rounds, 1);
  const { submission } = await statusOfTara(colouring!.id);
  assert.equal((await sheets.colouring({ submission })).pictures[0]?.picture, picture);

  // Ravi Sen teaches another class.
  const ravi = actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school);
  await assert.rejects(
    ravi.service(worksheetService).worksheets({ day: today(), place }),
    refused(commonCodes.notAllowed),
  );
  const { groups } = await asha.service(chatService).groups();
  const { key: group, branch } = groups.find(({ name }) => name === '5 A')!;
  assert.ok((await sheets.daysOfGroup({ month, year, branch, group })).days.some(({ day }) => day === today()));
});

test('a student also gets the worksheets of the week before the month, and of the week after it', async () => {
  const sheets = openTara().service(worksheetService);
  const [year, month] = today().split('-');
  const first = `${year}-${month}-01`;
  const lastDayBefore = plusDays(first, -1);
  const tooLongAgo = plusDays(first, -8);
  const firstOfNextMonth = `${plusDays(first, 31).slice(0, 7)}-01`;
  // The class gets the demo's picture to colour on these days too.
  for (const day of [lastDayBefore, tooLongAgo, firstOfNextMonth]) {
    store.run(
      `insert into worksheet(branch, class, section, day, code, subject, topic, creator)
       select branch, class, section, ?, code, subject, topic, creator from worksheet where code = 'colour-fish'`,
      day,
    );
  }
  const days = async () => (await sheets.ownDays({ month, year })).days.map(({ day }) => day);
  assert.deepEqual(
    (await days()).filter(day => !day.startsWith(`${year}-${month}`)),
    [lastDayBefore, firstOfNextMonth],
  );
  const { place } = await sheets.ownDays({ month, year });
  const [sheet] = (await sheets.worksheets({ day: lastDayBefore, place })).worksheets;
  await sheets.submitWorksheet({ worksheet: sheet!.id, work: picture, stars: '', kind: 'colouring' });
  assert.ok(!(await days()).includes(lastDayBefore));
});

test('staff of a class hand worksheets out, once for each day, and take them back', async () => {
  const asha = actAs(demoPhones.asha).service(worksheetService);
  const tara = openTara().service(worksheetService);
  const [year, month] = today().split('-');
  const { place } = await tara.ownDays({ month, year });
  const sheet = { place, day: today(), code: 'add-10', subject: 'Mathematics', topic: 'Adding', stars: '10' };
  const sheetsSeenBy = async (who: typeof asha) =>
    (await who.worksheets({ day: today(), place })).worksheets.filter(({ code }) => code === sheet.code);
  // Another branch has the same class, and has given it the same worksheet already.
  const { class: classId, creator } = store.one<{ class: number; creator: number }>('select * from worksheet')!;
  const otherBranch = store.one<{ id: number }>("select id from branch where name = 'Lakeside'")!.id;
  store.add('worksheet', {
    branch: otherBranch,
    class: classId,
    section: Number(place),
    day: today(),
    code: sheet.code,
    subject: '',
    topic: '',
    creator,
  });
  await asha.giveWorksheet(sheet);
  const [given] = await sheetsSeenBy(tara);
  assert.deepEqual([given?.stars, given?.creatorName, given?.topic], [10, 'Asha Rao', 'Adding']);

  // A teacher of another class, the administrator of another institute, and a student of the class.
  const ravi = actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school).service(worksheetService);
  const omar = actAs(demoPhones.omar).service(worksheetService);
  for (const other of [ravi, omar, tara])
    await assert.rejects(other.giveWorksheet(sheet), refused(commonCodes.notAllowed));
  const { withReason, notValid } = commonCodes;
  for (const [fault, code, fields] of [
    ['the class has this worksheet already', withReason, {}],
    ['a day that is over', withReason, { day: '2020-01-01' }],
    ['a day after the end of the session', withReason, { day: '2099-01-01' }],
    ['a day that does not exist', notValid, { day: '2026-02-30' }],
    ['fewer than no stars', notValid, { stars: '-1' }],
    ['a code with other characters than letters, digits and "-"', notValid, { code: '<b>' }],
    ['no topic', notValid, { topic: ' ' }],
  ] as const)
    await assert.rejects(asha.giveWorksheet({ ...sheet, ...fields }), refused(code), fault);

  const worksheet = given!.id;
  // Asha takes the worksheet back, gives it again, and takes it back for good.
  for (const deleted of [true, false, true]) await asha.deleteWorksheet({ worksheet, deleted });
  assert.deepEqual(await sheetsSeenBy(tara), []);
  // The student was still doing the worksheet when it was taken back.
  await assert.rejects(
    tara.submitWorksheet({ worksheet, work: '2', stars: '10', kind: 'rounds' }),
    refused(commonCodes.withReason),
  );
  // Once the class has a new copy of the worksheet, the old one can't be given again.
  await asha.giveWorksheet(sheet);
  await assert.rejects(asha.deleteWorksheet({ worksheet, deleted: false }), refused(commonCodes.withReason));
  assert.equal((await sheetsSeenBy(tara)).length, 1);
});
