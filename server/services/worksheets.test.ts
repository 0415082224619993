import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { dwrChatService } from '../../contract/services/chat.ts';
import { worksheetService } from '../../contract/services/worksheets.ts';
import { today } from '../domain/clock.ts';
import { store } from '../store/store.ts';
import { actAs, openDemo } from '../testing.ts';

before(openDemo);
const refused = (code: number) => ({ name: 'Refused', code });

test('a student hands worksheets in, and whoever teaches the class sees them', async () => {
  const tara = actAs('9000000006', ({ oname }) => oname === 'Greenfield School').service(worksheetService);
  const [year, month] = today().split('-');
  const { freason: section } = await tara.getWsDtlsStu({ month, year });
  const list = async () => (await tara.getWrksht({ day: today(), section })).schRes;
  const [drawing, counting] = await list();
  const submit = (id: string, work: string, stars: string, kind: string) =>
    tara.wrkshtSubmit({ id, work, stars, kind });
  await assert.rejects(submit(counting!.id, '1', '4', 'D'), refused(1002));
  await submit(counting!.id, '1', '5', 'D');
  const picture = `data:image/png;base64,${'iVBORw0KGgo'.repeat(600)}`;
  for (const wrong of ['https://example.org/a.png', picture.slice(0, 100), picture.replace('image/png', 'image/jpeg')])
    await assert.rejects(submit(drawing!.id, wrong, '', 'C'), refused(1002));
  for (const [id, work, kind] of [
    [counting!.id, picture, 'C'],
    [drawing!.id, '1', 'D'],
  ] as const)
    await assert.rejects(submit(id, work, '9', kind), refused(1002));
  await submit(drawing!.id, picture, '', 'C');
  // A second phone still shows it.
  await assert.rejects(submit(drawing!.id, `${picture}AAAA`, '', 'C'), refused(2000));
  assert.deepEqual(await list(), []);

  const asha = actAs('9000000001');
  const sheets = asha.service(worksheetService);
  const status = async (id: string) =>
    (await sheets.getWrkshtStat({ id, asked: 'S@5' })).schRes.find(({ name }) => name === 'Tara Sen')!;
  assert.equal((await status(counting!.id)).rounds, '1');
  const { submission } = await status(drawing!.id);
  assert.equal((await sheets.getWrkshtCnvs({ submission })).schRes[0]?.picture, picture);

  const ravi = actAs('9000000002', ({ otype }) => otype === 'S');
  await assert.rejects(ravi.service(worksheetService).getWrksht({ day: today(), section }), refused(1001));
  const { grpList } = await asha.service(dwrChatService).getGroup();
  const { xg: group, orgId: branch } = grpList.find(({ name }) => name === '5 A')!;
  assert.ok((await sheets.getWsDtls({ month, year, branch, group })).schRes.some(({ day }) => day === today()));
});

test('what was left undone when a month ends can still be handed in', async () => {
  const tara = actAs('9000000006', ({ oname }) => oname === 'Greenfield School');
  const sheets = tara.service(worksheetService);
  const [year, month] = today().split('-');
  const first = Date.parse(`${year}-${month}-01`);
  const [yesterday, lastWeek] = [1, 8].map(days => new Date(first - days * 86_400_000).toISOString().slice(0, 10));
  for (const day of [yesterday!, lastWeek!])
    store.run(
      `insert into worksheet(branch, class, section, day, code, subject, topic, creator)
       select branch, class, section, ?, code, subject, topic, creator from worksheet where code = 'colour-fish'`,
      day,
    );
  const days = async () => (await sheets.getWsDtlsStu({ month, year })).schRes.map(({ day }) => day);
  assert.deepEqual(
    (await days()).filter(day => day < `${year}-${month}`),
    [yesterday],
  );
  const { freason: section } = await sheets.getWsDtlsStu({ month, year });
  const [sheet] = (await sheets.getWrksht({ day: yesterday!, section })).schRes;
  const work = `data:image/png;base64,${'iVBORw0KGgo'.repeat(600)}`;
  await sheets.wrkshtSubmit({ id: sheet!.id, work, stars: '', kind: 'C' });
  assert.ok(!(await days()).includes(yesterday!));
});

test('staff of a class hand worksheets out, once for each day, and take them back', async () => {
  const asha = actAs('9000000001').service(worksheetService);
  const tara = actAs('9000000006', ({ oname }) => oname === 'Greenfield School').service(worksheetService);
  const [year, month] = today().split('-');
  const { freason: section } = await tara.getWsDtlsStu({ month, year });
  const sheet = { section, day: today(), code: 'add-10', subject: 'Mathematics', topic: 'Adding', stars: '10' };
  const found = async (who: typeof asha) =>
    (await who.getWrksht({ day: today(), section })).schRes.filter(({ code }) => code === sheet.code);
  await asha.addWrkshtHw(sheet);
  const [given] = await found(tara);
  assert.deepEqual([given?.stars, given?.creator, given?.topic], ['10', 'Asha Rao', 'Adding']);

  const ravi = actAs('9000000002', ({ otype }) => otype === 'S').service(worksheetService);
  const coach = actAs('9000000009').service(worksheetService);
  for (const other of [ravi, coach, tara]) await assert.rejects(other.addWrkshtHw(sheet), refused(1001));
  for (const [wrong, code] of [
    [{}, 2000],
    [{ day: '2020-01-01' }, 2000],
    [{ day: '2099-01-01' }, 2000],
    [{ day: '2026-02-30' }, 1002],
    [{ stars: '-1' }, 1002],
    [{ code: '<b>' }, 1002],
    [{ topic: ' ' }, 1002],
  ] as const)
    await assert.rejects(asha.addWrkshtHw({ ...sheet, ...wrong }), refused(code), JSON.stringify(wrong));

  const id = given!.id;
  await asha.delWrkshtHw({ id, deleted: 'Y' });
  assert.deepEqual(await found(tara), []);
  // Somebody was still playing.
  await assert.rejects(tara.wrkshtSubmit({ id, work: '2', stars: '10', kind: 'D' }), refused(2000));
  await asha.addWrkshtHw(sheet);
  await assert.rejects(asha.delWrkshtHw({ id, deleted: 'N' }), refused(2000));
  assert.equal((await found(tara)).length, 1);
});
