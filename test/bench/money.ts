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
/** The head branch of Greenfield School, which gets the bookings and the students. */
const branch = 1;
/** The fee of a month in paise. */
const monthlyFee = 250_000;
/** The new people get the ids after this one, which nobody in the demo has. */
const lastPerson = 100_000;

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
/** The phone number of the new student `i`. */
const phoneSql = 'cast(8000000000 + i as text)';

export async function bench(): Promise<[name: string, value: number, unit: string][]> {
  // `openDemo` silences the console, but the figures of the bench have to be printed.
  const print = console.log;
  await openDemo();
  console.log = print;
  const month = today().slice(0, 7);
  const { lastAccount } = store.one<{ lastAccount: number }>('select max(id) lastAccount from account')!;
  // The letters of the modes of payment. The bookings take them in turn.
  const modes = [payMode.cash, payMode.cheque, payMode.online, payMode.demandDraft].join('');
  const place = store.one<{ class: number; section: number; session: number }>(
    `select class.id class, section.id section, running_session.id session from running_session
     join class on class.academic_session = running_session.id
     join section on section.class = class.id and section.branch = running_session.branch
     where running_session.branch = ${branch}`,
  )!;
  store.transaction(() => {
    store.run(`insert into ledger(branch, day, type, mode, amount, note)
      ${numbers(bookings)} select ${branch}, printf('${month}-%02d', i % 28 + 1), '${typeLetters.earning}',
        substr('${modes}', i % 4 + 1, 1), i * 100, 'Books' from n`);
    store.run(`insert into phone(number) ${numbers(students)} select ${phoneSql} from n`);
    store.run(`insert into person(id, phone, first_name)
      ${numbers(students)} select ${lastPerson} + i, ${phoneSql}, 'Student' from n`);
    store.run(`insert into account(id, person, branch, role)
      ${numbers(students)} select ${lastAccount} + i, ${lastPerson} + i, ${branch}, '${roles.student}' from n`);
    store.run(
      'insert into enrolment(account, academic_session, class, section) select id, ?, ?, ? from account where id > ?',
      place.session,
      place.class,
      place.section,
      lastAccount,
    );
    // Each student has paid eleven of twelve monthly fees.
    store.run(`insert into charge(account, name, day, amount)
      ${numbers(12)} select account.id, 'Fee', '${today()}', ${monthlyFee}
        from account, n where account.id > ${lastAccount}`);
    store.run(`insert into receipt(account, day, mode, amount)
      ${numbers(11)} select account.id, '${today()}', '${payMode.cash}', ${monthlyFee}
        from account, n where account.id > ${lastAccount}`);
  });
  const ledger = actAs(demoPhones.asha).service(ledgerService);
  const dues = actAs(demoPhones.asha).service(duesService);
  const query = { type: 'earning', status: 'active', mode: anyMode, from: `${month}-01`, to: `${month}-31` };
  const showMonth = async () => {
    await ledger.totals(query);
    await ledger.bookings({ ...query, direction: 'first', anchor: noAnchor });
  };
  const debtors = (await dues.dues()).students.length;
  if (debtors < students) throw new Error(`Only ${debtors} students owe fees.`);
  const figures: [string, number, string][] = [
    [`a month's ledger of ${bookings} bookings`, await medianTime(showMonth), 'ms'],
    [`dues of ${students} students`, await medianTime(() => dues.dues()), 'ms'],
  ];
  store.close();
  return figures;
}
