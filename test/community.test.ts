import { statSync } from 'node:fs';
import { commonCodes, communityCodes } from '../contract/codes.ts';
import { dayLength } from '../contract/dates.ts';
import { orgTypes } from '../contract/records.ts';
import { adding, communityService, postsAtOnce } from '../contract/services/community.ts';
import { callsOf, type DemoPerson, expect, type Person, people, test } from './fixture.ts';

/** Sent as the newest post of a phone that has no posts yet. */
const noPosts = '0';
/** The parameters of a new post that the server doesn't need, or that are empty in these stories. */
const otherPostFields = {
  names: [],
  files: [],
  kinds: [],
  shared: false,
  severalPages: false,
  everyPage: false,
  owner: '',
};

/** Signs in, opens the account and returns the page of the community, with which the app begins. */
async function openShare(person: Person, { number, account }: DemoPerson) {
  await person.signIn(number);
  await person.open(account);
  const share = person.module('Share');
  await share.getByRole('listitem').first().waitFor();
  return share;
}
type Share = Awaited<ReturnType<typeof openShare>>;
const post = (share: Share, text: string) => share.locator('li[data-post]').filter({ hasText: text });

/** The code with which the server refuses a call, or 0 when it accepts the call. */
const refusal = (call: Promise<unknown>) =>
  call.then(
    () => 0,
    (error: { code?: number }) => error.code,
  );

test('only a long post has a button to read more, which also folds it again', async ({ person }) => {
  const isha = await person();
  const share = await openShare(isha, people.isha);
  await share.getByRole('button', { name: 'Science Club' }).first().click();
  const write = async (text: string) => {
    await share.getByRole('button', { name: 'Write Something' }).click();
    await share.getByPlaceholder('Type a message').fill(text);
    await share.getByRole('button', { name: 'Post', exact: true }).click();
  };
  await write('Long ago, on a hill. '.repeat(20));
  const longPost = post(share, 'Long ago');
  await longPost.getByRole('button', { name: 'Read more' }).click();
  await longPost.getByRole('button', { name: 'Read Less' }).click();
  await expect(longPost.getByRole('button', { name: 'Read more' })).toBeVisible();
  await write('Bring your telescope.');
  await expect(post(share, 'telescope')).toBeVisible();
  await expect(post(share, 'telescope').getByRole('button', { name: /^Read/ })).toBeHidden();
});

test('a post reaches the others at once, and everybody sees the same counts', async ({ person }) => {
  const isha = await person();
  const nina = await person();
  const [writer, reader] = await Promise.all([openShare(isha, people.isha), openShare(nina, people.nina)]);
  // Each post of the club has a button with the club's name, which opens its page.
  await writer.getByRole('button', { name: 'Science Club' }).first().click();
  await writer.getByRole('button', { name: 'Write Something' }).click();
  await writer.getByRole('button', { name: 'Post', exact: true }).click();
  await expect(isha.page.getByText('Nothing to post')).toBeVisible();
  const chooser = isha.page.waitForEvent('filechooser');
  await writer.getByRole('button', { name: 'Document' }).click();
  await (await chooser).setFiles({ name: 'a,b@c.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') });
  await writer.getByRole('button', { name: 'Remove a,b@c.pdf' }).waitFor();
  await writer.getByPlaceholder('Type a message').fill('The telescope is <b>here</b>\nsee example.com');
  await writer.getByRole('button', { name: 'Post', exact: true }).click();

  const readersPost = post(reader, 'The telescope is here');
  await expect(readersPost).toContainText('Isha Nair posted in Science Club');
  await expect(readersPost).toContainText('a,b@c.pdf');
  await expect(readersPost.getByRole('link', { name: 'example.com' })).toBeVisible();
  await expect(reader.locator('li[data-post]').first()).toContainText('The telescope');

  // A love that the server never got is taken back, and can be given again.
  await nina.page.route(callsOf(communityService, 'lovePost'), route => route.abort(), { times: 1 });
  const heart = readersPost.getByRole('button', { name: 'Love' });
  await heart.click();
  await expect(readersPost).toContainText('0 love');
  await expect(heart).toHaveAttribute('aria-pressed', 'false');
  await heart.click();
  await expect(readersPost).toContainText('1 love');
  await expect(heart).toHaveAttribute('aria-pressed', 'true');

  // A comment that is sent again after a lost reply is added only once.
  const comment = readersPost.getByPlaceholder('Your comments here...');
  await comment.fill('May we look at Saturn?');
  await nina.loseReply(callsOf(communityService, 'addComment'));
  await readersPost.getByRole('button', { name: 'Send comment' }).click();
  await expect(readersPost).toContainText('1 comment');
  await expect(comment).toHaveValue('May we look at Saturn?');
  await readersPost.getByRole('button', { name: 'Send comment' }).click();
  await expect(comment).toHaveValue('');
  await expect(readersPost).toContainText('1 comment');

  // The page of the Science Club and the home, which lists the posts of all pages, show the same counts.
  const writersPost = post(writer, 'The telescope is here');
  await expect(writersPost).toContainText('1 love');
  await writer.getByRole('button', { name: 'Back' }).click();
  // The notification opens the post together with the comment.
  await writer.getByRole('button', { name: 'Notifications, new' }).click();
  await writer
    .getByRole('button', { name: /^Nina Paul commented on your post/ })
    .first()
    .click();
  await expect(writer.getByRole('list', { name: 'Comments' })).toContainText('May we look at Saturn?');
  await writersPost.getByRole('button', { name: 'Comment options' }).click();
  await writer.getByRole('button', { name: 'Delete' }).click();
  await writer.getByRole('button', { name: 'Yes' }).click();
  await expect(writer.getByRole('button', { name: '0 comment' })).toBeVisible();
  await writer.getByRole('button', { name: 'Back' }).click();
  await writer.getByRole('button', { name: 'Back' }).click();
  await expect(writersPost).toContainText('0 comment');
  await expect(writersPost).toContainText('1 love');

  await writer.getByRole('button', { name: 'Notifications' }).click();
  await writer.getByRole('button', { name: 'Nina Paul likes your post' }).click();
  await expect(writer.getByRole('heading', { name: 'Post' })).toBeVisible();
  await writersPost.getByRole('button', { name: 'Post options' }).click();
  await writer.getByRole('button', { name: 'Delete' }).click();
  await writer.getByRole('button', { name: 'Yes' }).click();
  await expect(readersPost).toBeHidden();
});

test('who shares the photos of a post gets all of them in full size, also those that are not on the screen', async ({
  person,
}) => {
  const isha = await person();
  const nina = await person();
  const [writer, reader] = await Promise.all([openShare(isha, people.isha), openShare(nina, people.nina)]);
  let startDownloads = () => {};
  const mayDownload = new Promise<void>(resolve => {
    startDownloads = resolve;
  });
  await nina.page.route('**/Upload/download/**', async route => {
    await mayDownload;
    await route.continue();
  });
  await writer.getByRole('button', { name: 'Science Club' }).first().click();
  await writer.getByRole('button', { name: 'Write Something' }).click();
  const chooser = isha.page.waitForEvent('filechooser');
  await writer.getByRole('button', { name: 'Photos', exact: true }).click();
  // A post can have 15 photos.
  const photos = ['books', 'cup', 'forces', 'garden', 'rocket'].flatMap(name => {
    const path = `server/demo/pictures/${name}.jpg`;
    return [path, path, path];
  });
  await (await chooser).setFiles(photos);
  await expect(writer.getByRole('button', { name: /^Remove/ })).toHaveCount(photos.length);
  await writer.getByPlaceholder('Type a message').fill('Sports day');
  await writer.getByRole('button', { name: 'Post', exact: true }).click();
  await expect(post(reader, 'Sports day').getByRole('button', { name: '+11 more' })).toBeVisible();
  // The preview stays on view until the photo itself can be drawn. For this, both need the same element.
  const firstPhoto = post(reader, 'Sports day')
    .getByRole('button', { name: /\.jpg$/ })
    .first();
  const picture = await firstPhoto.locator('img').elementHandle();
  startDownloads();
  await expect.poll(() => picture!.getAttribute('src')).toMatch(/^blob:/);

  // This browser has no share sheet, so it saves the photos.
  const saved: Promise<string>[] = [];
  nina.page.on('download', download => saved.push(download.path()));
  await post(reader, 'Sports day').getByRole('button', { name: 'Share photos' }).click();
  await expect.poll(() => saved.length).toBe(photos.length);
  const sizes = (await Promise.all(saved)).map(path => statSync(path).size);
  // The small pictures that people see until a photo has loaded have less than 14 KB.
  expect(Math.min(...sizes)).toBeGreaterThan(18_000);
});

test('a phone whose clock has stayed in last year knows which news were seen', async ({ person }) => {
  const lena = await person();
  await lena.page.clock.install({ time: Date.now() - 400 * dayLength });
  const share = await openShare(lena, people.lena);
  await share.getByRole('button', { name: 'Notifications, new' }).click();
  const marks = share.getByRole('img', { name: 'New', exact: true });
  await expect(marks.first()).toBeVisible();
  await lena.page.reload();
  await lena.open('Lena Voss');
  await share.getByRole('button', { name: 'Notifications' }).click();
  await expect(share.getByText('added a new post').first()).toBeVisible();
  await expect(marks).toHaveCount(0);
});

test('a press on the back key while a post is being saved leads only one screen back', async ({ person }) => {
  const isha = await person();
  const share = await openShare(isha, people.isha);
  await share.getByRole('button', { name: 'Science Club' }).first().click();
  await share.getByRole('button', { name: 'Write Something' }).click();
  await share.getByPlaceholder('Type a message').fill('Telescopes at eight');
  // The call that saves the post doesn't reach the server until `release` is called.
  let release = () => {};
  const released = new Promise<void>(done => {
    release = done;
  });
  await isha.page.route(callsOf(communityService, 'addPost'), route => released.then(() => route.continue()));
  const sent = isha.page.waitForRequest(callsOf(communityService, 'addPost'));
  await share.getByRole('button', { name: 'Post', exact: true }).click();
  await sent;
  await isha.page.keyboard.press('Escape');
  await expect(share.getByText('Still saving')).toBeVisible();
  release();
  await expect(share.getByText('Still saving')).toBeHidden();
  await expect(post(share, 'Telescopes at eight')).toBeVisible();
  await expect(share.getByRole('heading', { name: 'Science Club' })).toBeVisible();
});

test('an open page gets new posts and loses deleted ones', async ({ person }) => {
  const omar = await person();
  const lena = await person();
  await omar.signIn(people.omar.number);
  await omar.open('Omar Khan');
  const share = await openShare(lena, people.lena);
  await share.getByRole('button', { name: 'Exam Desk' }).first().click();
  const page = share.locator('.screen:not(.covered)');
  await page.getByText('Mock test 6').waitFor();
  const service = omar.service(communityService);
  const { pages } = await service.newPosts({ newest: noPosts });
  const examDesk = pages.find(({ name }) => name === 'Exam Desk')!;
  const { key } = await service.addPost({ ...otherPostFields, pages: [examDesk.key], text: 'Rooms have changed' });
  const first = page.getByRole('listitem').first();
  await expect(first).toContainText('Rooms have changed');
  // Everybody who sees the post gets its new count, not only its author.
  await service.lovePost({ post: key, action: adding, author: '' });
  await expect(first).toContainText('1 love');
  await service.deletePost({ post: key });
  await expect(page.getByText('Rooms have changed')).toHaveCount(0);
  expect(await refusal(service.deletePost({ post: key }))).toBe(communityCodes.postGone);
  await service.setPageState({ page: examDesk.key, action: 'withdraw', instituteType: orgTypes.coaching });
  await expect(page.getByText('This page is no longer there.')).toBeVisible();
});

test('older posts come while scrolling, each once and in order', async ({ person }) => {
  const meera = await person();
  const share = await openShare(meera, people.meera);
  await expect(share.locator('li[data-post]')).toHaveCount(postsAtOnce);
  // This is the oldest post, which is loaded only after scrolling.
  await share.getByText('Welcome to the community of Greenfield School').waitFor({ state: 'detached' });
  await share
    .locator('.scroll')
    .first()
    .evaluate(area => area.scrollTo(0, area.scrollHeight));
  await expect(share.getByText('Welcome to the community of Greenfield School')).toBeAttached();
  const ids = await share
    .locator('li[data-post]')
    .evaluateAll(list => list.map(one => Number((one as HTMLElement).dataset.post)));
  // The demo has 19 posts for Meera. The newest one comes first, and it has the highest id.
  expect(ids).toHaveLength(19);
  expect(ids).toEqual([...new Set(ids)].sort((a, b) => b - a));

  // These posts leave the feed with their page, also the one that came while scrolling.
  const asha = await person();
  await asha.signIn(people.asha.number);
  await asha.open('Asha Rao');
  const oldPost = share.getByText('The reading challenge has begun');
  await expect(oldPost).toBeAttached();
  const service = asha.service(communityService);
  const { pages } = await service.newPosts({ newest: noPosts });
  const { key } = pages.find(({ name }) => name === 'Library Corner')!;
  await service.setPageState({ page: key, action: 'withdraw', instituteType: orgTypes.school });
  await expect(oldPost).toHaveCount(0);
});

test('without a network the phone shows the posts that it has stored, and it connects again by itself', async ({
  person,
  server,
}) => {
  const lena = await person();
  const share = await openShare(lena, people.lena);
  // The phone keeps this unsent comment until it is connected again.
  const commentField = post(share, 'Mock test 6').getByPlaceholder('Your comments here...');
  await commentField.fill('Is the key');
  await server.stop();
  await lena.page.reload();
  await lena.open('Lena Voss');
  await expect(share.getByRole('status').filter({ hasText: 'Offline' })).toBeVisible();
  await expect(share.getByRole('listitem').first()).toContainText('Mock test 6');
  await expect(share.getByRole('button', { name: 'Love' })).toHaveCount(0);
  await share.getByRole('button', { name: 'Search' }).click();
  await share.getByRole('searchbox').fill('PUZ');
  await expect(share.getByRole('button', { name: 'Maths Puzzles' })).toBeVisible();
  await share.getByRole('button', { name: 'Back' }).click();
  await server.start();
  await expect(share.getByRole('button', { name: 'Love' }).first()).toBeVisible();
  await expect(share.getByRole('status').filter({ hasText: 'Offline' })).toBeHidden();
  await expect(commentField).toHaveValue('Is the key');
});

test('only people with the right to manage pages find the buttons for that, and the server refuses all others', async ({
  person,
}) => {
  /** `ownName` is the name on the person's own posts. */
  const cases = [
    { who: people.nina, ownName: 'Nina Paul', manages: false },
    { who: people.devAtWork, ownName: 'Dev Roy', manages: false },
    { who: people.isha, ownName: 'Isha Nair', manages: true },
    { who: people.asha, ownName: 'Asha Rao', manages: true },
  ];
  const opened = cases.map(async one => {
    const someone = await person();
    return { ...one, someone, share: await openShare(someone, one.who) };
  });
  for (const { someone, who, ownName, manages, share } of await Promise.all(opened)) {
    await share.getByRole('button', { name: 'Pages' }).click();
    await expect(share.getByRole('button', { name: 'Add Page' })).toHaveCount(manages ? 1 : 0);
    // This page is withdrawn, so that only those who manage the pages still see it.
    await expect(share.getByRole('button', { name: 'Summer Camp' }).first()).toBeVisible({ visible: manages });
    await share.getByRole('button', { name: 'Library Corner' }).first().click();
    // The feed, over which the page slides, has the post too.
    await share.getByText('Forty new books').last().waitFor();
    await expect(share.getByRole('button', { name: 'Write Something' })).toHaveCount(manages ? 1 : 0);

    const service = someone.service(communityService);
    const { pages, posts } = await service.newPosts({ newest: noPosts });
    const page = pages.find(({ name }) => name === 'Library Corner')!.key;
    const othersPost = posts.find(({ author }) => author !== ownName)!;
    const postWithComments = posts.find(one => one.comments)!;
    const { comments } = await service.comments({ post: postWithComments.key });
    const newPost = { ...otherPostFields, pages: [page], text: 'Hello' };
    // The audience "0" means that the page is for one branch.
    const newPage = { name: `Club ${who.number}`, text: '', kind: 'branch', audience: ['0'], replies: true, owner: '' };
    const codes = [
      await refusal(service.addPost(newPost)),
      await refusal(service.addPage(newPage)),
      await refusal(service.changePage({ ...newPage, page, active: true, name: 'Library Corner', seen: [] })),
      await refusal(service.showPostOnWebsite({ post: othersPost.key, shown: true })),
      await refusal(service.deleteComment({ comment: comments[0]!.key })),
      await refusal(service.deletePost({ post: othersPost.key })),
    ];
    const expectedCode = manages ? 0 : commonCodes.notAllowed;
    expect(codes).toEqual(codes.map(() => expectedCode));
    // A person's second love doesn't count.
    const love = { post: posts.at(-1)!.key, action: adding, author: '' };
    expect(await service.lovePost(love)).toEqual(await service.lovePost(love));
    // Nobody can attach a file that they have not uploaded themselves.
    if (manages) {
      const postWithFile = { ...newPost, files: ['f00@of-others.jpg@1@'] };
      expect(await refusal(service.addPost(postWithFile))).toBe(commonCodes.notValid);
    }
    // Nobody can delete the main page of an institute, not even those who manage its pages.
    const main = pages.find(({ name }) => name === 'Greenfield School')!.key;
    expect(await refusal(service.setPageState({ page: main, action: 'delete', instituteType: orgTypes.school }))).toBe(
      commonCodes.notAllowed,
    );
    // Nobody can guess the key of a page.
    expect(await refusal(service.posts({ key: `${page.slice(0, -3)}abc`, keyType: 'page' }))).toBe(
      commonCodes.notAllowed,
    );
  }
});

test('a page is made, withdrawn, renamed and deleted', async ({ person }) => {
  const omar = await person();
  const share = await openShare(omar, people.omar);
  await share.getByRole('button', { name: 'Pages' }).click();
  await share.getByRole('button', { name: 'Add Page' }).click();
  await share.getByLabel('Name of your Page').fill('ab');
  await share.getByRole('button', { name: 'Submit' }).click();
  await expect(share.getByText('Minimum allowed length - 3')).toBeVisible();
  await share.getByLabel('Name of your Page').fill('Chess <Club>');
  await share.getByRole('button', { name: 'Submit' }).click();
  const row = share.getByRole('listitem').filter({ hasText: 'Chess <Club>' });
  const choose = async (option: string) => {
    await row.getByRole('button', { name: 'Options' }).click();
    await share.getByRole('button', { name: option, exact: true }).click();
  };
  await choose('Withdraw');
  await expect(row).toContainText('Withdrawn');
  await choose('Publish');
  await expect(row).not.toContainText('Withdrawn');
  await choose('Edit');
  await share.getByLabel('Name of your Page').fill('Chess Evenings');
  await share.getByRole('button', { name: 'Save' }).click();
  await expect(row).toHaveCount(0);
  const renamed = share.getByRole('listitem').filter({ hasText: 'Chess Evenings' });
  await renamed.getByRole('button', { name: 'Options' }).click();
  await share.getByRole('button', { name: 'Delete', exact: true }).click();
  await share.getByRole('button', { name: 'Yes' }).click();
  await expect(renamed).toHaveCount(0);
});

test('a student gives an e-mail address once, and a link in a mail proves it', async ({ person, server }) => {
  const maya = await person();
  await maya.signIn(people.maya.number);
  const openAccount = async () => {
    await maya.page.getByRole('button', { name: people.maya.account }).click();
    return maya.module('Share');
  };
  const share = await openAccount();
  await share.getByRole('heading', { name: 'Confirm Email' }).waitFor();
  await expect(maya.page.getByRole('navigation', { name: 'Modules' })).toBeHidden();
  const save = share.getByRole('button', { name: 'Save' });
  await save.click();
  await expect(maya.page.getByText('Can not be empty')).toBeVisible();
  // This provider has no addresses with fewer than four letters before the "@".
  await share.getByLabel('Email Address').fill('abc@gmail.com');
  await save.click();
  await expect(maya.page.getByText('Enter valid Email ID')).toBeVisible();
  await share.getByLabel('Email Address').fill(`${'maya'.repeat(10)}@example.org`);
  await save.click();
  await expect(share.getByText(/Maximum allowed .* 50/)).toBeVisible();
  // An address with a long ending is valid too.
  await share.getByLabel('Email Address').fill('maya@family.photography');
  await save.click();
  await expect(maya.page.getByText('Updated Successfully')).toBeVisible();
  await expect(maya.page.getByRole('navigation', { name: 'Modules' })).toBeVisible();
  await maya.page.reload();
  await openAccount();
  await share.getByRole('listitem').first().waitFor();
  await expect(share.getByRole('heading', { name: 'Confirm Email' })).toHaveCount(0);

  const [mail] = await (await fetch(`${server.url}/outbox.json`)).json();
  await maya.page.goto(server.url + /\/confirm\/\S+/.exec(mail.text)![0]);
  const number = maya.page.getByLabel('Mobile number');
  // This is not Maya's number.
  await number.fill('9000000062');
  await maya.page.getByRole('button', { name: 'Confirm' }).click();
  await expect(maya.page.getByRole('alert')).toContainText('not the number');
  await number.fill(people.maya.number);
  await maya.page.getByRole('button', { name: 'Confirm' }).click();
  await expect(maya.page.getByText('Your mail address is confirmed.')).toBeVisible();

  // Later the address can be removed in the profile.
  await maya.page.goto(server.url);
  await openAccount();
  const home = await maya.go('Erp');
  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('button', { name: 'Profile' }).click();
  await expect(home.getByText('maya@family.photography')).toBeVisible();
  await home.getByRole('button', { name: 'Remove Email' }).click();
  await home.getByRole('button', { name: 'Yes' }).click();
  await expect(home.getByText('maya@family.photography')).toHaveCount(0);
});
