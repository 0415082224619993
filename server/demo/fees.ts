/** What the demo's classes cost, and what its students owe and paid. */
import { today } from '../domain/clock.ts';
import { charge, openCharges } from '../domain/fees.ts';
import { receive } from '../domain/receipts.ts';
import { store } from '../store/store.ts';
import { dayFrom } from './people.ts';

/** Names for what is charged at the counter, and the price of every class. */
export function priceClasses(head: number) {
  for (const name of ['Tuition Fee', 'Transport Fee', 'Books', 'Uniform', 'Late Fee', 'Discount'])
    store.run('insert into fee_component(branch, name) values (?, ?)', head, name);
  for (const [name, rupees, once] of [
    ['Admission Fee', 5000, 1],
    ['Annual Fee', 3000, 0],
  ] as const)
    store.run(
      'insert into class_fee(class, name, amount, once) select id, ?, ?, ? from class where branch = ?',
      ...[name, rupees * 100, once, head],
    );
}

/** Three monthly fees; `paid` of them came in, the last one today. */
export function addFees(account: number, rupees: number, paid: number) {
  const amount = rupees * 100;
  for (const month of [0, 1, 2]) {
    const due = dayFrom(30 * (month - 2) - 5);
    charge(account, { name: `Fee ${month + 1}`, day: due, amount });
    if (month < paid)
      receive(account, {
        day: month === 2 ? today() : due,
        mode: 'BCO'[month]!,
        amount,
        charges: openCharges(account),
      });
  }
}
export const offerTrip = (account: number) =>
  charge(account, {
    name: 'Planetarium Trip',
    about: 'A day at the planetarium with lunch and the bus.',
    amount: 45_000,
    optional: 1,
  });
