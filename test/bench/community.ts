/** Measures how smoothly a long feed scrolls. */
import { chromium } from '@playwright/test';
import { communityService, noneOnPhone } from '../../contract/services/community.ts';
import config from '../../playwright.config.ts';
import { Person, people, startServer } from '../fixture.ts';

const postCount = 500;
/**
 * How many frames pass at first without scrolling, while the page finishes its start, and how many are then measured.
 */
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
    const { pages } = await service.newPosts({ newest: noneOnPhone });
    // The first page is the institute's, and the second that of Isha's branch.
    const [, branchPage] = pages;
    const post = { names: [], files: [], kinds: [], shared: false, severalPages: false, everyPage: false, owner: '' };
    const text = 'The bus leaves at four. See https://example.org/plan for the way back.\n'.repeat(3);
    for (let number = 0; number < postCount; number++)
      await service.addPost({ ...post, pages: [branchPage!.key], text: `${number}. ${text}` });

    // The open app has received all posts. After a reload it shows only the newest, and loads the others on scrolling.
    await isha.page.reload();
    await isha.open('Isha Nair');
    const posts = isha.module('Share').locator('li[data-post]');
    await posts.first().waitFor();
    const feed = isha.module('Share').locator('.scroll').first();
    for (let count = 0; count < postCount; count = await posts.count()) {
      await feed.evaluate(area => area.scrollTo(0, area.scrollHeight));
      await isha.page.waitForTimeout(50);
    }
    // A mouse pointer on the feed would cost time whenever a post comes under it. Phones have no pointer.
    await isha.page.mouse.move(0, 0);
    const longest = await feed.evaluate(async (area, frames) => {
      area.scrollTo(0, 0);
      const channel = new MessageChannel();
      let longest = 0;
      for (let frame = -frames.still; frame < frames.scrolled; frame++) {
        const start = await new Promise<number>(begin => requestAnimationFrame(() => begin(performance.now())));
        if (frame >= 0) area.scrollBy(0, 120);
        // The browser delivers this message after layout and paint, so the time until then is the page's own
        // work for this frame.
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
    await server.remove();
  }
}
