import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { commonCodes } from '../../contract/codes.ts';
import { orgTypes } from '../../contract/records.ts';
import { chatService } from '../../contract/services/chat.ts';
import { askStanding, worksheetService } from '../../contract/services/worksheets.ts';
import { today } from '../domain/clock.ts';
import { store } from '../store/store.ts';
import { actAs, openDemo, refused } from '../testing.ts';

before(openDemo);

test('a student hands worksheets in, and whoever teaches the class sees them', async () => {
  const tara = actAs('9000000006', ({ organisationName }) => organisationName === 'Greenfield School').service(
    worksheetService,
  );
  const [year, month] = today().split('-');
  const { place } = await tara.ownDays({ month, year });
  const list = async () => (await tara.worksheets({ day: today(), group: place })).worksheets;
  const [drawing, counting] = await list();
  const submit = (worksheet: string, work: string, stars: string, kind: 'rounds' | 'colouring') =>
    tara.submitWorksheet({ worksheet, work, stars, kind });
  await assert.rejects(submit(counting!.id, '1', '4', 'rounds'), refused(commonCodes.notValid));
  await submit(counting!.id, '1', '5', 'rounds');
  const picture = `data:image/png;base64,${'iVBORw0KGgo'.repeat(600)}`;
  for (const wrong of ['https://example.org/a.png', picture.slice(0, 100), picture.replace('image/png', 'image/jpeg')])
    await assert.rejects(submit(drawing!.id, wrong, '', 'colouring'), refused(commonCodes.notValid));
  for (const [id, work, kind] of [
    [counting!.id, picture, 'colouring'],
    [drawing!.id, '1', 'rounds'],
  ] as const)
    await assert.rejects(submit(id, work, '9', kind), refused(commonCodes.notValid));
  await submit(drawing!.id, picture, '', 'colouring');
  // The student's second phone still shows the worksheet and hands it in again.
  await assert.rejects(submit(drawing!.id, `${picture}AAAA`, '', 'colouring'), refused(commonCodes.withReason));
  assert.deepEqual(await list(), []);

  const asha = actAs('9000000001');
  const sheets = asha.service(worksheetService);
  const status = async (id: string) =>
    (await sheets.standing(askStanding({ id, stars: 5 }))).students.find(({ name }) => name === 'Tara Sen')!;
  assert.equal((await status(counting!.id)).rounds, 1);
  const { submission } = await status(drawing!.id);
  assert.equal((await sheets.colouring({ submission })).pictures[0]?.picture, picture);

  const ravi = actAs('9000000002', ({ type }) => type === orgTypes.school);
  await assert.rejects(
    ravi.service(worksheetService).worksheets({ day: today(), group: place }),
    refused(commonCodes.notAllowed),
  );
  const { groups } = await asha.service(chatService).groups();
  const { key: group, branch } = groups.find(({ name }) => name === '5 A')!;
  assert.ok((await sheets.daysOfGroup({ month, year, branch, group })).days.some(({ day }) => day === today()));
});

test('when a month ends, its undone worksheets can still be handed in, and those of the next days are there', async () => {
  const tara = actAs('9000000006', ({ organisationName }) => organisationName === 'Greenfield School');
  const sheets = tara.service(worksheetService);
  const [year, month] = today().split('-');
  const first = Date.parse(`${year}-${month}-01`);
  const [yesterday, lastWeek] = [1, 8].map(days => new Date(first - days * 86_400_000).toISOString().slice(0, 10));
  const nextMonth = new Date(Date.UTC(Number(year), Number(month), 1)).toISOString().slice(0, 10);
  for (const day of [yesterday!, lastWeek!, nextMonth]) {
    store.run(
      `insert into worksheet(branch, class, section, day, code, subject, topic, creator)
       select branch, class, section, ?, code, subject, topic, creator from worksheet where code = 'colour-fish'`,
      day,
    );
  }
  const days = async () => (await sheets.ownDays({ month, year })).days.map(({ day }) => day);
  assert.deepEqual(
    (await days()).filter(day => !day.startsWith(`${year}-${month}`)),
    [yesterday, nextMonth],
  );
  const { place } = await sheets.ownDays({ month, year });
  const [sheet] = (await sheets.worksheets({ day: yesterday!, group: place })).worksheets;
  const work = `data:image/png;base64,${'iVBORw0KGgo'.repeat(600)}`;
  await sheets.submitWorksheet({ worksheet: sheet!.id, work, stars: '', kind: 'colouring' });
  assert.ok(!(await days()).includes(yesterday!));
});

test('staff of a class hand worksheets out, once for each day, and take them back', async () => {
  const asha = actAs('9000000001').service(worksheetService);
  const tara = actAs('9000000006', ({ organisationName }) => organisationName === 'Greenfield School').service(
    worksheetService,
  );
  const [year, month] = today().split('-');
  const { place } = await tara.ownDays({ month, year });
  const sheet = { group: place, day: today(), code: 'add-10', subject: 'Mathematics', topic: 'Adding', stars: '10' };
  const sheetsSeenBy = async (who: typeof asha) =>
    (await who.worksheets({ day: today(), group: place })).worksheets.filter(({ code }) => code === sheet.code);
  // Another branch has the same class, and has given it the same worksheet already.
  const { class: classId, creator } = store.one<{ class: number; creator: number }>('select * from worksheet')!;
  const elsewhere = store.one<{ id: number }>("select id from branch where name = 'Lakeside'")!.id;
  store.run(
    `insert into worksheet(branch, class, section, day, code, subject, topic, creator) values (?, ?, ?, ?, ?, '', '', ?)`,
    elsewhere,
    classId,
    Number(place),
    today(),
    sheet.code,
    creator,
  );
  await asha.giveWorksheet(sheet);
  const [given] = await sheetsSeenBy(tara);
  assert.deepEqual([given?.stars, given?.creator, given?.topic], [10, 'Asha Rao', 'Adding']);

  const ravi = actAs('9000000002', ({ type }) => type === orgTypes.school).service(worksheetService);
  const coach = actAs('9000000009').service(worksheetService);
  for (const other of [ravi, coach, tara])
    await assert.rejects(other.giveWorksheet(sheet), refused(commonCodes.notAllowed));
  for (const [wrong, code] of [
    [{}, 2000],
    [{ day: '2020-01-01' }, 2000],
    [{ day: '2099-01-01' }, 2000],
    [{ day: '2026-02-30' }, 1002],
    [{ stars: '-1' }, 1002],
    [{ code: '<b>' }, 1002],
    [{ topic: ' ' }, 1002],
  ] as const)
    await assert.rejects(asha.giveWorksheet({ ...sheet, ...wrong }), refused(code), JSON.stringify(wrong));

  const worksheet = given!.id;
  for (const deleted of [true, false, true]) await asha.deleteWorksheet({ worksheet, deleted });
  assert.deepEqual(await sheetsSeenBy(tara), []);
  // The student was still doing the worksheet when it was taken back.
  await assert.rejects(
    tara.submitWorksheet({ worksheet, work: '2', stars: '10', kind: 'rounds' }),
    refused(commonCodes.withReason),
  );
  await asha.giveWorksheet(sheet);
  await assert.rejects(asha.deleteWorksheet({ worksheet, deleted: false }), refused(commonCodes.withReason));
  assert.equal((await sheetsSeenBy(tara)).length, 1);
});
