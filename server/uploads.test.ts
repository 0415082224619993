import assert from 'node:assert/strict';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import cookies from '@fastify/cookie';
import fastify from 'fastify';
import { toStoredList } from '../contract/attachments.ts';
import { dayLength } from '../contract/dates.ts';
import { uploadModules } from '../contract/files.ts';
import { sizeLimit } from '../contract/uploads.ts';
import { accountsOf } from './domain/accounts.ts';
import { openAccount } from './domain/callers.ts';
import { now, setClock } from './domain/clock.ts';
import { fileOf, prepareFileFolders, removeUnusedUploads } from './domain/files.ts';
import { sessionByKey, startSession } from './domain/signin.ts';
import { savePart } from './domain/website.ts';
import { serveDownloads } from './downloads.ts';
import { settings } from './settings.ts';
import { store } from './store/store.ts';
import { demoPhones, openDemo, resetClock } from './testing.ts';
import { serveUploads } from './uploads.ts';

const data = mkdtempSync(join(tmpdir(), 'orvellium-files-'));
const server = fastify({ forceCloseConnections: true });
let address = '';
before(async () => {
  Object.assign(settings, { data });
  await prepareFileFolders();
  await openDemo();
  await server.register(cookies);
  const cookieNames = { session: 'session', login: 'login' };
  await serveUploads(server, cookieNames);
  await serveDownloads(server, cookieNames);
  address = await server.listen({ port: 0, host: '127.0.0.1' });
});
after(async () => {
  await server.close();
  store.close();
  rmSync(data, { recursive: true });
});

/** Signs a person in by mobile number and opens one of the person's accounts, by its index. Returns the cookies. */
function signIn(phone: string, index = 0) {
  const session = startSession(phone, { byOtp: true });
  return `session=${session}; login=${openAccount(sessionByKey(session)!, accountsOf(phone)[index]!)}`;
}
const get = (path: string, cookie = '') => fetch(`${address}/Upload/${path}`, { headers: { cookie } });
async function upload(
  cookie: string,
  name: string,
  content: string | Uint8Array<ArrayBuffer>,
  /** `sent` is the device's name for the upload, which stays the same when it is sent again. */
  { module = 'CHAT', type = '', sent = '' } = {},
) {
  const form = new FormData();
  form.append('module', module);
  form.append('sent', sent);
  form.append('file', new File([content], name, { type }));
  const answer = await fetch(`${address}/Upload/AppUpload`, { method: 'POST', body: form, headers: { cookie } });
  const { fileIdListBean, message } = (await answer.json()) as { fileIdListBean: string[]; message?: string };
  return { id: fileIdListBean[0] ?? '', message };
}

test('one person can store only so much, and files that nothing uses are removed after a week', async () => {
  const nina = signIn(demoPhones.nina);
  const usualStorage = settings.storage;
  // The setting is in gigabytes: students can now store 200 KB, and staff fifty times as much. Each file counts as 50 KB
  // and its bytes, so Nina has just too little room for the second one.
  settings.storage = 0.0002;
  assert.ok((await upload(nina, 'one.txt', 'x')).id);
  const tooMuch = 'x'.repeat(150_000);
  assert.match((await upload(nina, 'two.txt', tooMuch)).message!, /stored as much/);
  assert.ok((await upload(signIn(demoPhones.ravi), 'two.txt', tooMuch)).id);
  settings.storage = usualStorage;

  const countLeft = () => store.all("select 1 from file where name in ('one.txt', 'two.txt')").length;
  removeUnusedUploads();
  assert.equal(countLeft(), 2);
  setClock(now() + 8 * dayLength);
  removeUnusedUploads();
  assert.equal(countLeft(), 0);
  resetClock();
});

test('a file belongs to the account whose page sends it, also when another account was opened since', async () => {
  const [first, second] = accountsOf(demoPhones.ravi);
  const cookie = signIn(demoPhones.ravi, 1);
  for (const { member } of [first!, second!]) {
    const form = new FormData();
    form.append('page', `/web/chat/index?account=${member}`);
    // The page still sends the key of its account, which stopped working when the other account was opened.
    form.append('ovUserLoginKey', 'ended');
    form.append('file', new File(['x'], 'a.txt'));
    const answer = await fetch(`${address}/Upload/AppUpload`, { method: 'POST', body: form, headers: { cookie } });
    const { fileIdListBean } = (await answer.json()) as { fileIdListBean: [string] };
    assert.equal(fileOf(fileIdListBean[0])?.account, Number(member));
  }
});

const countFilesOnDisk = () =>
  readdirSync(join(data, 'files'), { recursive: true, withFileTypes: true }).filter(entry => entry.isFile()).length;

test('a download has the same bytes as the upload, and no browser runs it as a page', async () => {
  const ravi = signIn(demoPhones.ravi);
  // Quotes and Cyrillic letters of a file's name must arrive unchanged too.
  const name = 'hello "ср".html';
  const { id } = await upload(ravi, name, '<script>alert(1)</script>', { type: 'text/html' });
  // An id can begin with the kind of its record: "Shw-f12" is the file "f12".
  for (const path of [`download/${id}`, `download/Shw-${id}`]) {
    const answer = await get(path, signIn(demoPhones.meera));
    assert.equal(await answer.text(), '<script>alert(1)</script>');
    assert.equal(answer.headers.get('content-type'), 'application/octet-stream');
    assert.equal(answer.headers.get('x-content-type-options'), 'nosniff');
    assert.match(answer.headers.get('content-security-policy')!, /sandbox/);
    assert.equal(answer.headers.get('content-disposition'), `attachment; filename*=UTF-8''${encodeURIComponent(name)}`);
  }
  // A download that was cut off can go on where it stopped.
  const downloadFrom = (start: number) =>
    fetch(`${address}/Upload/download/${id}`, { headers: { cookie: ravi, range: `bytes=${start}-` } });
  const answer = await downloadFrom(8);
  assert.deepEqual([answer.status, answer.headers.get('content-range')], [206, 'bytes 8-24/25']);
  assert.equal(await answer.text(), 'alert(1)</script>');
  // The file has only 25 bytes, so nothing is left to send.
  assert.equal((await downloadFrom(25)).status, 416);
  // These two addresses send only pictures.
  assert.equal((await get(`thumbnail/${id}`, ravi)).status, 404);
  assert.equal((await get(`downloadImg/${id}.jpeg`, ravi)).status, 404);
  // Only a file that begins with the bytes of a picture is sent as one.
  const beginningOfJpeg = new Uint8Array([0xff, 0xd8, 0xff, 0xe0]);
  for (const [content, status] of [
    [beginningOfJpeg, 200],
    ['hello', 404],
  ] as const) {
    const { id: photo } = await upload(ravi, 'me.jpg', content, {
      module: uploadModules.staffPhoto,
      type: 'image/jpeg',
    });
    assert.equal((await get(`downloadImg/${photo}.jpeg`, ravi)).status, status);
  }
});

test('files can be read by people of their institute, and removed by their sender and by administrators', async () => {
  const ravi = signIn(demoPhones.ravi);
  const asha = signIn(demoPhones.asha);
  const nina = signIn(demoPhones.nina);
  // Omar belongs to another institute.
  const omar = signIn(demoPhones.omar);
  const signedOut = '';
  const { id: chatFile } = await upload(ravi, 'a.txt', 'a');
  const { id: postFile } = await upload(ravi, 'b.txt', 'b', { module: 'POST' });
  const { id: staffPhoto } = await upload(ravi, 'd.txt', 'd', { module: uploadModules.staffPhoto });
  const { id: websiteFile } = await upload(ravi, 'c.txt', 'c', { module: 'WEBSITE' });
  for (const [reader, file, status] of [
    [nina, chatFile, 200],
    [omar, chatFile, 404],
    [signedOut, chatFile, 404],
    [nina, postFile, 200],
    [omar, postFile, 404],
    [signedOut, postFile, 404],
    // Everybody who is signed in can see the photos of people.
    [omar, staffPhoto, 200],
    // A file for a website is public only when the website shows it.
    [signedOut, websiteFile, 404],
    // The path of the database, which is no upload.
    [nina, '../../orvellium.sqlite', 404],
  ] as const)
    assert.equal((await get(`download/${encodeURIComponent(file)}`, reader)).status, status, file);

  // Lena's course is over: she can neither open her account nor read the institute's files any more.
  const lena = signIn(demoPhones.lena);
  const { id: notes } = await upload(omar, 'e.txt', 'e');
  assert.equal((await get(`download/${notes}`, lena)).status, 200);
  store.run("update batch set until = '2026-01-01' where section = ?", accountsOf(demoPhones.lena)[0]!.section);
  assert.equal((await get(`download/${notes}`, lena)).status, 404);

  const remove = async (file: string, cookie: string, method = 'POST') =>
    (await fetch(`${address}/Upload/RemoveFile/${file}`, { method, headers: { cookie } })).status;
  assert.equal(await remove(chatFile, nina), 404);
  assert.equal(await remove(chatFile, omar), 404);
  // A message could show this address as a picture. Its reader's browser then sends a GET, which must remove nothing.
  assert.equal(await remove(chatFile, ravi, 'GET'), 404);
  assert.equal((await get(`download/${chatFile}`, ravi)).status, 200);
  assert.equal(await remove(chatFile, ravi), 204);
  assert.equal((await get(`download/${chatFile}`, ravi)).status, 404);
  // Asha is an administrator.
  assert.equal(await remove(postFile, asha), 204);
  // Nobody can remove a photo while an account shows it.
  store.run('update account set photo = ? where id = ?', staffPhoto, accountsOf(demoPhones.ravi)[0]!.id);
  assert.equal(await remove(staffPhoto, ravi), 404);
});

test('files on a website can be read by everybody, and their sender can no longer remove them', async () => {
  const greenfield = store.one<{ organisation: number }>('select organisation from branch where id = 1')!.organisation;
  const ravi = signIn(demoPhones.ravi);
  const { id: slide } = await upload(ravi, 'a.txt', 'a', { module: 'WEBSITE' });
  const { id: news } = await upload(ravi, 'b.txt', 'b');
  const storedList = (id: string, name: string) => toStoredList([{ id, name, size: 1, duration: '' }]);
  savePart({ branch: 1, section: 'slide', number: 1 }, { files: storedList(slide, 'a.txt') });
  const saveNotice = ({ isOnWebsite }: { isOnWebsite: boolean }) =>
    store.change('notice', 1, { files: storedList(news, 'b.txt'), website: Number(isOnWebsite) });
  saveNotice({ isOnWebsite: false });
  assert.equal((await get(`download/${news}`, '')).status, 404);
  saveNotice({ isOnWebsite: true });
  for (const file of [slide, news]) {
    const removal = await fetch(`${address}/Upload/RemoveFile/${file}`, { method: 'POST', headers: { cookie: ravi } });
    assert.equal(removal.status, 404);
    assert.equal((await get(`download/${file}`, '')).status, 200);
  }
  // A branch that was closed has no website, and neither has an institute whose file says so.
  const { rules } = store.one<{ rules: string }>('select rules from organisation where id = ?', greenfield)!;
  const endings: [end: () => unknown, undo: () => unknown][] = [
    [() => store.change('branch', 1, { active: 0 }), () => store.change('branch', 1, { active: 1 })],
    [
      () =>
        store.change('organisation', greenfield, { rules: JSON.stringify({ ...JSON.parse(rules), website: false }) }),
      () => store.change('organisation', greenfield, { rules }),
    ],
  ];
  for (const [end, undo] of endings) {
    end();
    for (const file of [slide, news]) assert.equal((await get(`download/${file}`, '')).status, 404, String(end));
    undo();
  }
  // When the office withdraws a page of the community, its posts and their files leave the website too.
  const { id: posted } = await upload(ravi, 'c.txt', 'c');
  const post = store.one<{ id: number; page: number }>('select id, page from post order by id')!;
  store.change('post', post.id, { files: storedList(posted, 'c.txt'), website: 1 });
  assert.equal((await get(`download/${posted}`, '')).status, 200);
  store.change('community_page', post.page, { active: 0 });
  assert.equal((await get(`download/${posted}`, '')).status, 404);
});

test('an upload that is sent again after a lost reply is stored once', async () => {
  const ravi = signIn(demoPhones.ravi);
  const before = countFilesOnDisk();
  const send = () => upload(ravi, 'a.txt', 'a', { sent: '1.txt' });
  // The device may send the next try while an earlier one, which it thinks is lost, still arrives.
  const [first, ...others] = [...(await Promise.all([send(), send(), send()])), await send()] as const;
  assert.ok(first!.id && others.every(({ id }) => id === first!.id));
  assert.equal(countFilesOnDisk(), before + 1);
  // Another person's device can give its upload the same name.
  assert.notEqual((await upload(signIn(demoPhones.nina), 'a.txt', 'a', { sent: '1.txt' })).id, first!.id);
});

test('refused and interrupted uploads leave no files behind', async () => {
  const ravi = signIn(demoPhones.ravi);
  const before = countFilesOnDisk();
  for (const [cookie, name, size, message] of [
    [ravi, 'RUN.EXE', 1, 'File type not supported.'],
    // Some systems save this file as "run.exe".
    [ravi, 'run.exe. ', 1, 'File type not supported.'],
    // Long names are cut at the start, so the extension stays.
    [ravi, `${'long '.repeat(50)}.exe`, 1, 'File type not supported.'],
    [ravi, 'empty.txt', 0, 'This file is empty.'],
    [ravi, 'large.txt', sizeLimit, 'Upload Size Limit - 25MB'],
    // Nobody is signed in. The message arrives although the server doesn't want the rest of this large file.
    ['', 'a.txt', 5_000_000, 'Please open your account again.'],
  ] as const)
    assert.deepEqual(await upload(cookie, name, new Uint8Array(size)), { id: '', message });
  // A body that is no form can't be read. That is the sender's fault, not the server's.
  for (const type of ['multipart/form-data', 'multipart/form-data; boundary=x']) {
    const headers = { cookie: ravi, 'content-type': type };
    const answer = await fetch(`${address}/Upload/AppUpload`, { method: 'POST', body: 'file', headers });
    assert.equal(answer.status, 400, type);
  }

  const { port } = new URL(address);
  const socket = connect(Number(port), '127.0.0.1');
  // This upload announces 90,000 bytes and is cut off after 60,000. Its field "try" has the name under which the device
  // can ask how many bytes have arrived: "7".
  const request = [
    'POST /Upload/AppUpload HTTP/1.1',
    'Host: x',
    `Cookie: ${ravi}`,
    'Content-Type: multipart/form-data; boundary=x',
    'Content-Length: 90000',
    '',
    '--x',
    'Content-Disposition: form-data; name="try"',
    '',
    '7',
    '--x',
    'Content-Disposition: form-data; name="file"; filename="half.txt"',
    '',
    'a'.repeat(40_000),
  ];
  socket.write(request.join('\r\n'));
  while (countFilesOnDisk() === before) await new Promise(done => setTimeout(done, 10));
  const arrivedBytes = async () => ((await (await get('arriving/7')).json()) as { bytes: number }).bytes;
  const beginning = await arrivedBytes();
  socket.write('a'.repeat(20_000));
  while ((await arrivedBytes()) < beginning + 20_000) await new Promise(done => setTimeout(done, 10));
  socket.destroy();
  while (countFilesOnDisk() !== before) await new Promise(done => setTimeout(done, 10));
  assert.equal((await get('arriving/7')).status, 404);

  // The largest file that is allowed arrives whole.
  const { id } = await upload(ravi, 'just.txt', new Uint8Array(sizeLimit - 1));
  assert.equal((await (await get(`download/${id}`, ravi)).arrayBuffer()).byteLength, sizeLimit - 1);
});
