/** Fees that the demo's students owe and paid, and the other money of their institutes. */
import { today } from '../domain/clock.ts';
import { store } from '../store/store.ts';
import { dayFrom } from './people.ts';

const charge = (account: number, name: string, on: string, rupees: number) =>
  store.insert('insert into charge(account, name, day, amount) values (?, ?, ?, ?)', account, name, on, rupees * 100);
function receive(branch: number, account: number, on: string, rupees: number, mode: string) {
  const receipt = store.insert(
    'insert into receipt(account, day, mode, amount) values (?, ?, ?, ?)',
    account,
    on,
    mode,
    rupees * 100,
  );
  book(branch, 'C', on, rupees, 'Fee', mode, receipt);
}
export const book = (
  branch: number,
  type: 'C' | 'D',
  on: string,
  rupees: number,
  note: string,
  mode = 'B',
  receipt?: number,
) =>
  store.run(
    'insert into ledger(branch, day, type, mode, amount, note, receipt) values (?, ?, ?, ?, ?, ?, ?)',
    ...[branch, on, type, mode, rupees * 100, note, receipt],
  );

/** Three monthly fees; `paid` of them came in, the last one today. */
export function addFees(branch: number, account: number, fee: number, paid: number) {
  for (const month of [0, 1, 2]) {
    const due = dayFrom(30 * (month - 2) - 5);
    charge(account, `Fee ${month + 1}`, due, fee);
    if (month < paid) receive(branch, account, month === 2 ? today() : due, fee, 'BCO'[month]!);
  }
}
export const offerTrip = (account: number) =>
  store.run(
    'insert into charge(account, name, about, day, amount, optional) values (?, ?, ?, ?, ?, 1)',
    account,
    'Planetarium Trip',
    'A day at the planetarium with lunch and the bus.',
    today(),
    45_000,
  );
