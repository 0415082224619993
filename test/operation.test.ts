/**
 * Stories of people who run a server: its port and data folder, databases that it can't use, and a school's first day.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { dayFrom, expect, Person, startServer, test } from './fixture.ts';

const runsOnPostgres = !!process.env.ORVELLIUM_DATABASE;

/**
 * Runs a server, or another command from `dist/server`, until it ends. Returns the exit code, followed by what was
 * printed: "1 The port 8080 is taken".
 */
const run = (environment: Record<string, string>, command = 'main', ...args: string[]) =>
  new Promise<string>(done => {
    const program = spawn(process.execPath, [`dist/server/${command}.js`, ...args], {
      env: { ...process.env, ORVELLIUM_DEMO: 'yes', ...environment },
    });
    let printed = '';
    for (const stream of [program.stdout, program.stderr]) {
      stream.on('data', chunk => {
        printed += chunk;
      });
    }
    program.on('close', code => done(`${code} ${printed}`));
  });

test('a server does not start on a port or with a data folder that another server uses', async () => {
  const server = await startServer();
  const port = new URL(server.url).port;
  const newFolder = join(server.data, 'other');
  expect(await run({ PORT: port, ORVELLIUM_DATA: newFolder })).toMatch(/^1 The port \d+ is taken/);
  expect(existsSync(newFolder)).toBe(false);
  if (!runsOnPostgres) {
    expect(await run({ PORT: '0', ORVELLIUM_DATA: server.data })).toMatch(/^1 Another server works with/);
    const permissionsOfOthers = statSync(join(server.data, 'orvellium.sqlite')).mode & 0o077;
    expect(permissionsOfOthers).toBe(0);
  }
  // A server that was killed leaves no lock on the data folder.
  await server.stop();
  await server.start();
  await server.remove();
});

test("a server moves the demo of another version aside, but refuses to start with a real school's data", async () => {
  test.skip(runsOnPostgres, 'A folder can be set aside, a database server not.');
  const server = await startServer();
  const path = join(server.data, 'orvellium.sqlite');
  const changeDatabase = (statement: string) => {
    const database = new Sqlite(path);
    database.exec(statement);
    database.close();
  };
  await server.stop();
  // The table `step` names the changes of the tables that versions of the server have made.
  changeDatabase("insert into step(name) values ('of another version')");
  await server.start();
  // The old demo is now in a folder with a name like "before-2026-06-15".
  expect(readdirSync(server.data).filter(name => name.startsWith('before-'))).toHaveLength(1);

  await server.stop();
  // An institute whose name isn't one of the demo's counts as a real one. Greenfield School has the id 12.
  changeDatabase(
    "insert into step(name) values ('of another version'); update organisation set name = 'Hill School' where id = 12",
  );
  const startAgain = () => run({ PORT: '0', ORVELLIUM_DATA: server.data });
  expect(await startAgain()).toMatch(/^1 Another version of the app has made or changed this database/);
  writeFileSync(path, 'no database');
  expect(await startAgain()).toMatch(/^1 The database in .* is damaged/);
  // This is the restored backup of a PostgreSQL database, whose address isn't set.
  rmSync(path);
  writeFileSync(join(server.data, 'orvellium.dump'), '');
  expect(await startAgain()).toMatch(/^1 The data is in .*orvellium\.dump/);
  await server.remove();
});

test('a person who opens the app at a wrong address is told the right one', async ({ page, server }) => {
  await page.goto(server.url.replace('localhost', 'other.localhost'));
  await expect(page.getByRole('alert')).toHaveText(`The app is not at this address. Please open ${server.url}`);
});

/** A bank's module whose address `/return` says which payment it has. */
const bankModule = `
export default async (server, { paymentByKey }) => {
  server.removeAllContentTypeParsers();
  server.addContentTypeParser('*', { parseAs: 'string' }, (request, body, done) => done(null, body));
  server.post('/return', async request => 'Back with ' + request.body + ', ' + paymentByKey(request.body));
};`;

test("the bank's own website sends people back to the app after they have paid", async () => {
  const folder = mkdtempSync(join(tmpdir(), 'bank-'));
  const module = join(folder, 'bank.mjs');
  writeFileSync(module, bankModule);
  const server = await startServer({ ORVELLIUM_BANK: module });
  const headers = { Origin: 'https://pay.example.com', 'Content-Type': 'application/x-www-form-urlencoded' };
  const post = async (path: string) => {
    const response = await fetch(server.url + path, { method: 'POST', headers, body: 'key' });
    return response.text();
  };
  expect(await post('/return')).toBe('Back with key, undefined');
  // No other address of the server can be used from another website.
  expect(await post('/logout')).toContain('The app is not at this address.');
  await server.remove();
  rmSync(folder, { recursive: true });
});

/** The file from which the command `institute` creates a school. */
const schoolFile = `
number: 1
name: Hill School
kind: school
branches:
  Main:
    administrators:
      Rita Paul: 9876543210
class prices:
  - new students:
      Admission Fee: 2500
    every year:
      Tuition Fee: 12000
term exams:
  First Term:
    marks: 80
    teachers enter marks: yes
`;

test('a new school is created from a file, and its administrator admits a student and enters marks', async ({
  browser,
}) => {
  /** The one-time passwords that the server has sent, by phone number. */
  const codes = new Map<string, string>();
  const smsGateway = createServer((request, response) => {
    const [, to, code] = /to=(\d+)&text=(\d{4})/.exec(request.url!)!;
    codes.set(to!, code!);
    response.end();
  });
  await once(smsGateway.listen(0, '127.0.0.1'), 'listening');
  const { port } = smsGateway.address() as AddressInfo;
  // Outside the demo, a server starts only if it knows the app's address and can send one-time passwords.
  const server = await startServer({
    ORVELLIUM_DEMO: 'no',
    ORVELLIUM_ORIGINS: 'https://app.example.org',
    ORVELLIUM_SMS_URL: `http://127.0.0.1:${port}/?to={to}&text={text}`,
  });
  // `signIn` reads one-time passwords from the demo's outbox, which this server doesn't have.
  server.otp = async to => {
    await expect.poll(() => codes.has(to)).toBe(true);
    return codes.get(to)!;
  };
  // These pages exist in the demo only.
  for (const address of ['outbox', 'outbox.json', 'workbench'])
    expect((await fetch(`${server.url}/${address}`)).status).toBe(404);
  const file = join(server.data, 'school.yaml');
  writeFileSync(file, schoolFile);
  // The command works while the server is running.
  expect(await run(server.environment, 'institute', file)).toMatch(/^0 Made the institute Hill School/);

  const rita = new Person(await (await browser.newContext()).newPage(), server);
  await rita.signIn('9876543210');
  await rita.open('Rita Paul');
  const home = await rita.go('Erp');
  const year = Number(dayFrom().slice(0, 4));
  const back = () => home.getByRole('button', { name: 'Back', exact: true }).click();
  /** Opens one of the steps that the home of a new school lists. */
  const openStep = (name: string) =>
    home.getByRole('region', { name: 'Set up your school' }).getByRole('button', { name }).click();
  // The session is this whole calendar year, so that it contains today.
  await openStep('Session');
  await home.getByRole('button', { name: 'Add the first' }).click();
  await home.getByLabel('Name').fill(String(year));
  await home.getByLabel('From', { exact: true }).fill(`${year}-01-01`);
  await home.getByLabel('To', { exact: true }).fill(`${year}-12-31`);
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(rita.page.getByText('Added Successfully')).toBeVisible();
  await back();
  // A second tap on "Back" counts only once the list is on view.
  await expect(home.getByRole('list', { name: 'Sessions' })).toBeVisible();
  await back();
  await openStep('Classes');
  await home.getByLabel('Add Class').fill('One');
  await home.getByRole('button', { name: 'Add', exact: true }).click();
  await expect(home.getByRole('button', { name: 'Rename One' })).toBeVisible();
  await back();
  await openStep('Sections');
  await home.getByRole('button', { name: 'One', exact: true }).click();
  await home.getByLabel('Add Section').fill('A');
  await home.getByLabel('Add Section').press('Enter');
  await expect(home.getByRole('button', { name: 'Delete A' })).toBeVisible();
  await back();
  await back();
  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('button', { name: 'Set up', exact: true }).click();
  await home.getByRole('button', { name: 'Subject', exact: true }).click();
  await home.getByRole('button', { name: 'One', exact: true }).click();
  await home.getByLabel('Add Subject').fill('English');
  await home.getByLabel('Add Subject').press('Enter');
  await expect(home.getByRole('button', { name: 'Delete English' })).toBeVisible();
  await back();
  await back();
  await home.getByRole('tab', { name: 'Activity' }).click();
  await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Student' }).click();
  await home.getByRole('button', { name: /One/ }).click();
  await home.getByLabel('Name', { exact: true }).fill('Asim Das');
  await home.getByLabel('Number', { exact: true }).fill('9000000021');
  await home.getByLabel('DOB').fill('2018-05-04');
  await home.getByRole('button', { name: 'Save' }).click();
  // The admission fee and the tuition fee of `schoolFile`.
  await expect(home.getByText('Fee : 14,500')).toBeVisible();

  // Rita opens the app again. The chat has a group for the new section, with its new student.
  await rita.page.reload();
  await rita.open('Rita Paul');
  const chat = await rita.go('Chat');
  await chat.getByRole('button', { name: 'Options, One A' }).click();
  await chat.getByRole('button', { name: 'Exam', exact: true }).click();
  await chat.getByLabel('Subject').selectOption('English');
  await chat.getByRole('button', { name: /Asim Das/ }).click();
  for (const key of ['7', '1', 'Close']) {
    await chat
      .getByRole('group', { name: /^Keypad/ })
      .getByRole('button', { name: key, exact: true })
      .click();
  }
  await chat.getByRole('button', { name: 'Save' }).click();
  await expect(rita.page.getByText('Saved Successfully')).toBeVisible();
  await rita.page.context().close();
  smsGateway.close();
  await server.remove();
});
