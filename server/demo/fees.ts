/** Fees and payments of the demo's students. */
import { payMode } from '../../contract/payment-modes.ts';
import { charge, openCharges } from '../domain/fees.ts';
import { receiveMoney } from '../domain/receipts.ts';
import { doInThePast } from './past.ts';

/** The monthly fees: how many school days ago each was charged, and how it is paid. */
const months = [
  { chargedDaysAgo: 57, mode: payMode.cash },
  { chargedDaysAgo: 31, mode: payMode.cheque },
  { chargedDaysAgo: 5, mode: payMode.online },
];
/** Charges a student with the three monthly fees, and pays the first `paidMonths` of them. The third is paid today. */
export function addFees(account: number, rupees: number, { paidMonths }: { paidMonths: number }) {
  const amount = rupees * 100;
  for (const [index, { chargedDaysAgo, mode }] of months.entries()) {
    doInThePast(chargedDaysAgo, '09:00', () => charge(account, { name: `Fee ${index + 1}`, amount }));
    if (index >= paidMonths) continue;
    const pay = () => receiveMoney(account, { mode, amount, charges: openCharges(account) });
    const isThird = index === 2;
    // At midnight, because 11:00 may still be to come when somebody starts the demo.
    if (isThird) doInThePast(0, '00:00', pay);
    else doInThePast(chargedDaysAgo, '11:00', pay);
  }
}
