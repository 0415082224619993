/** What the demo's students owe and paid. */
import { today } from '../domain/clock.ts';
import { charge, openCharges } from '../domain/fees.ts';
import { receive } from '../domain/receipts.ts';
import { dayFrom } from './people.ts';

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
