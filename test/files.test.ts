/** Stories of attached files: people choose, upload, send, download and open them, also with a bad connection. */
import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { Frame, Route } from '@playwright/test';
import { build } from 'esbuild';
import config from '../playwright.config.ts';
import { expect, type Person, people, test } from './fixture.ts';

// The browser has a camera and a microphone that record a test picture and a tone.
test.use({
  launchOptions: {
    ...config.use!.launchOptions,
    args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  },
});

/** The code of `files-page.ts`, built as for a phone's page. */
let script = '';
test.beforeAll(async () => {
  const { outputFiles } = await build({
    entryPoints: ['test/files-page.ts'],
    bundle: true,
    write: false,
    format: 'iife',
    // Nothing is written there, but without a folder the build refuses the styles that the page imports.
    outdir: 'none',
    define: { UPDATE_KEY: '""', WEB: 'false', 'import.meta.url': 'self.location.href' },
  });
  script = outputFiles.find(({ path }) => path.endsWith('.js'))!.text;
});

/** Opens the module "Share", replaces its page by `files-page.ts`, and shows these lists of files there. */
async function filesPage(person: Person, ...lists: string[]): Promise<Frame> {
  await person.module('Share').locator('#app > *').first().waitFor();
  const frame = person.frame('/wall/');
  await frame.evaluate(script);
  await frame.getByRole('heading', { name: 'Files' }).waitFor();
  await frame.evaluate(lists => (window as unknown as { show(...lists: string[]): void }).show(...lists), lists);
  return frame;
}

interface Picked {
  name: string;
  mimeType: string;
  buffer: Buffer;
}
/** Taps a source such as "Document", and chooses files in the browser's dialog. */
async function pick({ page }: Person, frame: Pick<Frame, 'getByRole'>, source: string, files: Picked | Picked[]) {
  const chooser = page.waitForEvent('filechooser');
  await frame.getByRole('button', { name: source }).click();
  await (await chooser).setFiles(files);
}
const randomFile = (name: string, size: number): Picked => ({ name, mimeType: '', buffer: randomBytes(size) });

/** Lets the browser make pictures of the given widths and heights. */
const makePictures = async ({ page }: Person, ...sizes: [number, number][]) => {
  const data = await page.evaluate(
    sizes =>
      sizes.map(([width, height], index) => {
        const canvas = Object.assign(document.createElement('canvas'), { width, height });
        const context = canvas.getContext('2d')!;
        context.fillStyle = `hsl(${index * 70} 70% 60%)`;
        context.fillRect(0, 0, width, height);
        return canvas.toDataURL('image/png').split(',')[1]!;
      }),
    sizes,
  );
  return data.map((text, index) => ({
    name: `${index}.png`,
    mimeType: 'image/png',
    buffer: Buffer.from(text, 'base64'),
  }));
};

type Module = ReturnType<Person['module']>;
/** Opens the chat's thread of the batch Physics. */
async function openThread(person: Person) {
  const chat = await person.go('Chat');
  const group = chat.getByRole('list', { name: 'Groups' }).getByRole('button', { name: /^Physics/ });
  // Until the phone has the last message of the group, "Syncing" is shown in its place.
  await expect(group).not.toContainText('Syncing');
  await group.click();
  return chat;
}

test('every kind of file can be sent in a thread, and opens there later without a network', async ({
  phone,
  server,
}) => {
  const omar = await phone(people.omar);
  const chat = await openThread(omar);
  await chat.getByRole('button', { name: 'Attach Files' }).click();
  const document = randomFile('a@b, "ср" 100% (1).docx', 300_000);
  await pick(omar, chat, 'Photos', await makePictures(omar, [2400, 1200], [300, 400]));
  await pick(omar, chat, 'Document', document);
  await chat.getByRole('button', { name: 'Record audio' }).click();
  await expect(chat.getByText('00:02')).toBeVisible();
  await chat.getByRole('button', { name: 'Stop recording' }).click();
  // Two pictures, a document and a recording.
  const attached = chat.getByRole('button', { name: /^Remove/ });
  await expect(attached).toHaveCount(4);
  // The attached files are still there after the page was loaded again.
  await omar.page.reload();
  await omar.open('Omar Khan');
  await openThread(omar);
  await chat.getByRole('button', { name: 'Attach Files' }).click();
  await expect(attached).toHaveCount(4);
  await chat.getByRole('button', { name: 'Send', exact: true }).click();
  // "Send" also ends a recording, and waits until it is uploaded.
  await chat.getByRole('button', { name: 'Attach Files' }).click();
  await chat.getByRole('button', { name: 'Record audio' }).click();
  await expect(chat.getByText('00:03')).toBeVisible();
  await chat.getByRole('button', { name: 'Send', exact: true }).click();
  const players = (page: Module) => page.getByRole('list', { name: 'Messages' }).getByRole('button', { name: 'Play' });
  await expect(players(chat)).toHaveCount(2);

  const lena = await phone(people.lena);
  // When the preview of a picture can't be loaded, the picture itself is still shown.
  await lena.page.route('**/Upload/thumbnail/**', route => route.abort());
  /** Finds the message, and opens its pictures, recording and document. */
  const openFiles = async () => {
    // The first item is the message. The document is also an item, in the message's own list of files.
    const message = (await openThread(lena))
      .getByRole('list', { name: 'Messages' })
      .getByRole('listitem')
      .filter({ hasText: document.name })
      .first();
    await expect(message.locator('img[src^=blob]').filter({ visible: true })).toHaveCount(2);
    await message.getByRole('button', { name: 'Play' }).click();
    // A recording that plays shows the time that is left, such as "-00:01".
    await expect(message.getByText(/^-00:0/)).toBeVisible();
    // A file has a button "Cancel" until it has arrived, and only then a tap opens it.
    await expect(message.getByRole('button', { name: /^Cancel/ })).toHaveCount(0);
    const download = lena.page.waitForEvent('download');
    await message.getByRole('button', { name: document.name }).click();
    const file = await download;
    // The browser puts another character in place of the quotation mark.
    expect(file.suggestedFilename()).toMatch(/ср. 100% \(1\)\.docx$/);
    expect(readFileSync(await file.path()).equals(document.buffer)).toBe(true);
    return message;
  };
  await openFiles();
  // A recording ends when its thread is left, because there is no button any more that stops it.
  const lenasChat = lena.module('Chat');
  await players(lenasChat).last().click();
  await lenasChat.getByRole('button', { name: 'Back' }).click();
  // The player notices this within a quarter of a second.
  await lena.page.waitForTimeout(1000);
  await openThread(lena);
  await players(lenasChat).first().waitFor();
  expect(await lenasChat.getByRole('button', { name: 'Stop' }).count()).toBe(0);
  await server.stop();
  await lena.page.reload();
  await lena.open('Lena Voss');
  const message = await openFiles();
  // The phone has sent the PNG pictures as JPEG files.
  const picture = message.getByRole('button', { name: /\.jpg$/ }).first();
  // A press on the phone's back button while the picture is still opening closes the picture, not the thread.
  await picture.evaluate((button: HTMLElement) => {
    button.click();
    (window as never as { callQueue: object[] }).callQueue.push({ success: 'handleAppBack', param: [] });
  });
  await lena.page.waitForTimeout(1500);
  // An open picture has its number above it: the first of two.
  await expect(lena.page.getByText('1 / 2')).toBeHidden();
  await picture.click();
  await expect(lena.page.getByText('1 / 2')).toBeVisible();
});

test('a cancelled or failed upload can be tried again, and a message is sent only when its files are uploaded', async ({
  phone,
}) => {
  const ravi = await phone(people.ravi);
  const { page } = ravi;
  const frame = await filesPage(ravi);
  for (const { name, size, problem } of [
    { name: 'RUN.EXE', size: 1, problem: 'File type not supported.' },
    { name: 'photo.PNG', size: 1, problem: 'Please upload image using gallery.' },
    { name: 'empty.txt', size: 0, problem: 'This file is empty.' },
  ]) {
    await pick(ravi, frame, 'Document', randomFile(name, size));
    await expect(page.getByText(problem)).toBeVisible();
  }
  await pick(ravi, frame, 'Photos', [randomFile('broken.jpg', 500)]);
  await expect(page.getByText('This file is not a picture that can be shown.')).toBeVisible();
  await expect(frame.getByRole('button', { name: /^(Remove|Cancel) / })).toHaveCount(0);

  // People who cancel an upload get no message that it failed. This upload gets no reply, so there is time to cancel.
  await page.route('**/Upload/AppUpload', () => {}, { times: 1 });
  const uploadRequest = page.waitForRequest('**/Upload/AppUpload');
  await pick(ravi, frame, 'Document', randomFile('plan.txt', 5000));
  await uploadRequest;
  await frame.getByRole('button', { name: 'Cancel plan.txt' }).click();
  const retry = frame.getByRole('button', { name: 'Retry plan.txt' });
  await retry.waitFor();
  await page.waitForTimeout(1000);
  expect(await page.getByText('Upload Failed. Please retry').isVisible()).toBe(false);
  // A reply without the id of the file means that the upload failed.
  let uploadReply = { status: 200, body: '{}' };
  await page.route('**/Upload/AppUpload', route => route.fulfill(uploadReply));
  await retry.click();
  await frame.getByRole('button', { name: 'Send' }).click();
  await expect(page.getByText('Upload Failed. Please retry')).toBeVisible();
  uploadReply = { status: 507, body: '{"fileIdListBean":[],"message":"The server has no room for this file."}' };
  await retry.click();
  await expect(page.getByText('The server has no room for this file.')).toBeVisible();
  await page.unroute('**/Upload/AppUpload');
  await retry.click();
  await frame.getByRole('button', { name: 'Remove plan.txt' }).waitFor();
  await expect(retry).toBeHidden();
  await frame.getByRole('button', { name: 'Send' }).click();
});

test('three files are downloaded at the same time, and one that fails waits for a tap', async ({ phone, server }) => {
  const nina = await phone(people.nina);
  const ids = await Promise.all(
    ['one', 'two', 'three'].map(async name => {
      const file = { name: `${name}.txt`, mimeType: 'text/plain', buffer: Buffer.alloc(2_000_000) };
      const reply = await nina.page.request.post(`${server.url}/Upload/AppUpload`, {
        multipart: { module: 'CHAT', file },
      });
      return (await reply.json()).fileIdListBean[0] as string;
    }),
  );
  /** Downloads that the test has not answered yet. */
  const heldDownloads: Route[] = [];
  /** The address of the download that always fails. */
  let failingAddress = '';
  // The server has no file "f0". Only these downloads are held back, since the module's page may still fetch pictures.
  const isDownload = (url: URL) => [...ids, 'f0'].some(id => url.pathname === `/Upload/download/${id}`);
  await nina.page.route(isDownload, route => {
    if (route.request().url() === failingAddress) void route.abort();
    else heldDownloads.push(route);
  });
  // Each file has its id, name and size. The page only shows the size, so any number will do. The first three files are
  // downloaded at once, and the last one after them.
  const ninasPage = await filesPage(
    nina,
    `${ids[0]}@one.txt@3,${ids[1]}@two.txt@3,${ids[2]}@three.txt@5,f0@gone.txt@9,`,
  );
  await expect.poll(() => heldDownloads.length).toBe(3);
  // The last file can be cancelled already, but its download only begins when one of the others has ended.
  await expect(ninasPage.getByRole('button', { name: 'Cancel gone.txt' })).toBeVisible();
  expect(heldDownloads.length).toBe(3);
  const [one, two, three] = heldDownloads;
  failingAddress = one!.request().url();
  await one!.abort();
  await two!.continue();
  await three!.continue();
  await expect(nina.page.getByText('Download Failed. Please retry')).toBeVisible();
  await expect.poll(() => heldDownloads.length).toBe(4);
  await heldDownloads.at(-1)!.continue();
  await expect(ninasPage.getByText('File Not Found')).toBeVisible();
  await nina.page.unroute(isDownload);
  const downloadButton = ninasPage.getByRole('button', { name: 'Download one.txt' });
  await expect(ninasPage.getByRole('button', { name: /^(Download|Cancel)/ })).toHaveCount(1);
  // The file can be opened even when the device has no room for a copy: it has 2 MB, and only 0.5 MB are free.
  const usage = await ninasPage.evaluate(async () => (await navigator.storage.estimate()).usage ?? 0);
  const devTools = await nina.page.context().newCDPSession(nina.page);
  await devTools.send('Storage.overrideQuotaForOrigin', { origin: server.url, quotaSize: usage + 500_000 });
  await downloadButton.click();
  await expect(ninasPage.getByRole('button', { name: /^(Download|Cancel)/ })).toHaveCount(0);
  // Without a size, the browser's own limit counts again.
  await devTools.send('Storage.overrideQuotaForOrigin', { origin: server.url });

  // When the copies on the device are gone, a file is not downloaded again before somebody taps it.
  await ninasPage.evaluate(async () =>
    (await navigator.storage.getDirectory()).removeEntry('media', { recursive: true }),
  );
  heldDownloads.length = 0;
  await nina.page.route(isDownload, route => heldDownloads.push(route));
  const reopenedPage = await filesPage(nina, `${ids[1]}@two.txt@2000000,`);
  await expect(reopenedPage.getByRole('button', { name: 'Download two.txt' })).toBeVisible();
  await nina.page.waitForTimeout(500);
  expect(heldDownloads.length).toBe(0);
});

test('with a bad connection uploads are tried again, and a download goes on where it was interrupted', async ({
  phone,
  server,
}) => {
  const ravi = await phone(people.ravi);
  const { page } = ravi;
  const frame = await filesPage(ravi);
  let tries = 0;
  await page.route('**/Upload/AppUpload', async route => {
    tries++;
    if (tries === 1) await route.abort();
    // The second try arrives at the server, but its reply is lost.
    else if (tries === 2) await route.fetch().then(() => route.abort());
    else await route.continue();
  });
  const plan = randomFile('plan.docx', 9_000_000);
  await pick(ravi, frame, 'Document', plan);
  await frame.getByRole('button', { name: 'Send' }).click();
  await expect(frame.getByRole('article').getByText('plan.docx')).toBeVisible();
  expect(tries).toBe(3);

  const id = await frame.evaluate(() => (window as unknown as { sent(): string }).sent().split('@')[0]!);
  const nina = await phone(people.nina);
  const devTools = await nina.page.context().newCDPSession(nina.page);
  /** Limits the speed of downloads to so many bytes a second. */
  const limitSpeed = (downloadThroughput: number) =>
    devTools.send('Network.emulateNetworkConditions', {
      offline: false,
      latency: 0,
      uploadThroughput: -1,
      downloadThroughput,
    });
  /** For each request of the download, the header that says from which byte on the file is wanted. */
  const ranges: Promise<string | null>[] = [];
  const ninasPage = await filesPage(nina);
  nina.page.on('request', request => {
    if (request.url().endsWith(`/Upload/download/${id}`)) ranges.push(request.headerValue('range'));
  });
  await devTools.send('Network.enable');
  await limitSpeed(1_500_000);
  await ninasPage.evaluate(
    list => (window as unknown as { show(...lists: string[]): void }).show(list),
    `${id}@plan.docx@9000000,`,
  );
  await expect.poll(() => ninasPage.evaluate(countStoredParts, id)).toBeGreaterThan(1);
  await server.stop();
  // -1 stands for no limit.
  await limitSpeed(-1);
  await server.start();
  await ninasPage.getByRole('button', { name: 'Cancel plan.docx' }).waitFor({ state: 'hidden' });
  const download = nina.page.waitForEvent('download');
  await ninasPage.getByRole('button', { name: /^plan.docx/ }).click();
  expect(readFileSync(await (await download).path()).equals(plan.buffer)).toBe(true);
  // The first request wanted the whole file, and the last one only what came after the first megabytes.
  expect(await ranges[0]).toBeNull();
  expect(await ranges.at(-1)).toMatch(/^bytes=[1-9]\d{6}-$/);
  expect(await ninasPage.evaluate(countStoredParts, id)).toBe(0);
});
/** Counts the parts of an unfinished download that the device has stored. Runs in the page. */
async function countStoredParts(id: string) {
  let folder = await navigator.storage.getDirectory();
  let count = 0;
  try {
    for (const name of ['media', 'Orvellium', 'Parts', id]) folder = await folder.getDirectoryHandle(name);
    for await (const _ of (folder as unknown as { keys(): AsyncIterable<string> }).keys()) count++;
  } catch {}
  return count;
}
