import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { commonCodes } from '../../contract/codes.ts';
import { roles } from '../../contract/records.ts';
import { communityService, noneOnPhone } from '../../contract/services/community.ts';
import { feedService } from '../../contract/services/feed.ts';
import { promotionService } from '../../contract/services/promotions.ts';
import { pictureModule } from '../domain/promotions.ts';
import { store } from '../store/store.ts';
import { type ActingPerson, actAs, addUpload, demoPhones, openDemo, refused } from '../testing.ts';

before(openDemo);

const announcement = 'Come early';
const banner = { colour: '7', heading: 'Open day', subheading: 'On Saturday', summary: '' };
/** The promotion of these tests, if this person's community shows it. */
const findPromotion = async (who: ActingPerson) =>
  (await who.service(communityService).newPosts({ newest: noneOnPhone })).promotions.find(({ heading }) =>
    heading.startsWith(banner.heading),
  );
/** How often the promotion's announcement stands in a person's feed. */
const countNews = async (who: ActingPerson) => {
  const feed = who.service(feedService);
  const read = who.account.role === roles.student ? feed.studentFeed : feed.staffFeed;
  return (await read({ after: 0 })).items.filter(({ text }) => text === `${banner.heading}\n${announcement}`).length;
};

test('only the audience of a promotion sees it, and hears of it once', async () => {
  // Asha and Isha run the community of the branch Main, where Nina is a student. Leela runs that of another branch, and
  // Omar belongs to another institute.
  const asha = actAs(demoPhones.asha);
  const isha = actAs(demoPhones.isha);
  const nina = actAs(demoPhones.nina);
  const leela = actAs(demoPhones.leela);
  const omar = actAs(demoPhones.omar);
  const sees = () => Promise.all([asha, isha, nina, leela, omar].map(async who => !!(await findPromotion(who))));
  const office = asha.service(promotionService);
  const otherOffice = leela.service(promotionService);

  // Until a promotion is published, only those who run the community see it.
  const id = (await office.addPromotion({ ...banner, reach: asha.account.branch })).id;
  assert.deepEqual(await sees(), [true, true, false, false, false]);
  await assert.rejects(nina.service(promotionService).page({ promotion: id }), refused(commonCodes.notAllowed));
  await office.publishPromotion({ promotion: id, published: true });
  assert.deepEqual(await sees(), [true, true, true, false, false]);
  await office.announce({ promotion: id, text: announcement });
  assert.deepEqual(await Promise.all([asha, isha, nina, leela, omar].map(countNews)), [1, 1, 1, 0, 0]);

  // Now the promotion is for all branches.
  await office.changePromotion({ ...banner, reach: asha.account.organisation, promotion: id, seen: [] });
  assert.deepEqual(await sees(), [true, true, true, true, false]);
  // People of another branch can read the promotion but not change it.
  const detail = (await office.addDetail({ promotion: id, heading: 'Tea', text: '' })).id;
  assert.equal((await otherOffice.page({ promotion: id })).details[0]?.heading, 'Tea');
  const forbiddenCalls = [
    otherOffice.changePromotion({ ...banner, reach: leela.account.branch, promotion: id, seen: [] }),
    otherOffice.publishPromotion({ promotion: id, published: false }),
    otherOffice.deleteDetail({ detail }),
    nina.service(promotionService).deletePromotion({ promotion: id }),
    omar.service(promotionService).page({ promotion: id }),
  ];
  for (const call of forbiddenCalls) await assert.rejects(call, refused(commonCodes.notAllowed));

  await office.deletePromotion({ promotion: id });
  assert.deepEqual(await sees(), [false, false, false, false, false]);
  await assert.rejects(office.addDetail({ promotion: id, heading: 'Tea', text: '' }), refused(commonCodes.notAllowed));
  assert.equal(store.one('select 1 from promotion_detail where id = ?', detail), undefined);
});

test('two people who edit a promotion keep both changes, and its gallery takes only pictures that were uploaded for it', async () => {
  const asha = actAs(demoPhones.asha);
  const office = asha.service(promotionService);
  const reach = asha.account.branch;
  const id = (await office.addPromotion({ ...banner, reach })).id;
  await office.changePromotion({
    ...banner,
    reach,
    promotion: id,
    heading: 'Open days',
    changed: 'heading',
    seen: [banner.heading],
  });
  await office.changePromotion({
    ...banner,
    reach,
    promotion: id,
    colour: '2',
    changed: 'colour',
    seen: [banner.colour],
  });
  // Somebody who still sees the first heading would overwrite the new one.
  const late = { ...banner, reach, promotion: id, heading: 'Closed', changed: 'heading', seen: [banner.heading] };
  await assert.rejects(office.changePromotion(late), refused(commonCodes.changedMeanwhile));
  const { heading, colour } = (await findPromotion(asha))!;
  assert.deepEqual([heading, colour], ['Open days', '2']);
  const mistakes = {
    'an empty heading': { heading: ' ' },
    'a colour that does not exist': { colour: '11' },
    'a colour by its name': { colour: 'red' },
    'a summary that is too long': { summary: 'a'.repeat(1001) },
  };
  for (const [mistake, wrong] of Object.entries(mistakes)) {
    await assert.rejects(office.addPromotion({ ...banner, reach, ...wrong }), refused(commonCodes.notValid), mistake);
  }

  /** Adds a file of Asha's to the gallery, as if she had uploaded it under this `module`. */
  const addPicture = (file: string, type: string, module = pictureModule) =>
    office.addPictures({
      promotion: id,
      files: [addUpload(asha, { id: file, type, module, name: 'hall.jpg', size: 5 })],
    });
  // The first file is no picture, and the second one was uploaded for the chat.
  await assert.rejects(addPicture('f01', 'application/octet-stream'), refused(commonCodes.withReason));
  await assert.rejects(addPicture('f02', 'image/jpeg', 'CHAT'), refused(commonCodes.withReason));
  await addPicture('f03', 'image/jpeg');
  // This file is not in the gallery, so nothing changes.
  await office.deletePicture({ promotion: id, file: 'f02' });
  assert.deepEqual((await office.page({ promotion: id })).pictures, [{ file: 'f03', name: 'hall.jpg', size: 5 }]);
  await office.deletePicture({ promotion: id, file: 'f03' });
  assert.equal(store.one("select 1 from file where id = 'f03'"), undefined);
});
