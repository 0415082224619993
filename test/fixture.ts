/** Gives each story a server of its own with a new demo, and people who sign in with their phones. */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test as base, expect, type Frame, type FrameLocator, type Page, type Route } from '@playwright/test';
import { type Client, connect, type Written } from '../client/remote/client.ts';
import type { Remote } from '../client/remote/remote.ts';
import { textsThatTravel } from '../contract/markup.ts';
import type { Method, Service } from '../contract/service.ts';
import { decodeReply, encodeRequest } from '../contract/wire.ts';
import { newDatabase } from '../server/store/testing.ts';

export { expect } from '@playwright/test';

export interface Server {
  url: string;
  /** The server's data folder. */
  data: string;
  /** The environment variables with which the server was started, for commands that work on the same data. */
  environment: Record<string, string>;
  readonly pid: number;
  /** Ends the process at once, as when a computer fails. */
  stop(): Promise<void>;
  /** Starts the stopped server again, on the same port and with the same data. */
  start(): Promise<void>;
  /** The newest one-time password that went to a number or address. Those for a sign-in have four digits, others six. */
  otp(to: string): Promise<string>;
}

/**
 * Starts a server with a new demo. `environment` can change its settings. `remove` stops the server and deletes its data.
 */
export async function startServer(
  environment: Record<string, string> = {},
): Promise<Server & { remove(): Promise<void> }> {
  const data = mkdtempSync(join(tmpdir(), 'orvellium-'));
  // Undefined unless the tests run on PostgreSQL.
  const database = newDatabase();
  // The first start takes any free port, and later starts take the same one.
  let port = '0';
  let serverProcess: ChildProcess;
  const server = {
    url: '',
    data,
    environment: {
      ORVELLIUM_DATA: data,
      ORVELLIUM_DATABASE: database ?? '',
      ORVELLIUM_DEMO: 'yes',
      ...environment,
    },
    get pid() {
      return serverProcess.pid!;
    },
    start: () =>
      new Promise<void>((done, fail) => {
        serverProcess = spawn(process.execPath, ['--enable-source-maps', 'dist/server/main.js'], {
          env: { ...process.env, PORT: port, ...server.environment },
          stdio: ['ignore', 'pipe', 'inherit'],
        });
        serverProcess.stdout!.on('data', chunk => {
          const address = /ready at (http:\/\/localhost:(\d+))/.exec(String(chunk));
          if (!address) return;
          server.url = address[1]!;
          port = address[2]!;
          done();
        });
        serverProcess.once('exit', code => fail(new Error(`The server ended with ${code}`)));
      }),
    stop: () =>
      new Promise<void>(done => {
        if (serverProcess.exitCode !== null || serverProcess.signalCode) return done();
        serverProcess.once('exit', () => done());
        serverProcess.kill('SIGKILL');
      }),
    async otp(to: string) {
      const messages = await (await fetch(`${server.url}/outbox.json`)).json();
      // The outbox begins with the newest message.
      const newest = messages.find((message: { to: string }) => message.to === to);
      return /\b(\d{4}|\d{6})\b/.exec(newest?.text ?? '')?.[0] ?? '';
    },
    async remove() {
      await server.stop();
      rmSync(data, { recursive: true, force: true });
    },
  };
  await server.start();
  return server;
}

/** Somebody in the demo: the phone number with which to sign in, and the text of the account to open in the list. */
export interface DemoPerson {
  number: string;
  account: string | RegExp;
}
/** The people in the demo who appear in stories. */
export const people = {
  /** Administrator of Greenfield School. */
  asha: { number: '9000000001', account: 'Asha Rao' },
  /** Class teacher of 7 B at Greenfield School. */
  ravi: { number: '9000000002', account: /Ravi Sen.*Greenfield/ },
  /** Ravi's account at the coaching institute, where he teaches too. */
  raviAtSummit: { number: '9000000002', account: /Ravi Sen.*Summit/ },
  /** A student of 7 B. */
  meera: { number: '9000000003', account: 'Meera Das' },
  /** Meera's brother, a student of class 10. Both use the same phone. */
  kiran: { number: '9000000003', account: 'Kiran Das' },
  /** A student of 8 A whose fees are unpaid. */
  dev: { number: '9000000005', account: /Dev Roy.*\(8 A\)/ },
  /** Dev's other account, as a member of the staff. */
  devAtWork: { number: '9000000005', account: /Dev Roy(?!.*\(8 A\))/ },
  /** A student of 5 A, the demo's only class with worksheets. */
  tara: { number: '9000000006', account: /Tara Sen.*5 A/ },
  /** A student of 7 B, as Meera is. */
  nina: { number: '9000000008', account: 'Nina Paul' },
  /** Administrator of Summit Classes, the coaching institute. */
  omar: { number: '9000000009', account: 'Omar Khan' },
  /** A student of Summit Classes. */
  lena: { number: '9000000010', account: 'Lena Voss' },
  /** A member of Greenfield's staff who may post and chat, but has no rights in the office. */
  isha: { number: '9000000011', account: 'Isha Nair' },
  /** Administrator of Lakeside, another branch of the school. */
  leela: { number: '9000000012', account: /Leela/ },
  /** Looks after the school's buses. */
  mohan: { number: '9000000014', account: 'Mohan Lal' },
  /** Administrator of a school that has nothing yet. */
  ella: { number: '9000000020', account: 'Ella Brook' },
  /** Administrator of a coaching institute that has nothing yet. */
  paul: { number: '9000000030', account: 'Paul Dean' },
  /** Students of physics at Summit Classes, as Lena is. */
  saanvi: { number: '9000001027', account: 'Saanvi Kapoor' },
  arjun: { number: '9000001028', account: 'Arjun Menon' },
  /** A student of 7 A whom the app still asks for her e-mail address. */
  maya: { number: '9000000061', account: 'Maya Joshi' },
} satisfies Record<string, DemoPerson>;

/** Matches the addresses of a method's calls, so that a story can wait for them or stop them. */
export const callsOf = <M>({ name, methods }: Service<M>, method: keyof M & string) =>
  new RegExp(`/${name}\\.${(methods[method] as Method).wire}\\.dwr$`);

/** A person with a phone. The phone is a browser window with storage of its own. */
export class Person {
  readonly page: Page;
  readonly server: Server;
  constructor(page: Page, server: Server) {
    this.page = page;
    this.server = server;
  }
  /** Saves a picture of the screen, but only for developers who have set `SHOTS` to the folder for such pictures. */
  async screenshot(name: string) {
    const folder = process.env.SHOTS;
    if (folder) await this.page.screenshot({ path: `${folder}/${name}.png` });
  }
  /** Installs the app and waits for the sign-in. */
  async install() {
    await this.page.goto(this.server.url);
    await this.page.getByText('Enter Your Mobile Number').waitFor();
  }
  /** Signs in on a new phone with a one-time password. People who can't skip the new PIN choose 1234. */
  async signIn(number: string) {
    const { page, server } = this;
    await this.install();
    await page.keyboard.type(number);
    await page.keyboard.press('Enter');
    // People with more than one number or e-mail address choose where the password goes.
    const otpChoice = page.getByText('Get OTP on');
    await page.getByText('Enter OTP').or(otpChoice).waitFor();
    if (await otpChoice.isVisible()) await page.getByRole('button', { name: number }).click();
    await page.getByText('Enter OTP').waitFor();
    await page.keyboard.type(await server.otp(number));
    await page.keyboard.press('Enter');
    await page.getByText('Create New Pin').waitFor();
    const skip = page.getByRole('button', { name: 'Skip' });
    if (await skip.isVisible()) await skip.click();
    else {
      await page.keyboard.type('1234');
      await page.keyboard.press('Enter');
    }
    await page.getByRole('heading', { name: 'Users' }).waitFor();
  }
  /** Opens the first account in the list whose row contains the text, and waits for its modules. */
  async open(account: string | RegExp) {
    await this.page.getByRole('button', { name: account }).first().click();
    await this.page.getByRole('navigation', { name: 'Modules' }).waitFor();
    // The menu appears with the first page, before the other pages have loaded.
    for (const path of ['/chat/', '/lms/', '/notification/']) await this.started(path);
  }
  /** Waits until the script of a module's page has run, and returns the page's frame. */
  async started(path: string) {
    await expect.poll(() => !!this.frame(path), { message: `The page ${path}`, intervals: [20] }).toBe(true);
    const frame = this.frame(path);
    await frame.waitForLoadState('domcontentloaded');
    return frame;
  }
  /** Opens a module by its caption in the bottom menu. */
  async go(caption: 'Share' | 'Chat' | 'Learn' | 'Erp' | 'Switch') {
    await this.page.getByRole('navigation', { name: 'Modules' }).getByRole('button', { name: caption }).click();
    return this.module(caption);
  }
  /** The page of a module, for finding things in it. */
  module(caption: string) {
    return this.page.frameLocator(`iframe[title="${caption}"]`);
  }
  /**
   * Calls a service with this person's session, past the screens. `accountValues` are the parameters that pages usually
   * take from the open account, such as `session`. When a call adds a record, pages also pass the form in which it was
   * `written`. Stories can leave this out.
   */
  service<M>(service: Service<M>, accountValues: Record<string, string> = {}): Client<M, [written?: Written]> {
    const { page, server } = this;
    const call = async (path: string, name: string, method: string, args: unknown[]) => {
      // Only the calls of modules have their texts escaped.
      const isCallOfModule = path.startsWith('/Orvell/');
      const { write, read } = textsThatTravel(isCallOfModule);
      const batchId = 0;
      const response = await page.request.post(`${server.url}${path}/call/plaincall/${name}.${method}.dwr`, {
        data: encodeRequest([{ service: name, method, args: write(args) as unknown[] }], { batchId }),
        headers: { 'Content-Type': 'text/plain' },
      });
      const [answer] = decodeReply(await response.text(), batchId).answers;
      if (answer && 'result' in answer) return read(answer.result);
      throw new Error(answer?.error.message ?? 'No answer');
    };
    return connect(service, { call } as unknown as Remote, () => accountValues);
  }
  /** The frame of a module's page, such as "/chat/", for running scripts in it. */
  frame(path: string): Frame {
    return this.page.frames().find(frame => frame.url().includes(path))!;
  }

  /** Sets the clocks of the server and of this phone. The story has to call `page.clock.install` before. */
  async setClocks(time: number) {
    await fetch(`${this.server.url}/clock?now=${new Date(time).toISOString()}`, { method: 'POST' });
    await this.page.clock.setSystemTime(time);
  }
  /** Tells a module's page that the person looks at it again, as after unlocking the phone. */
  lookAgainAt(path: string) {
    return this.frame(path).evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  }

  /** Until the phone's next reload, the pages of a module find no room to store a file. */
  fillDevice(path: string) {
    return this.frame(path).evaluate(() => {
      FileSystemFileHandle.prototype.createWritable = () =>
        Promise.reject(new DOMException('No room', 'QuotaExceededError'));
    });
  }

  /** The next of these calls reaches the server, but its reply is lost. */
  loseReply(calls: RegExp) {
    const lose = async (route: Route) => {
      await route.fetch();
      await route.abort();
    };
    return this.page.route(calls, lose, { times: 1 });
  }
  /** Runs `tap`, which saves something by one of these calls, and waits until the reply is lost. */
  async saveAndLoseReply(calls: RegExp, tap: () => Promise<unknown>) {
    await this.loseReply(calls);
    const lost = this.page.waitForEvent('requestfailed', request => calls.test(request.url()));
    await tap();
    await lost;
  }
}

/** Lets no file of this window arrive until the returned function is called. */
export async function holdUploads({ page }: Person) {
  let release = () => {};
  const released = new Promise<void>(resolve => {
    release = resolve;
  });
  await page.route('**/AppUpload', async route => {
    await released;
    await route.continue().catch(() => {});
  });
  return release;
}

interface Tools {
  server: Server;
  /** Returns a new person with a new phone. */
  person(): Promise<Person>;
  /** Signs somebody in on a new phone and opens the account. */
  phone(someone: DemoPerson): Promise<Person>;
}

/**
 * Each story has a demo of its own, so stories don't influence each other. They run at the real date and time, because
 * the phones' clocks are real. So no story may depend on the day, nor on how much a month or session already contains.
 */
export const test = base.extend<Tools>({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner wants this form
  server: async ({}, use, info) => {
    // In the last minutes of a school year, a story would begin with classes that have no students any more when it ends.
    const untilNextYear = dayFrom().endsWith('-03-31') ? day - (indianTime().getTime() % day) : day;
    if (untilNextYear < 10 * minute) {
      info.setTimeout(info.timeout + untilNextYear);
      await new Promise(done => setTimeout(done, untilNextYear));
    }
    const server = await startServer();
    await use(server);
    await server.remove();
  },
  person: async ({ browser, server }, use) => {
    const pages: Page[] = [];
    await use(async () => {
      const page = await (await browser.newContext()).newPage();
      page.on('pageerror', error => console.error('Page error:', error.message));
      pages.push(page);
      return new Person(page, server);
    });
    await Promise.all(pages.map(page => page.context().close()));
  },
  phone: ({ person }, use) =>
    use(async ({ number, account }) => {
      const owner = await person();
      await owner.signIn(number);
      await owner.open(account);
      return owner;
    }),
});

const minute = 60_000;
const day = 24 * 60 * minute;
/**
 * The time in India, which is 330 minutes ahead of UTC. The UTC methods of this date return the Indian day and hour.
 */
const indianTime = (days = 0) => new Date(Date.now() + 330 * minute + days * day);
/** Today's date in India, or the date so many days later. */
export const dayFrom = (days = 0) => indianTime(days).toISOString().slice(0, 10);
/**
 * Sets the server's clock to noon on the last day of the school year, 31 March. Stories call this before anybody signs
 * in: a sign-in lasts for a year only, and an earlier one could end before the next school year begins.
 */
export function setClockToYearEnd({ url }: Server) {
  const [year, month] = dayFrom().split('-').map(Number) as [number, number];
  return fetch(`${url}/clock?now=${month > 3 ? year + 1 : year}-03-31T12:00%2B05:30`, { method: 'POST' });
}
/**
 * A time zone in which the date now differs from that in India, for phones that are far from home. In "GMT+12", which is
 * 12 hours behind UTC, it is still yesterday until 17:30 in India. On Kiritimati it is tomorrow from 15:30 on.
 */
export const farZone = indianTime().getUTCHours() < 16 ? 'Etc/GMT+12' : 'Pacific/Kiritimati';

/**
 * Clicks a button of the screen that is open. A screen stays visible for a moment while the next one slides over it, and
 * may have a button of the same name, such as "Back". The last of these buttons is on the next screen.
 */
export const clickOnTop = (page: FrameLocator | Page, name: string | RegExp) =>
  page
    .getByRole('button', { name, exact: typeof name === 'string' })
    .last()
    .click();
/**
 * The row of a group, such as "7 B", in the chat's list. It also shows the last message and what is unread. The
 * administrator's list has the group of the next school year too, "7 B (2027-28)", further below.
 */
export const groupRow = (chat: FrameLocator, group: string) =>
  chat
    .getByRole('list', { name: 'Groups' })
    .getByRole('button', { name: new RegExp(`^${group}`) })
    .first();
/** Opens the list of exams in the module "Learn". */
export async function openExams(person: Person) {
  const learning = await person.go('Learn');
  await learning.getByRole('button', { name: /^Assessment/ }).click();
  return learning;
}

/** Signs in to the web edition. */
export async function signInAtDesk(page: Page, server: Server, number: string) {
  await page.goto(`${server.url}/login`);
  await page.getByLabel('Mobile Number').fill(number);
  await page.keyboard.press('Enter');
  await page.getByText('Enter OTP').waitFor();
  await page.keyboard.type(await server.otp(number));
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Skip' }).click();
  await page.getByRole('heading', { name: 'Users' }).waitFor();
}
