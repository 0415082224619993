/**
 * Measures how soon the home is drawn without a server, and how long the server counts the figures of a large branch.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from '@playwright/test';
import Database from 'better-sqlite3';
import { payMode } from '../../contract/payment-modes.ts';
import { orgTypes, roles } from '../../contract/records.ts';
import { joinSessionAndSection } from '../../contract/services/home.ts';
import { encodeRequest } from '../../contract/wire.ts';
import config from '../../playwright.config.ts';
import { Person, people, startServer } from '../fixture.ts';
import { median } from '../median.ts';

const students = 2000;
/** The students of the demo's first branch, before the bench adds its own. */
const demoStudents = 31;
/** The id of the demo's first branch. */
const firstBranch = '1';
/** The new people get the ids after this one, which nobody in the demo has. */
const lastPerson = 100_000;
/** SQL for a new student's phone number. Each statement gets `i` from `numbers` below. */
const phoneSql = 'cast(8000000000 + i as text)';
/** Each month's fee, in paise. */
const fee = 250_000;
/** The type of a booking in the table `ledger`. */
const earning = 'C';

/** Adds students to the first branch. Each was charged twelve fees in the last year, and has paid eleven of them. */
function fillBranch(data: string) {
  const database = new Database(join(data, 'orvellium.sqlite'));
  /** SQL for a table `n` whose column `i` has the numbers from 1 to `count`. It stands before a `select`. */
  const numbers = (count: number) =>
    `with recursive n(i) as (select 1 union all select i + 1 from n where i < ${count})`;
  const { lastAccount } = database.prepare('select max(id) lastAccount from account').get() as { lastAccount: number };
  /** Any section that has students in the current academic session. All new students join it. */
  const { section } = database
    .prepare(
      `select section from enrolment join academic_session on academic_session.id = enrolment.academic_session
       where section is not null and ? between starts and ends`,
    )
    .get(new Date().toISOString().slice(0, 10)) as { section: number };
  database.transaction(() => {
    database.exec(`
      insert into phone(number) ${numbers(students)} select ${phoneSql} from n;
      insert into person(id, phone, first_name) ${numbers(students)}
        select ${lastPerson} + i, ${phoneSql}, 'Student' from n;
      insert into account(id, person, branch, role) ${numbers(students)}
        select ${lastAccount} + i, ${lastPerson} + i, ${firstBranch}, '${roles.student}' from n;
      insert into enrolment(account, academic_session, class, section)
        select account.id, class.academic_session, class.id, section.id
        from account join section on section.id = ${section} join class on class.id = section.class
        where account.id > ${lastAccount};
      insert into visit(account, day) select id, date('now') from account where id > ${lastAccount};
      insert into charge(account, name, day, amount) ${numbers(12)}
        select id, 'Fee', date('now', -i || ' months'), ${fee} from account, n where id > ${lastAccount};
      insert into receipt(account, day, mode, amount) ${numbers(11)}
        select id, date('now', -i || ' months'), '${payMode.cash}', ${fee} from account, n where id > ${lastAccount};
      insert into ledger(branch, day, type, mode, amount, receipt)
        select ${firstBranch}, day, '${earning}', mode, amount, id from receipt where account > ${lastAccount};
      insert into sms(branch, time, text, used) ${numbers(1000)} select ${firstBranch}, 0, 'Hello', 1 from n;
      insert into enquiry(branch, name, phone, open) ${numbers(1000)}
        select ${firstBranch}, 'Parent', '', i % 2 from n;`);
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
  // This is the call `home` of `contract/services/home.ts`, as an administrator's page makes it. Its arguments are the
  // branch, the head branch, the day, the type of the institute, the account, the role and the session. Without a day the
  // server takes today, and it knows the account from the cookie.
  const session = joinSessionAndSection(undefined, null);
  const args = [firstBranch, firstBranch, '', orgTypes.school, '', roles.administrator, session];
  const body = encodeRequest([{ service: 'dwrCoachingOVService', method: 'getSlots', args }], { batchId: 1 });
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
    // The first reply shows whether the students were really added.
    if (n === 0 && !text.includes(`"${students + demoStudents}"`))
      throw new Error(`The home of the large branch is wrong: ${text}`);
  }

  // The time from the start of the page until its figures and its feed are drawn, without a server.
  await server.stop();
  await context.addInitScript(() => {
    // This script runs in every frame, and the home is the one under "/notification/".
    if (!location.pathname.includes('/notification/')) return;
    const page = window as unknown as { drawn: number };
    const watch = new MutationObserver(() => {
      const parts = ['Figures', 'Activity'].map(name => document.querySelector(`ul[aria-label="${name}"] li`));
      if (!parts.every(Boolean)) return;
      page.drawn = performance.now();
      watch.disconnect();
    });
    watch.observe(document, { childList: true, subtree: true });
  });
  const drawTimes: number[] = [];
  for (let n = 0; n < 5; n++) {
    await asha.page.reload();
    await asha.open('Asha Rao');
    await (await asha.go('Erp')).getByText(/Showing 1-/).waitFor();
    drawTimes.push(await asha.frame('/notification/').evaluate(() => (window as unknown as { drawn: number }).drawn));
  }
  await browser.close();
  await server.remove();
  rmSync(data, { recursive: true, force: true });
  return [
    ['home drawn from the cache', median(drawTimes), 'ms'],
    [`home figures of a branch of ${students} students`, median(replyTimes), 'ms'],
  ];
}
