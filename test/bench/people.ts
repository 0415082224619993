/**
 * Measures, in a large branch, how long the list of a section and a search take from the tap or key to the drawn names.
 */
import { join } from 'node:path';
import { chromium } from '@playwright/test';
import Database from 'better-sqlite3';
import { roles } from '../../contract/records.ts';
import config from '../../playwright.config.ts';
import { Person, people, startServer } from '../fixture.ts';
import { median } from '../median.ts';

const students = 2000;
const studentsInSection = 60;
const firstNames = 'Aarav Anika Arjun Diya Ishaan Kabir Kiara Leela Myra Navya Neel Omkar Pari Reyansh Riya Rohan Zoya';
const lastNames = 'Bhatt Bose Dutta Gupta Iyer Jain Joshi Kapoor Khanna Menon Mishra Nair Patel Rao Reddy Shah Verma';

/** The head branch of Greenfield School. */
const branch = 1;

/** Adds the sections Z10, Z11 and so on to the first class of the running session, and fills each with students. */
function fillBranch(data: string) {
  const database = new Database(join(data, 'orvellium.sqlite'));
  // The view `running_session` calls this function, which each connection to the database has to define.
  database.function('today', () => new Date().toISOString().slice(0, 10));
  const insert = (sql: string, ...values: unknown[]) => Number(database.prepare(sql).run(...values).lastInsertRowid);
  const { id: classId, session } = database
    .prepare(
      `select class.id, running_session.id session from running_session
       join class on class.academic_session = running_session.id
       where running_session.branch = ${branch} order by class.position limit 1`,
    )
    .get() as { id: number; session: number };
  const firsts = firstNames.split(' ');
  const lasts = lastNames.split(' ');
  database.transaction(() => {
    let section = 0;
    for (let index = 0; index < students; index++) {
      if (index % studentsInSection === 0) {
        const sectionName = `Z${10 + index / studentsInSection}`;
        section = insert('insert into section(class, branch, name) values (?, ?, ?)', classId, branch, sectionName);
      }
      const phone = String(8_000_000_000 + index);
      insert('insert into phone(number) values (?)', phone);
      // The first names take turns. After all of them it is the turn of the next last name.
      const firstName = firsts[index % firsts.length];
      const lastName = lasts[Math.floor(index / firsts.length) % lasts.length];
      const person = insert(
        'insert into person(phone, first_name, last_name) values (?, ?, ?)',
        phone,
        firstName,
        lastName,
      );
      const account = insert(
        'insert into account(person, branch, role) values (?, ?, ?)',
        person,
        branch,
        roles.student,
      );
      insert(
        'insert into enrolment(account, academic_session, class, section) values (?, ?, ?, ?)',
        account,
        session,
        classId,
        section,
      );
    }
  })();
  database.close();
}

export async function bench(): Promise<[name: string, value: number, unit: string][]> {
  const server = await startServer();
  fillBranch(server.data);
  const browser = await chromium.launch(config.use?.launchOptions);
  const asha = new Person(await (await browser.newContext(config.use)).newPage(), server);
  await asha.signIn(people.asha.number);
  await asha.open('Asha Rao');
  await asha.go('Erp');
  const home = await asha.started('/notification/');

  /**
   * Taps a button or types into the search, and measures the milliseconds until `list` shows a row with the text `row`.
   */
  const measure = (step: { tap?: string; type?: string; list: string; row: string }) =>
    home.evaluate(
      ({ tap, type, list, row }) =>
        new Promise<number>(done => {
          const start = performance.now();
          const observer = new MutationObserver(() => {
            const rows = [...document.querySelectorAll(`.screen:not(.covered) ul[aria-label="${list}"] li`)];
            if (!rows.some(element => element.textContent?.includes(row))) return;
            observer.disconnect();
            requestAnimationFrame(() => done(performance.now() - start));
          });
          observer.observe(document, { childList: true, subtree: true, characterData: true });
          const screen = document.querySelector('.screen:not(.covered)')!;
          if (tap) [...screen.querySelectorAll('button')].find(button => button.textContent?.includes(tap))!.click();
          const field = screen.querySelector<HTMLInputElement>('.search');
          if (type && field) {
            field.value = type;
            field.dispatchEvent(new InputEvent('input', { bubbles: true }));
          }
        }),
      step,
    );
  const listTimes: number[] = [];
  await home.getByRole('list', { name: 'Figures' }).getByRole('button', { name: 'Student' }).click();
  // The button of a section reads "5 - Z11". Each has students named Aarav, because the first names take turns.
  for (const section of ['Z11', 'Z12', 'Z13', 'Z14', 'Z15', 'Z16', 'Z17']) {
    await home.getByRole('button', { name: `- ${section}` }).waitFor();
    listTimes.push(await measure({ tap: `- ${section}`, list: 'Students', row: 'Aarav' }));
    await home.getByRole('button', { name: 'Back' }).click();
  }
  await home.getByRole('button', { name: 'Back' }).click();
  await home.getByRole('button', { name: 'Search' }).click();
  await home.getByRole('searchbox').waitFor();
  const searchTimes: number[] = [];
  // Each of these first names can be found by its first two letters.
  for (const name of ['Zoya', 'Leela', 'Omkar', 'Kiara', 'Myra', 'Pari']) {
    const firstLetters = name.slice(0, 2).toLowerCase();
    searchTimes.push(await measure({ type: firstLetters, list: 'Student List', row: name }));
  }
  await browser.close();
  await server.remove();
  return [
    [`list of a section of ${studentsInSection} in a branch of ${students} students`, median(listTimes), 'ms'],
    ['somebody found there by two letters', median(searchTimes), 'ms'],
  ];
}
