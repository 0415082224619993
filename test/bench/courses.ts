/** Measures how long a full chapter takes to appear after the tap, and how long a search through many topics takes. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from '@playwright/test';
import Database from 'better-sqlite3';
import { courseService } from '../../contract/services/courses.ts';
import config from '../../playwright.config.ts';
import { Person, people, startServer } from '../fixture.ts';
import { median } from '../median.ts';

/** Adds a chapter with 100 summaries, and 200 chapters with 10 topics each, to the subject English of the demo. */
function addChapters(data: string) {
  const english = 1;
  /** The id of the chapter with the summaries. The ids of the other new chapters follow. */
  const baseId = 1000;
  const summary = 'S';
  const database = new Database(join(data, 'orvellium.sqlite'));
  /** Begins a statement with a table `n` whose column `i` has the numbers from 1 to `count`. */
  const numbers = (count: number) =>
    `with recursive n(i) as (select 1 union all select i + 1 from n where i < ${count})`;
  database.exec(`
    insert into chapter(id, learning_subject, name) values (${baseId}, ${english}, 'A hundred summaries');
    insert into material(chapter, kind, title, text, time) ${numbers(100)}
      select ${baseId}, '${summary}', 'Summary ' || i, 'A story needs somebody who wants something. ' || i, 0 from n;
    insert into chapter(id, learning_subject, name) ${numbers(200)}
      select ${baseId} + i, ${english}, 'Chapter ' || i from n;
    insert into topic(chapter, name) ${numbers(10)}
      select id, 'Topic ' || id || ' ' || i from chapter, n where id > ${baseId};`);
  database.close();
}

export async function bench(): Promise<[name: string, value: number, unit: string][]> {
  const data = mkdtempSync(join(tmpdir(), 'orvellium-'));
  const server = await startServer({ ORVELLIUM_DATA: data });
  addChapters(data);
  const browser = await chromium.launch(config.use?.launchOptions);
  const nina = new Person(await browser.newPage(config.use), server);
  await nina.signIn(people.nina.number);
  await nina.open('Nina Paul');
  const learning = await nina.go('Learn');
  await learning.getByRole('button', { name: /^English/ }).click();
  const chapter = learning.getByRole('button', { name: /A hundred summaries/ });
  await chapter.waitFor();
  const drawingTimes: number[] = [];
  for (let n = 0; n < 7; n++) {
    drawingTimes.push(
      await nina.frame('/lms/').evaluate(async () => {
        const buttons = [...document.querySelectorAll('button')];
        const button = buttons.find(one => one.textContent?.includes('A hundred summaries'));
        const start = performance.now();
        button?.click();
        while (document.querySelectorAll('[aria-label="Summaries"] > li').length < 100)
          await new Promise(requestAnimationFrame);
        return performance.now() - start;
      }),
    );
    await learning.getByRole('button', { name: 'Back' }).click();
    await chapter.waitFor();
  }

  const courses = nina.service(courseService);
  // `addChapters` has made ten topics with these words: "Topic 1150 1" to "Topic 1150 10".
  const searchTimes: number[] = [];
  for (let n = 0; n < 30; n++) {
    const start = performance.now();
    const { topics } = await courses.search({ text: 'topic 1150' });
    searchTimes.push(performance.now() - start);
    if (topics.length !== 10) throw new Error(`The search found ${topics.length} topics.`);
  }
  await browser.close();
  await server.remove();
  rmSync(data, { recursive: true, force: true });
  return [
    ['chapter of 100 items drawn', median(drawingTimes), 'ms'],
    ['search over 2000 topics', median(searchTimes), 'ms'],
  ];
}
