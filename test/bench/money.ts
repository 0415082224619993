/** Measures how long the server takes for a month of a busy ledger, and for the dues of a large branch. */
import { noAnchor } from '../../contract/pages.ts';
import { payMode } from '../../contract/payment-modes.ts';
import { roles } from '../../contract/records.ts';
import { duesService } from '../../contract/services/fees.ts';
import { anyMode, ledgerService } from '../../contract/services/ledger.ts';
import { today } from '../../server/domain/clock.ts';
import { typeLetters } from '../../server/domain/ledger.ts';
import { store } from '../../server/store/store.ts';
import { actAs, demoPhones, openDemo } from '../../server/testing.ts';
import { median } from '../median.ts';

const bookings = 3000;
const students = 2000;

/** The median time of 30 runs in milliseconds. */
async function medianTime(work: () => Promise<unknown>) {
  const times: number[] = [];
  for (let n = 0; n < 30; n++) {
    const start = performance.now();
    await work();
    times.push(performance.now() - start);
  }
  return median(times);
}
/** SQL for a table `n` whose column `i` counts from 1 to `count`. */
const numbers = (count: number) => `with recursive n(i) as (select 1 union all select i + 1 from n where i < ${count})`;

export async function bench(): Promise<[name: string, value: number, unit: string][]> {
  // `openDemo` silences the console, but the figures of the bench have to be printed.
  const print = console.log;
  await openDemo();
  console.log = print;
  const month = today().slice(0, 7);
  const { lastId } = store.one<{ lastId: number }>('select max(id) lastId from account')!;
  const modes = [payMode.cash, payMode.cheque, payMode.online, payMode.draft].join('');
  const place = store.one<{ class: number; section: number; session: number }>(
    `select c.id class, s.id section, c.academic_session session from running_session r
     join class c on c.academic_session = r.id join section s on s.class = c.id and s.branch = r.branch
     where r.branch = 1`,
  )!;
  store.transaction(() => {
    store.run(`insert into ledger(branch, day, type, mode, amount, note)
      ${numbers(bookings)} select 1, printf('${month}-%02d', i % 28 + 1), '${typeLetters.earning}',
        substr('${modes}', i % 4 + 1, 1), i * 100, 'Books' from n`);
    store.run(`insert into phone(number) ${numbers(students)} select cast(8000000000 + i as text) from n`);
    store.run(`insert into person(id, phone, first_name)
      ${numbers(students)} select 100000 + i, cast(8000000000 + i as text), 'Student' from n`);
    store.run(`insert into account(id, person, branch, role)
      ${numbers(students)} select ${lastId} + i, 100000 + i, 1, '${roles.student}' from n`);
    store.run(
      'insert into enrolment(account, academic_session, class, section) select id, ?, ?, ? from account where id > ?',
      place.session,
      place.class,
      place.section,
      lastId,
    );
    // Each student has paid eleven of twelve monthly fees.
    store.run(`insert into charge(account, name, day, amount)
      ${numbers(12)} select a.id, 'Fee', '${today()}', 250000 from account a, n where a.id > ${lastId}`);
    store.run(`insert into receipt(account, day, mode, amount)
      ${numbers(11)} select a.id, '${today()}', '${payMode.cash}', 250000 from account a, n where a.id > ${lastId}`);
  });
  const ledger = actAs(demoPhones.asha).service(ledgerService);
  const dues = actAs(demoPhones.asha).service(duesService);
  const query = { type: 'earning', status: 'active', mode: anyMode, from: `${month}-01`, to: `${month}-31` };
  const showMonth = async () => {
    await ledger.totals(query);
    await ledger.bookings({ ...query, direction: 'first', anchor: noAnchor });
  };
  const listed = (await dues.dues()).students.length;
  if (listed < students) throw new Error(`Only ${listed} students owe fees.`);
  const figures: [string, number, string][] = [
    [`a month's ledger of ${bookings} bookings`, await medianTime(showMonth), 'ms'],
    [`dues of ${students} students`, await medianTime(() => dues.dues()), 'ms'],
  ];
  store.close();
  return figures;
}
