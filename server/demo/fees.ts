/** Fees and payments of the demo's students. */
import { payMode } from '../../contract/payment-modes.ts';
import { charge, openCharges } from '../domain/fees.ts';
import { receiveMoney } from '../domain/receipts.ts';
import { doInThePast } from './past.ts';

const modes = [payMode.cash, payMode.cheque, payMode.online];
/** Charges a student with three monthly fees, and pays the first `paidMonths` of them: the third one is paid today. */
export function addFees(account: number, rupees: number, paidMonths: number) {
  const amount = rupees * 100;
  for (const [month, mode] of modes.entries()) {
    const isLast = month === modes.length - 1;
    const daysSinceCharge = 26 * (2 - month) + 5;
    doInThePast(daysSinceCharge, '09:00', () => charge(account, { name: `Fee ${month + 1}`, amount }));
    if (month >= paidMonths) continue;
    doInThePast(isLast ? 0 : daysSinceCharge, isLast ? '00:00' : '11:00', () =>
      receiveMoney(account, { mode, amount, charges: openCharges(account) }),
    );
  }
}
