/** Prints one figure a line, `name value unit`: what people feel, and what grows. Modules bring their own figures. */
import { readdirSync, readFileSync } from 'node:fs';
import { Agent, request } from 'node:http';
import { gzipSync } from 'node:zlib';
import { type BrowserContext, chromium } from '@playwright/test';
import { encodeRequest } from '../contract/wire.ts';
import config from '../playwright.config.ts';
import { Person, signInAtDesk, startServer } from './fixture.ts';

type Figure = [name: string, value: number, unit: string];
const print = ([name, value, unit]: Figure) => console.log(name, Number(value.toPrecision(3)), unit);
const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!;

const server = await startServer();
const browser = await chromium.launch(config.use?.launchOptions);

/** The web edition, signed in: from `/login` to the drawn home of the site that it leads to. */
async function homeTimes(context: BrowserContext, slower: number) {
  const times: number[] = [];
  for (let n = 0; n < 7; n++) {
    const page = await context.newPage();
    const tools = await context.newCDPSession(page);
    await tools.send('Emulation.setCPUThrottlingRate', { rate: slower });
    // A locator would put the test's own scripts into both pages, which then start later.
    const expression = `!!document.querySelector('iframe[title=Share]')?.contentDocument?.querySelector('.post')?.offsetHeight`;
    const isDrawn = async () => (await tools.send('Runtime.evaluate', { expression })).result.value === true;
    const start = Date.now();
    await page.goto(`${server.url}/login`, { waitUntil: 'commit' });
    while (!(await isDrawn())) await page.waitForTimeout(10);
    times.push(Date.now() - start);
    await page.close();
  }
  return median(times);
}

/** From opening the address to the first account on the screen. */
async function startTimes(context: BrowserContext, slower: number) {
  const times: number[] = [];
  for (let n = 0; n < 7; n++) {
    const page = await context.newPage();
    const tools = await context.newCDPSession(page);
    await tools.send('Emulation.setCPUThrottlingRate', { rate: slower });
    await tools.send('Page.enable');
    await tools.send('Page.setLifecycleEventsEnabled', { enabled: true });
    // Looking for the list any earlier would put the test's own scripts into the page, which take 20 ms.
    const drawn = new Promise<void>(done => {
      tools.on('Page.lifecycleEvent', ({ name }) => name === 'firstContentfulPaint' && done());
    });
    const start = Date.now();
    await page.goto(server.url, { waitUntil: 'commit' });
    await drawn;
    await page.getByRole('button', { name: 'Nina Paul' }).waitFor();
    // The first paint with any content is the list's: nothing stands on the page before it.
    const painted = await page.evaluate(() => {
      const [paint] = performance.getEntriesByName('first-contentful-paint');
      return performance.timeOrigin + (paint?.startTime ?? performance.now());
    });
    times.push(painted - start);
    await page.close();
  }
  return median(times);
}

async function callFigures(): Promise<Figure[]> {
  const agent = new Agent({ keepAlive: true, maxSockets: 32 });
  const body = encodeRequest([{ service: 'appLoginService', method: 'ecodeTarget', args: ['9000000003'] }], {
    batchId: 1,
  });
  const send = (path: string, data?: string) =>
    new Promise<void>((done, fail) => {
      const call = request(server.url + path, {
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

const context = await browser.newContext(config.use);
const nina = new Person(await context.newPage(), server);
await nina.signIn('9000000008');
await nina.page.close();
print(['installed app to drawn accounts', await startTimes(context, 1), 'ms']);
print(['installed app to drawn accounts, processor 6 times slower', await startTimes(context, 6), 'ms']);
const desk = await browser.newContext({ ...config.use, viewport: { width: 1280, height: 800 }, hasTouch: false });
const office = await desk.newPage();
await signInAtDesk(office, server, '9000000001');
await office.getByRole('button', { name: /Asha Rao/ }).click();
await office.waitForURL('**/school');
await office.close();
for (const [slower, name] of [
  [1, 'web edition from /login to a drawn home'],
  [6, 'web edition from /login to a drawn home, processor 6 times slower'],
] as const)
  print([name, await homeTimes(desk, slower), 'ms']);
await desk.close();
for (const folder of readdirSync('dist/app')) {
  const scripts = readdirSync(`dist/app/${folder}`).filter(file => file.endsWith('.js'));
  const sizes = scripts.map(name => gzipSync(readFileSync(`dist/app/${folder}/${name}`)).length);
  if (sizes.length) print([`scripts of ${folder}`, sizes.reduce((sum, size) => sum + size) / 1024, 'KB compressed']);
}
for (const figure of await callFigures()) print(figure);

// An open account with all its frames: a job of the local database, and what runs while nobody does anything.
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
const again = new Person(await context.newPage(), server);
await again.page.goto(server.url);
await again.open('Nina Paul');
const job = await again.frame('/lms/').evaluate(async () => {
  const { runSql } = parent as unknown as { runSql(list: object[]): Promise<unknown> };
  const start = performance.now();
  for (let n = 0; n < 200; n++) await runSql([{ sql: 'SELECT 1' }]);
  return (performance.now() - start) / 200;
});
print(['one database job from a frame and back', job, 'ms']);
const fired = async () => {
  const counts = await Promise.all(
    again.page.frames().map(frame => frame.evaluate(() => (window as unknown as { fired?: number }).fired ?? 0)),
  );
  return counts.reduce((sum, count) => sum + count, 0);
};
await again.page.waitForTimeout(5000);
const before = await fired();
await again.page.waitForTimeout(60_000);
print(['timers in a minute of an idle app', (await fired()) - before, 'timers']);
await browser.close();
await server.end();

for (const name of readdirSync('test/bench').filter(file => file.endsWith('.ts'))) {
  const { bench } = (await import(`./bench/${name}`)) as { bench(): Promise<Figure[]> };
  for (const figure of await bench()) print(figure);
}
