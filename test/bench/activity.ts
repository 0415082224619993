/**
 * Measures how soon the home is drawn without a server, and how long the server counts the figures of a large branch.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from '@playwright/test';
import Database from 'better-sqlite3';
import { encodeRequest } from '../../contract/wire.ts';
import config from '../../playwright.config.ts';
import { Person, people, startServer } from '../fixture.ts';
import { median } from '../median.ts';

const students = 2000;
/** The students of the demo's first branch, before the bench adds its own. */
const demoStudents = 31;

/** Adds students to the first branch, each with a year of fees, receipts and bookings. */
function fillBranch(data: string) {
  const database = new Database(join(data, 'orvellium.sqlite'));
  /** Begins a statement with a table `n` whose column `i` has the numbers from 1 to `count`. */
  const numbers = (count: number) =>
    `with recursive n(i) as (select 1 union all select i + 1 from n where i < ${count})`;
  /** The accounts of the new students have ids above this one. */
  const { id: baseId } = database.prepare('select max(id) + 1 id from account').get() as { id: number };
  const { section } = database
    .prepare(
      `select section from enrolment e join academic_session a on a.id = e.academic_session
       where section > 0 and ? between starts and ends`,
    )
    .get(new Date().toISOString().slice(0, 10)) as { section: number };
  database.transaction(() => {
    database.exec(`
      insert into phone(number) ${numbers(students)} select cast(8000000000 + i as text) from n;
      insert into person(id, phone, first_name) ${numbers(students)}
        select 100000 + i, cast(8000000000 + i as text), 'Student' from n;
      insert into account(id, person, branch, role) ${numbers(students)}
        select ${baseId} + i, 100000 + i, 1, 'S' from n;
      insert into enrolment(account, academic_session, class, section)
        select a.id, c.academic_session, c.id, s.id from account a join section s on s.id = ${section}
        join class c on c.id = s.class where a.id > ${baseId};
      insert into visit(account, day) select id, date('now') from account where id > ${baseId};
      insert into charge(account, name, day, amount) ${numbers(12)}
        select a.id, 'Fee', date('now', -i || ' months'), 250000 from account a, n where a.id > ${baseId};
      insert into receipt(account, day, mode, amount) ${numbers(11)}
        select a.id, date('now', -i || ' months'), 'B', 250000 from account a, n where a.id > ${baseId};
      insert into ledger(branch, day, type, mode, amount, receipt)
        select 1, day, 'C', mode, amount, id from receipt where account > ${baseId};
      insert into sms(branch, time, text, used) ${numbers(1000)} select 1, 0, 'Hello', 1 from n;
      insert into enquiry(branch, name, phone, open) ${numbers(1000)} select 1, 'Parent', '', i % 2 from n;`);
  })();
  database.close();
}

export async function bench(): Promise<[name: string, value: number, unit: string][]> {
  const data = mkdtempSync(join(tmpdir(), 'orvellium-'));
  const server = await startServer({ ORVELLIUM_DATA: data });
  const browser = await chromium.launch(config.use?.launchOptions);
  const context = await browser.newContext(config.use);
  const asha = new Person(await context.newPage(), server);
  await asha.signIn(people.asha.number);
  await asha.open('Asha Rao');
  const home = await asha.go('Erp');
  await home.getByText(/Showing 1-/).waitFor();

  fillBranch(data);
  const cookie = (await context.cookies()).map(({ name, value }) => `${name}=${value}`).join('; ');
  // This is the call `home` of `contract/services/home.ts`, as an administrator's page makes it.
  const body = encodeRequest(
    [{ service: 'dwrCoachingOVService', method: 'getSlots', args: ['1', '1', '', 'S', '', 'A', 'null@@'] }],
    { batchId: 1 },
  );
  const replyTimes: number[] = [];
  for (let n = 0; n < 50; n++) {
    const start = performance.now();
    const reply = await fetch(`${server.url}/Orvell/dwr/call/plaincall/dwrCoachingOVService.getSlots.dwr`, {
      method: 'POST',
      headers: { cookie },
      body,
    });
    const text = await reply.text();
    replyTimes.push(performance.now() - start);
    if (!text.includes(`"${students + demoStudents}"`) && n === 0)
      throw new Error(`The home of the large branch is wrong: ${text}`);
  }

  // The time from the start of the page until its figures and its feed are drawn, without a server.
  await server.stop();
  await context.addInitScript(() => {
    const page = window as unknown as { drawn: number };
    const watch = new MutationObserver(() => {
      const parts = ['Figures', 'Activity'].map(name => document.querySelector(`ul[aria-label="${name}"] li`));
      if (!parts.every(Boolean)) return;
      page.drawn = performance.now();
      watch.disconnect();
    });
    if (location.pathname.includes('/notification/')) watch.observe(document, { childList: true, subtree: true });
  });
  const drawTimes: number[] = [];
  for (let n = 0; n < 5; n++) {
    await asha.page.reload();
    await asha.open('Asha Rao');
    await (await asha.go('Erp')).getByText(/Showing 1-/).waitFor();
    drawTimes.push(await asha.frame('/notification/').evaluate(() => (window as unknown as { drawn: number }).drawn));
  }
  await browser.close();
  await server.end();
  rmSync(data, { recursive: true, force: true });
  return [
    ['home drawn from the cache', median(drawTimes), 'ms'],
    [`home figures of a branch of ${students} students`, median(replyTimes), 'ms'],
  ];
}
