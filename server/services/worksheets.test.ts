import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { dwrChatService } from '../../contract/services/chat.ts';
import { worksheetService } from '../../contract/services/worksheets.ts';
import { today } from '../domain/clock.ts';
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
  for (const wrong of ['https://example.org/a.png', picture.slice(0, 100), picture.replace('image/png', 'text/html')])
    await assert.rejects(submit(drawing!.id, wrong, '', 'C'), refused(1002));
  await submit(drawing!.id, picture, '', 'C');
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
