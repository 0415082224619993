/** Stories of people whose phones are connected to different servers, which share one database. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { FrameLocator } from '@playwright/test';
import { adding, communityService, noneOnPhone } from '../contract/services/community.ts';
import { test as base, expect, groupRow, Person, people, type Server, startServer } from './fixture.ts';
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
    // Both servers find the database empty when they start, and only one of them may fill it.
    const servers = await Promise.all([startServer(shared), startServer(shared)]);
    await use(servers);
    await Promise.all(servers.map(server => server.remove()));
    rmSync(data, { recursive: true, force: true });
  },
});

test('a teacher and a student on different servers chat, also after one of the servers was down', async ({
  browser,
  servers,
}) => {
  const persons = await Promise.all(
    servers.map(async server => new Person(await (await browser.newContext()).newPage(), server)),
  );
  const [ravi, nina] = persons as [Person, Person];
  await Promise.all([ravi.signIn(people.ravi.number), nina.signIn(people.nina.number)]);
  await Promise.all([ravi.open(/Greenfield/), nina.open('Nina Paul')]);
  const chats = await Promise.all(persons.map(person => person.go('Chat')));
  const [teacher, student] = chats as [FrameLocator, FrameLocator];
  const send = async (chat: FrameLocator, text: string) => {
    await chat.getByRole('textbox', { name: 'Message' }).fill(text);
    await chat.getByRole('button', { name: 'Send', exact: true }).click();
  };
  /**
   * Sends a message while the receiver has another module open. The receiver's chat doesn't ask for messages then, so the
   * server has to announce the message.
   */
  async function sendWhileAway(sendersChat: FrameLocator, text: string, receiver: Person, receiversChat: FrameLocator) {
    await receiver.go('Share');
    await send(sendersChat, text);
    await expect(groupRow(receiversChat, '7 B')).toContainText(text);
    await receiver.go('Chat');
    await groupRow(receiversChat, '7 B').click();
  }
  await groupRow(teacher, '7 B').click();
  await sendWhileAway(teacher, 'The bus leaves at eight', nina, student);
  await teacher.getByRole('button', { name: 'Back' }).click();
  await sendWhileAway(student, 'I shall be there', ravi, teacher);

  // Ravi's server is down while Nina writes. Her message reaches him once the server is back.
  await servers[0].stop();
  await send(student, 'Is there room for my brother?');
  await expect(student.getByRole('listitem').last().getByRole('img', { name: 'Sent' })).toBeVisible();
  await servers[0].start();
  await expect(teacher.getByText('Is there room for my brother?')).toBeInViewport();

  await Promise.all(persons.map(({ page }) => page.context().close()));
});

test('the server goes on working after the database was down for some seconds', async ({
  browser,
  database,
  servers: [server],
}) => {
  const nina = new Person(await (await browser.newContext()).newPage(), server);
  await nina.signIn(people.nina.number);
  await nina.open('Nina Paul');
  const community = nina.service(communityService);
  const [post] = (await community.newPosts({ newest: noneOnPhone })).posts;
  // The server finds the author and counts the comments by itself, so `author` and `counted` can be empty.
  const comment = (text: string) =>
    community.addComment({ post: post!.key, text, action: adding, author: '', counted: '' });
  await comment('Which hall?');
  await comment('And when?');
  // The server hasn't announced these comments yet when the database stops.
  await database.restart(6000);
  await expect(() => comment('See you there')).toPass();
  await nina.page.context().close();
});
