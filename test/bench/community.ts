/** How smoothly a long feed scrolls. */
import { chromium } from '@playwright/test';
import { communityService } from '../../contract/services/community.ts';
import config from '../../playwright.config.ts';
import { Person, people, startServer } from '../fixture.ts';

const postCount = 500;
/** The first frames are not measured, because the page still finishes its start. */
const frames = { still: 30, scrolled: 600 };

export async function bench(): Promise<[name: string, value: number, unit: string][]> {
  const server = await startServer();
  const browser = await chromium.launch(config.use?.launchOptions);
  try {
    const context = await browser.newContext(config.use);
    const isha = new Person(await context.newPage(), server);
    await isha.signIn(people.isha.number);
    await isha.open('Isha Nair');
    const service = isha.service(communityService);
    const { pages } = await service.newPosts({ newest: '0' });
    const post = { names: [], files: [], kinds: [], shared: false, severalPages: false, everyPage: false, owner: '' };
    const text = 'The bus leaves at four. See https://example.org/plan for the way back.\n'.repeat(3);
    for (let number = 0; number < postCount; number++)
      await service.addPost({ ...post, pages: [pages[1]!.key], text: `${number}. ${text}` });

    // The page has the posts already, by push. Opened anew it begins with the newest ones, as for a reader who scrolls.
    await isha.page.reload();
    await isha.open('Isha Nair');
    const posts = isha.module('Share').locator('li[data-post]');
    await posts.first().waitFor();
    const feed = isha.module('Share').locator('.scroll').first();
    for (let count = 0; count < postCount; count = await posts.count()) {
      await feed.evaluate(area => area.scrollTo(0, area.scrollHeight));
      await isha.page.waitForTimeout(50);
    }
    // A phone has no mouse pointer: one that rests on the feed would cost time whenever a post comes under it.
    await isha.page.mouse.move(0, 0);
    const longest = await feed.evaluate(async (area, frames) => {
      area.scrollTo(0, 0);
      const channel = new MessageChannel();
      let longest = 0;
      for (let frame = -frames.still; frame < frames.scrolled; frame++) {
        const start = await new Promise<number>(begin => requestAnimationFrame(() => begin(performance.now())));
        if (frame >= 0) area.scrollBy(0, 120);
        // A message comes after layout and paint: what lies between is the page's own work for this frame.
        const end = await new Promise<number>(done => {
          channel.port1.onmessage = () => done(performance.now());
          channel.port2.postMessage(0);
        });
        if (frame >= 0) longest = Math.max(longest, end - start);
      }
      return longest;
    }, frames);
    return [[`longest frame while scrolling a feed of ${postCount} posts`, longest, 'ms']];
  } finally {
    await browser.close();
    await server.end();
  }
}
