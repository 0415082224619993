import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { dwrCommunityGroupService } from '../../contract/services/community.ts';
import { dwrFCMService } from '../../contract/services/feed.ts';
import { promotionService } from '../../contract/services/promotions.ts';
import { store } from '../store/store.ts';
import { type Acting, actAs, openDemo } from '../testing.ts';

before(openDemo);
const refused = (code: number) => ({ name: 'Refused', code });

const banner = { colour: '7', heading: 'Open day', subheading: 'On Saturday', summary: '' };
const find = async (who: Acting) =>
  (await who.service(dwrCommunityGroupService).pollPost({ newest: '0' })).prmtnList.find(({ heading }) =>
    heading.startsWith(banner.heading),
  );
const heard = async (who: Acting) => {
  const feed = who.service(dwrFCMService);
  const read = who.account.role === 'S' ? feed.getFirstNotificationS : feed.getFirstNotificationE;
  return (await read({ mark: 0 })).fcmBeanList.filter(({ fmsg }) => fmsg === 'Open day\nCome early').length;
};

test('a promotion is there for exactly its audience, which hears of it once', async () => {
  const [asha, isha, nina] = [actAs('9000000001'), actAs('9000000011'), actAs('9000000008')];
  const [leela, omar] = [actAs('9000000012'), actAs('9000000009')];
  const sees = () => Promise.all([asha, isha, nina, leela, omar].map(async who => !!(await find(who))));
  const [own, others] = [asha.service(promotionService), leela.service(promotionService)];

  const id = (await own.addPromotion({ ...banner, reach: asha.account.bid })).lastInsertId;
  assert.deepEqual(await sees(), [true, true, false, false, false]);
  await assert.rejects(nina.service(promotionService).getPromotionHd({ id }), refused(1001));
  await own.updPromotionStat({ id, published: 'Y' });
  assert.deepEqual(await sees(), [true, true, true, false, false]);
  await own.addPromotionNotify({ promotion: id, text: 'Come early' });
  assert.deepEqual(await Promise.all([asha, isha, nina, leela, omar].map(heard)), [1, 1, 1, 0, 0]);

  await own.updPromotion({ ...banner, reach: asha.account.oid, id });
  assert.deepEqual(await sees(), [true, true, true, true, false]);
  // Another branch reads it, and changes nothing.
  const detail = (await own.addPromotionHd({ promotion: id, heading: 'Tea', text: '' })).lastInsertId;
  assert.equal((await others.getPromotionHd({ id })).schRes[0]?.heading, 'Tea');
  for (const call of [
    others.updPromotion({ ...banner, reach: '', id }),
    others.updPromotionStat({ id, published: 'N' }),
    others.delPromotionHd({ id: detail }),
    nina.service(promotionService).delPromotion({ id }),
    omar.service(promotionService).getPromotionHd({ id }),
  ])
    await assert.rejects(call, refused(1001));

  await own.delPromotion({ id });
  assert.deepEqual(await sees(), [false, false, false, false, false]);
  await assert.rejects(own.addPromotionHd({ promotion: id, heading: 'Tea', text: '' }), refused(1001));
  assert.equal(store.one('select 1 from promotion_detail where id = ?', detail), undefined);
});

test('two who edit a promotion lose nothing, and only own pictures come into its gallery', async () => {
  const asha = actAs('9000000001');
  const own = asha.service(promotionService);
  const reach = asha.account.bid;
  const id = (await own.addPromotion({ ...banner, reach })).lastInsertId;
  await own.updPromotion({ ...banner, reach, id, heading: 'Open days', changed: 'heading' });
  await own.updPromotion({ ...banner, reach, id, colour: '2', changed: 'colour' });
  const { heading, colour } = (await find(asha))!;
  assert.deepEqual([heading, colour], ['Open days', '2']);
  for (const wrong of [{ heading: ' ' }, { colour: '11' }, { colour: 'red' }, { summary: 'a'.repeat(1001) }])
    await assert.rejects(own.addPromotion({ ...banner, reach, ...wrong }), refused(1002));

  const add = (file: string, type: string, module = 'PRMTN') => {
    store.run(
      `insert into file(id, account, organisation, module, name, type, size, preview, time)
       values (?, ?, 12, ?, 'a.jpg', ?, 1, 0, 0)`,
      ...[file, asha.account.accountid, module, type],
    );
    return own.addPromotionGal({ promotion: id, files: [`${file}@a.jpg@1@`] });
  };
  await assert.rejects(add('f01', 'application/octet-stream'), refused(1002));
  await assert.rejects(add('f02', 'image/jpeg', 'CHAT'), refused(1002));
  await add('f03', 'image/jpeg');
  await own.delPromotionGal({ promotion: id, file: 'f02' });
  assert.deepEqual((await own.getPromotionHd({ id })).maxList, [{ file: 'f03', name: 'a.jpg', size: '1' }]);
  await own.delPromotionGal({ promotion: id, file: 'f03' });
  assert.equal(store.one("select 1 from file where id = 'f03'"), undefined);
});
