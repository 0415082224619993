import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { filesInStrip, timelineService } from '../../contract/services/timelines.ts';
import { type ActingPerson, actAs, demoPhones, openDemo } from '../testing.ts';

before(openDemo);

test('a post on several pages is found there and in its writer’s timeline, by those who see the pages', async () => {
  // An administrator, a colleague of the branch, one of another branch, and one of another institute.
  const [asha, isha, leela, omar] = [demoPhones.asha, demoPhones.isha, demoPhones.leela, demoPhones.omar].map(number =>
    actAs(number),
  );
  const ashasService = asha!.service(timelineService);
  const person = (await ashasService.contacts()).people[0]!.key;
  const pages = (await ashasService.newPosts({ newest: '0' })).pages.filter(({ name }) => /Sports|Library/.test(name));
  const keys = pages.map(({ key }) => key);
  const text = 'Sports day on Friday';
  const post = {
    text,
    files: [],
    kinds: [],
    shared: false,
    severalPages: true,
    everyPage: false,
    owner: asha!.account.branch,
  };
  await ashasService.addPost({ ...post, pages: keys, names: pages.map(({ name }) => name) });

  const countSeenBy = async (who: ActingPerson, key: string, of: 'page' | 'person') =>
    (await who.service(timelineService).post({ key, of })).posts.filter(one => one.text === text).length;
  const postsSeen = await Promise.all([asha!, isha!, leela!, omar!].map(who => countSeenBy(who, person, 'person')));
  // The timeline has the post once for each of the two pages.
  assert.deepEqual(postsSeen, [2, 2, 0, 0]);
  const { posts } = await ashasService.postsOfPages({ pages: keys, flags: [] });
  assert.deepEqual(new Set(posts.slice(0, 2).map(({ pageKey }) => pageKey)), new Set(keys));
  assert.ok(posts.every(({ pageKey }) => keys.includes(pageKey)));

  const { pictures, documents } = await ashasService.post({ key: person, of: 'person' });
  const all = (await ashasService.postedFiles({ person, kind: 'pictures', anchor: '0' })).files;
  assert.deepEqual(pictures, all.slice(0, filesInStrip));
  assert.ok(all.length && !documents!.length);
  assert.deepEqual((await ashasService.postedFiles({ person, kind: 'pictures', anchor: all.at(-1)!.key })).files, []);
});

test('when two people change the name and the reach of a page at once, both changes are kept', async () => {
  const [asha, isha] = [demoPhones.asha, demoPhones.isha].map(number => actAs(number).service(timelineService));
  const sciencePage = async () =>
    (await asha!.newPosts({ newest: '0' })).pages.find(({ name }) => /^Science/.test(name))!;
  const { key: page, name } = await sciencePage();
  const seen = { page, name, text: '', kind: 'branch', audience: ['0'], replies: true, active: true, owner: '' };
  await asha!.changePage({ ...seen, name: 'Science Evenings', changed: 'name' });
  await isha!.changePage({ ...seen, kind: 'institute', changed: 'reach' });
  const { name: newName, kind } = await sciencePage();
  assert.deepEqual([newName, kind], ['Science Evenings', 'institute']);
});
