/** A deployment of several servers on one database: people who have reached different ones work together. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { FrameLocator } from '@playwright/test';
import { adding, communityService } from '../contract/services/community.ts';
import { test as base, expect, Person, people, type Server, startServer } from './fixture.ts';
import { startPostgres, whyNoPostgres } from './postgres.ts';

type Database = Awaited<ReturnType<typeof startPostgres>>;
const test = base.extend<{ database: Database; servers: [Server, Server] }>({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner wants this form
  database: async ({}, use) => {
    const why = whyNoPostgres();
    if (why) console.log(`Not tried with two servers: ${why}`);
    base.skip(!!why, why);
    const database = await startPostgres();
    await use(database);
    await database.stop();
  },
  servers: async ({ database }, use) => {
    const data = mkdtempSync(join(tmpdir(), 'orvellium-'));
    const shared = { ORVELLIUM_DATABASE: database.address, ORVELLIUM_DATA: data };
    // Both find the database empty, and one of them fills it.
    const servers = await Promise.all([startServer(shared), startServer(shared)]);
    await use(servers);
    await Promise.all(servers.map(server => server.end()));
    rmSync(data, { recursive: true, force: true });
  },
});

test('a teacher and a student who reached different servers talk, and one server ends meanwhile', async ({
  browser,
  servers,
}) => {
  const both = await Promise.all(
    servers.map(async server => new Person(await (await browser.newContext()).newPage(), server)),
  );
  const [ravi, nina] = both as [Person, Person];
  await Promise.all([ravi.signIn(people.ravi.number), nina.signIn(people.nina.number)]);
  await Promise.all([ravi.open(/Greenfield/), nina.open('Nina Paul')]);
  const chats = await Promise.all(both.map(person => person.go('Chat')));
  const [teacher, student] = chats as [FrameLocator, FrameLocator];
  const card = (chat: FrameLocator) =>
    chat.getByRole('list', { name: 'Groups' }).getByRole('button', { name: /^(\w+ )?7 B/ });
  const say = async (chat: FrameLocator, text: string) => {
    await chat.getByRole('textbox', { name: 'Message' }).fill(text);
    await chat.getByRole('button', { name: 'Send', exact: true }).click();
  };
  /** A chat that is not on view asks for nothing by itself: it has to be told. */
  async function hears(person: Person, chat: FrameLocator, other: FrameLocator, text: string) {
    await person.go('Share');
    await say(other, text);
    await expect(card(chat).first()).toContainText(text);
    await person.go('Chat');
    await card(chat).first().click();
  }
  await card(teacher).first().click();
  await hears(nina, student, teacher, 'The bus leaves at eight');
  await teacher.getByRole('button', { name: 'Back' }).click();
  await hears(ravi, teacher, student, 'I shall be there');

  await servers[0].stop();
  await say(student, 'Is there room for my brother?');
  await expect(student.getByRole('listitem').last().getByRole('img', { name: 'Sent' })).toBeVisible();
  await servers[0].start();
  await expect(teacher.getByText('Is there room for my brother?')).toBeInViewport();

  await Promise.all(both.map(({ page }) => page.context().close()));
});

test('the database is away while comments wait to be told, and the servers find it again', async ({
  browser,
  database,
  servers: [server],
}) => {
  const nina = new Person(await (await browser.newContext()).newPage(), server);
  await nina.signIn(people.nina.number);
  await nina.open('Nina Paul');
  const community = nina.service(communityService);
  const [post] = (await community.newPosts({ newest: '0' })).posts;
  const comment = (text: string) =>
    community.addComment({ post: post!.key, text, action: adding, author: '', counted: '' });
  await comment('Which hall?');
  await comment('And when?');
  await database.restart(6000);
  await expect(async () => void (await comment('See you there'))).toPass();
  await nina.page.context().close();
});
