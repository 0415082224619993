import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { commonCodes } from '../../contract/codes.ts';
import { noAnchor } from '../../contract/pages.ts';
import { noneOnPhone } from '../../contract/services/community.ts';
import { filesInStrip, timelineService } from '../../contract/services/timelines.ts';
import { type ActingPerson, actAs, demoPhones, openDemo, refused } from '../testing.ts';

before(openDemo);

test('a post on several pages is found there and in its writer’s timeline, by those who see the pages', async () => {
  const asha = actAs(demoPhones.asha);
  const colleague = actAs(demoPhones.isha);
  const inAnotherBranch = actAs(demoPhones.leela);
  const inAnotherInstitute = actAs(demoPhones.omar);
  const ashasService = asha.service(timelineService);
  const ashasKey = (await ashasService.ownDetails()).people[0]!.key;
  const pages = (await ashasService.newPosts({ newest: noneOnPhone })).pages.filter(({ name }) =>
    /Sports|Library/.test(name),
  );
  const keys = pages.map(({ key }) => key);
  const text = 'Sports day on Friday';
  const ignoredByServer = { names: [], kinds: [], shared: false, severalPages: true, everyPage: false };
  await ashasService.addPost({ text, files: [], pages: keys, owner: asha.account.branch, ...ignoredByServer });

  /** How often the post is in Asha's timeline, as this person sees it. */
  const countSeenBy = async (who: ActingPerson) => {
    const { posts } = await who.service(timelineService).posts({ key: ashasKey, keyType: 'person' });
    return posts.filter(one => one.text === text).length;
  };
  // The timeline has the post once for each of the two pages.
  assert.equal(await countSeenBy(asha), 2);
  assert.equal(await countSeenBy(colleague), 2);
  assert.equal(await countSeenBy(inAnotherBranch), 0);
  assert.equal(await countSeenBy(inAnotherInstitute), 0);
  const { posts } = await ashasService.postsOfPages({ pages: keys, flags: [] });
  // The newest posts come first: this one, once for each of the two pages.
  assert.deepEqual(new Set(posts.slice(0, 2).map(({ pageKey }) => pageKey)), new Set(keys));
  assert.ok(posts.every(({ pageKey }) => keys.includes(pageKey)));

  // In the demo Asha has posted pictures, but no documents.
  const { pictures, documents } = await ashasService.posts({ key: ashasKey, keyType: 'person' });
  assert.deepEqual(documents, []);
  const picturesAfter = async (anchor: string) =>
    (await ashasService.postedFiles({ person: ashasKey, kind: 'pictures', anchor })).files;
  const allPictures = await picturesAfter(noAnchor);
  assert.ok(allPictures.length);
  assert.deepEqual(pictures, allPictures.slice(0, filesInStrip));
  assert.deepEqual(await picturesAfter(allPictures.at(-1)!.key), []);
});

test('when two people change the name and the reach of a page at once, both changes are kept', async () => {
  const asha = actAs(demoPhones.asha).service(timelineService);
  const isha = actAs(demoPhones.isha).service(timelineService);
  const sciencePage = async () =>
    (await asha.newPosts({ newest: noneOnPhone })).pages.find(({ name }) => /^Science/.test(name))!;
  const { key: page, name } = await sciencePage();
  const ignoredByServer = { audience: [], owner: '' };
  // Both send the page as they have seen it, apart from their own change. The page's reach is called `kind` there.
  const seen = { page, name, text: '', kind: 'branch', replies: true, active: true, ...ignoredByServer };
  await asha.changePage({ ...seen, name: 'Science Evenings', changed: 'name', seen: [name] });
  await isha.changePage({ ...seen, kind: 'institute', changed: 'reach', seen: ['branch'] });
  const { name: newName, kind } = await sciencePage();
  assert.deepEqual([newName, kind], ['Science Evenings', 'institute']);
  // Isha can replace the new name only once she has seen it.
  const renameTo = (newName: string, seenName: string) =>
    isha.changePage({ ...seen, name: newName, changed: 'name', seen: [seenName] });
  await assert.rejects(renameTo('Science Fair', name), refused(commonCodes.changedMeanwhile));
  await renameTo('Science Fair', newName);
  assert.equal((await sciencePage()).name, 'Science Fair');
});
