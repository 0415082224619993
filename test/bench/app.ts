/**
 * Measures how soon the app is drawn on phones and computers, how large its scripts are, how fast calls are answered,
 * and what an open app does while nobody uses it.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { Agent, request } from 'node:http';
import { gzipSync } from 'node:zlib';
import { type BrowserContext, type CDPSession, chromium, type Page } from '@playwright/test';
import { encodeRequest } from '../../contract/wire.ts';
import config from '../../playwright.config.ts';
import { Person, people, type Server, signInAtDesk, startServer } from '../fixture.ts';
import { median } from '../median.ts';

type Figure = [name: string, value: number, unit: string];

/**
 * Opens seven pages one after another, and returns the median of the measured times. With a `slowdown` of 6, scripts
 * take six times as long as with 1.
 */
async function medianOfPages(
  context: BrowserContext,
  slowdown: number,
  measure: (page: Page, devTools: CDPSession) => Promise<number>,
) {
  const times: number[] = [];
  for (let run = 0; run < 7; run++) {
    const page = await context.newPage();
    const devTools = await context.newCDPSession(page);
    await devTools.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
    times.push(await measure(page, devTools));
    await page.close();
  }
  return median(times);
}

/**
 * The web edition, for somebody who is signed in: the time from opening `/login` until the posts of the home are drawn.
 */
const homeTime = (context: BrowserContext, url: string, slowdown: number) =>
  medianOfPages(context, slowdown, async (page, devTools) => {
    // A Playwright locator would add scripts to the pages, which would then start later.
    const expression = `!!document.querySelector('iframe[title=Share]')?.contentDocument?.querySelector('.post')?.offsetHeight`;
    const isDrawn = async () => (await devTools.send('Runtime.evaluate', { expression })).result.value === true;
    const start = Date.now();
    await page.goto(`${url}/login`, { waitUntil: 'commit' });
    while (!(await isDrawn())) await page.waitForTimeout(10);
    return Date.now() - start;
  });

/** The time from opening the installed app until the list of accounts is drawn. */
const startTime = (context: BrowserContext, url: string, slowdown: number) =>
  medianOfPages(context, slowdown, async (page, devTools) => {
    await devTools.send('Page.enable');
    await devTools.send('Page.setLifecycleEventsEnabled', { enabled: true });
    // The locator below comes after the first paint, because Playwright's scripts would delay the page by 20 ms.
    const drawn = new Promise<void>(done => {
      devTools.on('Page.lifecycleEvent', ({ name }) => {
        if (name === 'firstContentfulPaint') done();
      });
    });
    const start = Date.now();
    await page.goto(url, { waitUntil: 'commit' });
    await drawn;
    await page.getByRole('button', { name: 'Nina Paul' }).waitFor();
    // The first paint with any content is that of the list, because the page is empty before.
    const painted = await page.evaluate(() => {
      const [paint] = performance.getEntriesByName('first-contentful-paint');
      return performance.timeOrigin + (paint?.startTime ?? performance.now());
    });
    return painted - start;
  });

async function callFigures(url: string): Promise<Figure[]> {
  const agent = new Agent({ keepAlive: true, maxSockets: 32 });
  // This is the first call of a sign-in, which asks where a one-time password can be sent.
  const body = encodeRequest([{ service: 'appLoginService', method: 'ecodeTarget', args: [people.meera.number] }], {
    batchId: 1,
  });
  const send = (path: string, data?: string) =>
    new Promise<void>((done, fail) => {
      const httpRequest = request(url + path, {
        agent,
        method: data ? 'POST' : 'GET',
        headers: { 'Content-Type': 'text/plain' },
      });
      httpRequest.on('response', reply => reply.resume().on('end', done)).on('error', fail);
      httpRequest.end(data);
    });
  const call = () => send('/Login/dwr/call/plaincall/appLoginService.ecodeTarget.dwr', body);
  const medianTime = async (sendOne: () => Promise<void>) => {
    const times: number[] = [];
    for (let run = 0; run < 500; run++) {
      const start = performance.now();
      await sendOne();
      times.push(performance.now() - start);
    }
    return median(times);
  };
  // How much longer a call takes than a request for which the server has nothing to do.
  const overhead = (await medianTime(call)) - (await medianTime(() => send('/ping')));

  // 32 callers send one call after another for three seconds.
  const seconds = 3;
  const end = Date.now() + seconds * 1000;
  let callCount = 0;
  const callUntilEnd = async () => {
    while (Date.now() < end) {
      await call();
      callCount++;
    }
  };
  await Promise.all(Array.from({ length: 32 }, callUntilEnd));
  agent.destroy();
  return [
    ['one call over an empty request', overhead, 'ms'],
    ['calls answered by one process', callCount / seconds, 'per second'],
  ];
}

/** The size of all scripts of each module, also of the scripts that are loaded when a screen is opened. */
function scriptSizes(): Figure[] {
  return readdirSync('dist/app').flatMap(folder => {
    const scripts = readdirSync(`dist/app/${folder}`).filter(file => file.endsWith('.js'));
    const sizes = scripts.map(name => gzipSync(readFileSync(`dist/app/${folder}/${name}`)).length);
    const kilobytes = sizes.reduce((sum, size) => sum + size, 0) / 1024;
    return sizes.length ? [[`scripts of ${folder}`, kilobytes, 'KB compressed'] as Figure] : [];
  });
}

/** Measures an open account: how long a statement in the local database takes, and how many timers run in a minute. */
async function idleFigures(context: BrowserContext, server: Server): Promise<Figure[]> {
  // Every frame counts the timers that run in it: its `setTimeout` and `setInterval` are replaced by ones that count.
  await context.addInitScript(() => {
    const counter = window as unknown as { timersRun: number };
    counter.timersRun = 0;
    for (const name of ['setTimeout', 'setInterval'] as const) {
      const original = window[name] as (run: TimerHandler, ...rest: unknown[]) => number;
      const count = (run: TimerHandler, ...rest: unknown[]) =>
        original(
          (...args: unknown[]) => {
            counter.timersRun++;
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
  const statementTime = await nina.frame('/lms/').evaluate(async () => {
    const { runSql } = parent as unknown as { runSql(list: object[]): Promise<unknown> };
    const runs = 200;
    const start = performance.now();
    for (let run = 0; run < runs; run++) await runSql([{ sql: 'SELECT 1' }]);
    return (performance.now() - start) / runs;
  });
  const countTimers = async () => {
    const counts = await Promise.all(
      nina.page
        .frames()
        .map(frame => frame.evaluate(() => (window as unknown as { timersRun?: number }).timersRun ?? 0)),
    );
    return counts.reduce((sum, count) => sum + count, 0);
  };
  // In the first seconds the app is still loading.
  await nina.page.waitForTimeout(5000);
  const countBefore = await countTimers();
  await nina.page.waitForTimeout(60_000);
  return [
    ['one database job from a frame and back', statementTime, 'ms'],
    ['timers in a minute of an idle app', (await countTimers()) - countBefore, 'timers'],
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

  const fullSpeed = 1;
  const slowdown = 6;
  const slowed = `, processor ${slowdown} times slower`;
  const figures: Figure[] = [
    ['installed app to drawn accounts', await startTime(phone, server.url, fullSpeed), 'ms'],
    [`installed app to drawn accounts${slowed}`, await startTime(phone, server.url, slowdown), 'ms'],
    ['web edition from /login to a drawn home', await homeTime(desk, server.url, fullSpeed), 'ms'],
    [`web edition from /login to a drawn home${slowed}`, await homeTime(desk, server.url, slowdown), 'ms'],
    ...scriptSizes(),
    ...(await callFigures(server.url)),
    ...(await idleFigures(phone, server)),
  ];
  await browser.close();
  await server.remove();
  return figures;
}
