/** Fees and payments of the demo's students. */
import { payMode } from '../../contract/payment-modes.ts';
import { charge, openCharges } from '../domain/fees.ts';
import { receiveMoney } from '../domain/receipts.ts';
import { doInThePast } from './past.ts';

const modes = [payMode.cash, payMode.cheque, payMode.online];
/**
 * Charges a student with three monthly fees, 57, 31 and 5 school days ago, and pays the first `paidMonths` of them. The
 * third one is paid today.
 */
export function addFees(account: number, rupees: number, paidMonths: number) {
  const amount = rupees * 100;
  for (const [month, mode] of modes.entries()) {
    const daysSinceCharge = [57, 31, 5][month]!;
    doInThePast(daysSinceCharge, '09:00', () => charge(account, { name: `Fee ${month + 1}`, amount }));
    if (month >= paidMonths) continue;
    const pay = () => receiveMoney(account, { mode, amount, charges: openCharges(account) });
    const isLast = month === modes.length - 1;
    if (isLast) doInThePast(0, '00:00', pay);
    else doInThePast(daysSinceCharge, '11:00', pay);
  }
}
