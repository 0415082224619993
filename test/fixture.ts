/** A server of its own for each story with a fresh demo, and people who know their way into the app. */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test as base, expect, type Frame, type Page, type Route } from '@playwright/test';

import { type Client, connect, type Written } from '../client/remote/client.ts';
import type { Remote } from '../client/remote/remote.ts';
import { textsThatTravel } from '../contract/markup.ts';
import type { Method, Service } from '../contract/service.ts';
import { decodeReply, encodeRequest } from '../contract/wire.ts';
import { newDatabase } from '../server/store/testing.ts';

export { expect } from '@playwright/test';

export interface Server {
  url: string;
  /** The folder that it keeps. */
  data: string;
  /** What it was started with, for commands that work on the same data. */
  environment: Record<string, string>;
  readonly pid: number;
  /** Stops the process and starts it again on the same port with the same data. */
  stop(): Promise<void>;
  start(): Promise<void>;
  /** The newest one-time password that went to a number or address. */
  otp(to: string): Promise<string>;
}

/** A server with a fresh demo; the environment can set it up otherwise. */
export async function startServer(
  environment: Record<string, string> = {},
): Promise<Server & { end(): Promise<void> }> {
  const data = mkdtempSync(join(tmpdir(), 'orvellium-'));
  const database = newDatabase();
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
          const found = /ready at (http:\/\/localhost:(\d+))/.exec(String(chunk));
          if (!found) return;
          [, server.url, port] = found as unknown as [string, string, string];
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
      const found = messages.find((message: { to: string }) => message.to === to);
      return /\b\d{4}\b/.exec(found?.text ?? '')?.[0] ?? '';
    },
    async end() {
      await server.stop();
      rmSync(data, { recursive: true, force: true });
    },
  };
  await server.start();
  return server;
}

/** Somebody of the demo: the number to sign in with, and what the row of the account to open holds. */
export interface DemoPerson {
  number: string;
  account: string | RegExp;
}
/** The demo's people whom stories are about. */
export const people = {
  /** Administrator of Greenfield School. */
  asha: { number: '9000000001', account: 'Asha Rao' },
  /** Class teacher of 7 B at Greenfield School. */
  ravi: { number: '9000000002', account: /Ravi Sen.*Greenfield/ },
  /** He teaches at the coaching institute too, with the same number. */
  raviAtSummit: { number: '9000000002', account: /Ravi Sen.*Summit/ },
  /** A student of 7 B. */
  meera: { number: '9000000003', account: 'Meera Das' },
  /** Her brother, in class 10, on the same phone. */
  kiran: { number: '9000000003', account: 'Kiran Das' },
  /** A student of 8 A whose fees are unpaid. */
  dev: { number: '9000000005', account: /Dev Roy.*\(8 A\)/ },
  /** His account among the staff. */
  devAtWork: { number: '9000000005', account: /Dev Roy(?!.*\(8 A\))/ },
  /** A student of 5 A, where no worksheets are given. */
  tara: { number: '9000000006', account: /Tara Sen.*5 A/ },
  /** A student of 7 B, as Meera is. */
  nina: { number: '9000000008', account: 'Nina Paul' },
  /** Administrator of Summit Classes, the coaching institute. */
  omar: { number: '9000000009', account: 'Omar Khan' },
  /** A student there. */
  lena: { number: '9000000010', account: 'Lena Voss' },
  /** She works at Greenfield School, and may post and chat, but not see the office. */
  isha: { number: '9000000011', account: 'Isha Nair' },
  /** Looks after the school's buses. */
  mohan: { number: '9000000014', account: 'Mohan Lal' },
  /** Administrator of a school that has nothing yet. */
  ella: { number: '9000000020', account: 'Ella Brook' },
  /** Administrator of a coaching institute that has nothing yet. */
  paul: { number: '9000000030', account: 'Paul Dean' },
  /** She learns physics with Lena. */
  saanvi: { number: '9000001027', account: 'Saanvi Kapoor' },
} satisfies Record<string, DemoPerson>;

/** The address of a method's calls: a story waits for them, or loses them on the way. */
export const callsOf = <M>({ name, methods }: Service<M>, method: keyof M & string) =>
  new RegExp(`/${name}\\.${(methods[method] as Method).wire}\\.dwr$`);

/** One person with a phone: a window of its own, with its own storage. */
export class Person {
  readonly page: Page;
  readonly server: Server;
  constructor(page: Page, server: Server) {
    this.page = page;
    this.server = server;
  }
  /** Installs the app and waits for its first screen. */
  async install() {
    await this.page.goto(this.server.url);
    await this.page.getByText('Enter Your Mobile Number').waitFor();
  }
  /** Signs in on a new device: number, one-time password, and the PIN 1234 where a new one has to be made. */
  async signIn(number: string) {
    const { page, server } = this;
    await this.install();
    await page.keyboard.type(number);
    await page.keyboard.press('Enter');
    const chooses = page.getByText('Get OTP on');
    await page.getByText('Enter OTP').or(chooses).waitFor();
    if (await chooses.isVisible()) await page.getByRole('button', { name: number }).click();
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
  /** Opens the account whose row holds the text, and waits for its modules. */
  async open(account: string | RegExp) {
    await this.page.getByRole('button', { name: account }).first().click();
    await this.page.getByRole('navigation', { name: 'Modules' }).waitFor();
    // The menu is there with the first page; the others follow it.
    for (const part of ['/chat/', '/lms/', '/notification/']) await this.started(part);
  }
  /** A module's page, once its script has run. */
  async started(part: string) {
    await expect.poll(() => !!this.frame(part), { message: `The page ${part}`, intervals: [20] }).toBe(true);
    const frame = this.frame(part);
    await frame.waitForLoadState('domcontentloaded');
    return frame;
  }
  /** Goes to a module by its caption in the bottom menu. */
  async go(caption: 'Share' | 'Chat' | 'Learn' | 'Erp' | 'Switch') {
    await this.page.getByRole('navigation', { name: 'Modules' }).getByRole('button', { name: caption }).click();
    return this.module(caption);
  }
  /** The page of a module. */
  module(caption: string) {
    return this.page.frameLocator(`iframe[title="${caption}"]`);
  }
  /** A service as this person's device may call it, without what its screens hide. */
  service<M>(service: Service<M>, supplied: Record<string, string> = {}): Client<M, [written?: Written]> {
    const { page, server } = this;
    const call = async (path: string, name: string, method: string, args: unknown[]) => {
      const { write, read } = textsThatTravel(path.startsWith('/Orvell/'));
      const response = await page.request.post(`${server.url}${path}/call/plaincall/${name}.${method}.dwr`, {
        data: encodeRequest([{ service: name, method, args: write(args) as unknown[] }], { batchId: 0 }),
        headers: { 'Content-Type': 'text/plain' },
      });
      const [answer] = decodeReply(await response.text(), 0).answers;
      if (answer && 'result' in answer) return read(answer.result);
      throw new Error(answer?.error.message ?? 'No answer');
    };
    return connect(service, { call } as unknown as Remote, () => supplied);
  }
  frame(part: string): Frame {
    return this.page.frames().find(frame => frame.url().includes(part))!;
  }

  /** Sets the clocks of the server and of this phone, whose clock was installed. */
  async moveTo(time: number) {
    await fetch(`${this.server.url}/clock?now=${new Date(time).toISOString()}`, { method: 'POST' });
    await this.page.clock.setSystemTime(time);
  }
  /** Looks at the page of a module again, which was open all the time. */
  lookAgainAt(part: string) {
    return this.frame(part).evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  }

  /** The server hears the next of these calls, and its reply is lost on the way. */
  loseReply(calls: RegExp) {
    const lose = async (route: Route) => {
      await route.fetch();
      await route.abort();
    };
    return this.page.route(calls, lose, { times: 1 });
  }
  /** Taps something that saves by such a call, and its reply is lost. */
  async saveAndLoseReply(calls: RegExp, tap: () => Promise<unknown>) {
    await this.loseReply(calls);
    const lost = this.page.waitForEvent('requestfailed', request => calls.test(request.url()));
    await tap();
    await lost;
  }
}

interface Tools {
  server: Server;
  /** A new person with a new phone. */
  person(): Promise<Person>;
  /** Somebody who is signed in, with an account open. */
  phone(someone: DemoPerson): Promise<Person>;
}

/**
 * Each story has the demo to itself, so it comes out the same wherever and whenever it runs. Day and hour are the real
 * ones, as phones have clocks of their own: no story counts on them, nor on what a month or a session has by then.
 */
export const test = base.extend<Tools>({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner wants this form
  server: async ({}, use) => {
    const server = await startServer();
    await use(server);
    await server.end();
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

/** The moment as the institutes' clocks show it, whatever the machine's do. */
const indianTime = (days = 0) => new Date(Date.now() + 330 * 60_000 + days * 86_400_000);
/** The date at the institutes, or one so many days from it. */
export const dayFrom = (days = 0) => indianTime(days).toISOString().slice(0, 10);
/**
 * Sets the server's clock to the last noon of the school year: who signs in on its first day may have to do so again
 * before the next one begins.
 */
export function endYear({ url }: Server) {
  const [year, month] = dayFrom().split('-').map(Number) as [number, number];
  return fetch(`${url}/clock?now=${month > 3 ? year + 1 : year}-03-31T12:00%2B05:30`, { method: 'POST' });
}
/** For phones far from home: a zone in which it is another day than at the institute, whatever the hour. */
export const farZone = indianTime().getUTCHours() < 16 ? 'Etc/GMT+12' : 'Pacific/Kiritimati';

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
