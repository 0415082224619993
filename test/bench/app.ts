/** From the start to the drawn home, on phones and at desks, what travels for it, and what runs while nobody does anything. */
import { readdirSync, readFileSync } from 'node:fs';
import { Agent, request } from 'node:http';
import { gzipSync } from 'node:zlib';
import { type BrowserContext, type CDPSession, chromium, type Page } from '@playwright/test';
import { encodeRequest } from '../../contract/wire.ts';
import config from '../../playwright.config.ts';
import { Person, people, type Server, signInAtDesk, startServer } from '../fixture.ts';

type Figure = [name: string, value: number, unit: string];
const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!;

/** What is measured of seven new pages, on a processor that is so many times slower. */
async function timeOf(
  context: BrowserContext,
  slower: number,
  measure: (page: Page, tools: CDPSession) => Promise<number>,
) {
  const times: number[] = [];
  for (let n = 0; n < 7; n++) {
    const page = await context.newPage();
    const tools = await context.newCDPSession(page);
    await tools.send('Emulation.setCPUThrottlingRate', { rate: slower });
    times.push(await measure(page, tools));
    await page.close();
  }
  return median(times);
}

/** The web edition, signed in: from `/login` to the drawn home of the site that it leads to. */
const homeTime = (context: BrowserContext, url: string, slower: number) =>
  timeOf(context, slower, async (page, tools) => {
    // A locator would put the test's own scripts into both pages, which then start later.
    const expression = `!!document.querySelector('iframe[title=Share]')?.contentDocument?.querySelector('.post')?.offsetHeight`;
    const isDrawn = async () => (await tools.send('Runtime.evaluate', { expression })).result.value === true;
    const start = Date.now();
    await page.goto(`${url}/login`, { waitUntil: 'commit' });
    while (!(await isDrawn())) await page.waitForTimeout(10);
    return Date.now() - start;
  });

/** From opening the address to the first account on the screen. */
const startTime = (context: BrowserContext, url: string, slower: number) =>
  timeOf(context, slower, async (page, tools) => {
    await tools.send('Page.enable');
    await tools.send('Page.setLifecycleEventsEnabled', { enabled: true });
    // Looking for the list any earlier would put the test's own scripts into the page, which take 20 ms.
    const drawn = new Promise<void>(done => {
      tools.on('Page.lifecycleEvent', ({ name }) => name === 'firstContentfulPaint' && done());
    });
    const start = Date.now();
    await page.goto(url, { waitUntil: 'commit' });
    await drawn;
    await page.getByRole('button', { name: 'Nina Paul' }).waitFor();
    // The first paint with any content is the list's: nothing stands on the page before it.
    const painted = await page.evaluate(() => {
      const [paint] = performance.getEntriesByName('first-contentful-paint');
      return performance.timeOrigin + (paint?.startTime ?? performance.now());
    });
    return painted - start;
  });

async function callFigures(url: string): Promise<Figure[]> {
  const agent = new Agent({ keepAlive: true, maxSockets: 32 });
  const body = encodeRequest([{ service: 'appLoginService', method: 'ecodeTarget', args: ['9000000003'] }], {
    batchId: 1,
  });
  const send = (path: string, data?: string) =>
    new Promise<void>((done, fail) => {
      const call = request(url + path, {
        agent,
        method: data ? 'POST' : 'GET',
        headers: { 'Content-Type': 'text/plain' },
      });
      call.on('response', reply => reply.resume().on('end', done)).on('error', fail);
      call.end(data);
    });
  const call = () => send('/Login/dwr/call/plaincall/appLoginService.ecodeTarget.dwr', body);
  const time = async (work: () => Promise<void>) => {
    const times: number[] = [];
    for (let n = 0; n < 500; n++) {
      const start = performance.now();
      await work();
      times.push(performance.now() - start);
    }
    return median(times);
  };
  const overhead = (await time(call)) - (await time(() => send('/ping')));
  const end = Date.now() + 3000;
  let calls = 0;
  const caller = async () => {
    for (; Date.now() < end; calls++) await call();
  };
  await Promise.all(Array.from({ length: 32 }, caller));
  agent.destroy();
  return [
    ['one call over an empty request', overhead, 'ms'],
    ['calls answered by one process', calls / 3, 'per second'],
  ];
}

/** What a module loads in all, its first screen and what is opened later. */
function weights(): Figure[] {
  return readdirSync('dist/app').flatMap(folder => {
    const scripts = readdirSync(`dist/app/${folder}`).filter(file => file.endsWith('.js'));
    const sizes = scripts.map(name => gzipSync(readFileSync(`dist/app/${folder}/${name}`)).length);
    const sum = sizes.reduce((sum, size) => sum + size, 0) / 1024;
    return sizes.length ? [[`scripts of ${folder}`, sum, 'KB compressed'] as Figure] : [];
  });
}

/** An open account with all its frames: a job of the local database, and what runs while nobody does anything. */
async function idleFigures(context: BrowserContext, server: Server): Promise<Figure[]> {
  await context.addInitScript(() => {
    const counted = window as unknown as { fired: number };
    counted.fired = 0;
    for (const name of ['setTimeout', 'setInterval'] as const) {
      const original = window[name] as (run: TimerHandler, ...rest: unknown[]) => number;
      const count = (run: TimerHandler, ...rest: unknown[]) =>
        original(
          (...args: unknown[]) => {
            counted.fired++;
            if (typeof run === 'function') run(...args);
          },
          ...rest,
        );
      Object.assign(window, { [name]: count });
    }
  });
  const nina = new Person(await context.newPage(), server);
  await nina.page.goto(server.url);
  await nina.open('Nina Paul');
  const job = await nina.frame('/lms/').evaluate(async () => {
    const { runSql } = parent as unknown as { runSql(list: object[]): Promise<unknown> };
    const start = performance.now();
    for (let n = 0; n < 200; n++) await runSql([{ sql: 'SELECT 1' }]);
    return (performance.now() - start) / 200;
  });
  const fired = async () => {
    const counts = await Promise.all(
      nina.page.frames().map(frame => frame.evaluate(() => (window as unknown as { fired?: number }).fired ?? 0)),
    );
    return counts.reduce((sum, count) => sum + count, 0);
  };
  await nina.page.waitForTimeout(5000);
  const before = await fired();
  await nina.page.waitForTimeout(60_000);
  return [
    ['one database job from a frame and back', job, 'ms'],
    ['timers in a minute of an idle app', (await fired()) - before, 'timers'],
  ];
}

export async function bench(): Promise<Figure[]> {
  const server = await startServer();
  const browser = await chromium.launch(config.use?.launchOptions);
  const phone = await browser.newContext(config.use);
  const nina = new Person(await phone.newPage(), server);
  await nina.signIn(people.nina.number);
  await nina.page.close();
  const desk = await browser.newContext({ ...config.use, viewport: { width: 1280, height: 800 }, hasTouch: false });
  const office = await desk.newPage();
  await signInAtDesk(office, server, people.asha.number);
  await office.getByRole('button', { name: /Asha Rao/ }).click();
  await office.waitForURL('**/school');
  await office.close();

  const slower = ', processor 6 times slower';
  const figures: Figure[] = [
    ['installed app to drawn accounts', await startTime(phone, server.url, 1), 'ms'],
    [`installed app to drawn accounts${slower}`, await startTime(phone, server.url, 6), 'ms'],
    ['web edition from /login to a drawn home', await homeTime(desk, server.url, 1), 'ms'],
    [`web edition from /login to a drawn home${slower}`, await homeTime(desk, server.url, 6), 'ms'],
    ...weights(),
    ...(await callFigures(server.url)),
    ...(await idleFigures(phone, server)),
  ];
  await browser.close();
  await server.end();
  return figures;
}
