import assert from 'node:assert/strict';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { after, before, test } from 'node:test';
import { commonCodes } from '../../contract/codes.ts';
import { videoService } from '../../contract/services/videos.ts';
import { readSiteData } from '../../contract/video-links.ts';
import { websiteVideosOf } from '../domain/videos.ts';
import { settings } from '../settings.ts';
import { type ActingPerson, actAs, demoPhones, openDemo, refused } from '../testing.ts';

/** The ids of the videos about which the server has asked the video site. */
const asked: string[] = [];
/** Stands in for the video site. It knows two videos; "closed_____" may only be played there. */
const site = createServer((request, answer) => {
  // The server sends the address of the video's page, which ends in "watch?v=open_______". In a parameter, "=" is
  // written as "%3D".
  const video = /v%3D(.{11})/.exec(request.url!)![1]!;
  asked.push(video);
  if (video === 'open_______') answer.end(JSON.stringify({ title: 'Rain', thumbnail_url: 'https://i.example/1.jpg' }));
  else answer.writeHead(video === 'closed_____' ? 401 : 404).end('No');
});
before(async () => {
  await openDemo();
  await new Promise<void>(done => site.listen(0, done));
  settings.videoSite = `http://localhost:${(site.address() as AddressInfo).port}/oembed`;
});
after(() => site.close());

test('videos reach those whom their category is for, once they are published', async () => {
  // An administrator, a teacher, a student, the administrator of another branch, and that of another institute.
  const asha = actAs(demoPhones.asha);
  const ravi = actAs(demoPhones.ravi);
  const nina = actAs(demoPhones.nina);
  const leela = actAs(demoPhones.leela);
  const omar = actAs(demoPhones.omar);
  const ashasVideos = asha.service(videoService);
  const details = { name: 'Plays', language: '', reach: 'branch' };
  /** How many videos each of them sees in a category; undefined where the category is hidden. */
  const videosSeen = (id: number) =>
    Promise.all(
      [asha, ravi, nina, leela, omar].map(async (who: ActingPerson) => {
        const { categories } = await who.service(videoService).categories();
        return categories.find(one => one.id === String(id))?.videos;
      }),
    );
  const id = (await ashasVideos.addCategory({ ...details, audience: 'students' })).id;
  const video = (await ashasVideos.addVideo({ category: id, video: 'open_______', title: 'Rain' })).id;
  // The category is for the students of the branch. Before the video is published, they see the category empty, and
  // only the administrator sees the video.
  assert.deepEqual(await videosSeen(id), [1, undefined, 0, undefined, undefined]);
  await assert.rejects(nina.service(videoService).watch({ libraryVideo: video }), refused(commonCodes.notAllowed));
  await ashasVideos.publishVideo({ libraryVideo: video, place: 'app', published: true });
  await ashasVideos.changeCategory({
    ...details,
    audience: 'everybody',
    reach: 'institute',
    category: id,
    seen: [],
  });
  assert.deepEqual(await videosSeen(id), [1, 1, 1, 1, undefined]);
  await ashasVideos.publishVideo({ libraryVideo: video, place: 'app', published: false });
  // Only the audience changes: the category is still for the whole institute.
  await ashasVideos.changeCategory({
    ...details,
    audience: 'staff',
    category: id,
    changed: 'audience',
    seen: [],
  });
  // Videos for staff alone are shown to them without being published.
  assert.deepEqual(await videosSeen(id), [1, 1, undefined, 1, undefined]);

  /** The titles of the videos on the website of this person's branch. */
  const onWebsiteOf = ({ account }: ActingPerson) =>
    websiteVideosOf({ branch: Number(account.branch), organisation: Number(account.organisation) }).map(
      ({ title }) => title,
    );
  // The category is still for the whole institute, so the website of Leela's branch shows the video too.
  await ashasVideos.publishVideo({ libraryVideo: video, place: 'website', published: true });
  assert.deepEqual([asha, leela, omar].map(onWebsiteOf), [['Rain'], ['Rain'], []]);
  // From now on the category is for Asha's branch alone.
  await ashasVideos.changeCategory({ ...details, audience: 'staff', category: id, changed: 'reach', seen: [] });
  assert.deepEqual([asha, leela].map(onWebsiteOf), [['Rain'], []]);

  const refusedIds = { 'a link': 'https://youtu.be/open_______', 'too short': 'open', empty: '' };
  for (const [mistake, wrongId] of Object.entries(refusedIds))
    await assert.rejects(
      ashasVideos.addVideo({ category: id, video: wrongId, title: 'Rain' }),
      refused(commonCodes.notValid),
      mistake,
    );
  await assert.rejects(ravi.service(videoService).deleteCategory({ category: id }), refused(commonCodes.notAllowed));
});

test('pages of the previous version can change a category, although they send letters for words', async () => {
  const videos = actAs(demoPhones.asha).service(videoService);
  const details = { name: 'Songs', language: '', reach: 'branch' };
  const { id } = await videos.addCategory({ ...details, audience: 'staff' });
  /** Changes the audience on a page that shows the category as `seen`. */
  const changeToStudents = (seen: string[]) =>
    videos.changeCategory({ ...details, audience: 'students', category: id, changed: 'audience,reach', seen });
  const forEverybody = ['A', 'B'];
  const forStaff = ['E', 'B'];
  await assert.rejects(changeToStudents(forEverybody), refused(commonCodes.changedMeanwhile));
  await changeToStudents(forStaff);
  // Pages of this version send words.
  await changeToStudents(['students', 'branch']);
});

test('the video site is asked once a day about a video', async () => {
  const ask = async (video: string) =>
    readSiteData((await actAs(demoPhones.omar).service(videoService).siteData({ video })).siteData);
  assert.deepEqual(await ask('open_______'), { title: 'Rain', picture: 'https://i.example/1.jpg', embeddable: true });
  assert.equal((await ask('closed_____'))?.embeddable, false);
  assert.equal(await ask('none_______'), undefined);
  assert.equal(await ask('no video'), undefined);
  const countBefore = asked.length;
  assert.equal((await ask('open_______'))?.title, 'Rain');
  assert.equal(asked.length, countBefore);
});
