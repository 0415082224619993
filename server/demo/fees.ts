/** What the demo's students owe and paid. */
import { charge, openCharges } from '../domain/fees.ts';
import { receive } from '../domain/receipts.ts';
import { ago } from './past.ts';

/** Three monthly fees; `paid` of them came in, the last one today. */
export function addFees(account: number, rupees: number, paid: number) {
  const amount = rupees * 100;
  for (const month of [0, 1, 2]) {
    const days = 26 * (2 - month) + 5;
    ago(days, '09:00', () => charge(account, { name: `Fee ${month + 1}`, amount }));
    const [paidAgo, time] = month === 2 ? [0, '00:00'] : [days, '11:00'];
    if (month < paid)
      ago(paidAgo, time, () => receive(account, { mode: 'BCO'[month]!, amount, charges: openCharges(account) }));
  }
}
