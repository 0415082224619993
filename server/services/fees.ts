/** The services for the counter, receipts and dues. Amounts are paise here, and are sent as rupees. */
import { rupees, signedPaise } from '../../contract/money.ts';
import {
  accountService,
  type ChargeType,
  counterService,
  duesService,
  type LineType,
  receiptService,
} from '../../contract/services/fees.ts';
import { balancesIn, duesOf, remindOfFees } from '../domain/dues.ts';
import {
  balanceOf,
  type Charge,
  carriedBalance,
  charge,
  componentsOf,
  openCharges,
  removeCharge,
  sumOf,
} from '../domain/fees.ts';
import { refusalOfDay } from '../domain/ledger.ts';
import { tellApart } from '../domain/namesakes.ts';
import {
  cancelReceipt,
  chargesOn,
  collectedByDay,
  collectedInAll,
  type Receipt,
  receiptsOf,
  receiveMoney,
  transactionsOf,
} from '../domain/receipts.ts';
import { invalid, notAllowed, refuse } from '../domain/refusals.ts';
import { rulesOf } from '../domain/rules.ts';
import { signedKey } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';

/** Refuses a call when something else was booked while the form was open. The page then loads the fees again. */
const feesHaveChanged = refuse('The fees have changed meanwhile. Nothing was saved: please look at them again.');
/**
 * Refuses an entry when the balance isn't the one that the person has seen, and sends the new balance along. This also
 * happens when the answer to an entry was lost and the person sends a changed one: the first was booked already. Calls
 * without a balance are not checked.
 */
function refusalOfBalance(student: number, seenBalance: string) {
  const balance = balanceOf(student);
  if (!seenBalance || signedPaise(seenBalance) === balance) return undefined;
  const owed = rupees(balance);
  const reason = `Something was booked meanwhile: the balance is Rs. ${owed} now. Nothing else was saved.`;
  return { ...refuse(reason), owed };
}

const withoutSign = (amount: number) => rupees(Math.abs(amount));
const chargeTypeOf = (amount: number): ChargeType => (amount < 0 ? 'credit' : 'debit');
/** The type of the line with the balance of earlier receipts. */
const carriedType = (balance: number): LineType => (balance < 0 ? 'paidBefore' : 'owedBefore');
const receiptRow = ({ id, due, amount, day }: Receipt & { due: number }) => ({
  id,
  due: rupees(due),
  paid: rupees(amount),
  day,
});
const chargeLine = ({ name, day, amount }: Charge) => ({
  name,
  day,
  type: chargeTypeOf(amount),
  amount: withoutSign(amount),
});
/** The key by which a page names a charge for a new receipt. */
const chargeKey = (id: number) => signedKey('charge', id);
/** The lines of a receipt: its charges, and last the balance of earlier receipts, which pages know as "PBal". */
const receiptLines = (receipt: Receipt) => [
  ...chargesOn(receipt).map(chargeLine),
  {
    name: 'PBal',
    day: receipt.day,
    type: carriedType(receipt.previous),
    amount: withoutSign(receipt.previous),
  },
];

serve(receiptService, {
  receipts({ account }) {
    const receipts = receiptsOf(account);
    const paid = sumOf(receipts);
    // All charges, paid or still owed. Optional ones, such as trips, count once they are paid.
    const total = balanceOf(account) + paid;
    return { total: rupees(total), paid: rupees(paid), receipts: receipts.map(receiptRow) };
  },
  receiptLines: (_, { receipt }) => ({ lines: receiptLines(receipt) }),
});

/**
 * Whether pages offer to cancel a receipt. With "newest" they offer it only while the receipt is the first of their
 * list. Older receipts that can be cancelled, as in a coaching institute, are never the first, so they have "always".
 */
function whenCancellable({ keptBecause }: { keptBecause: string | null }, isNewest: boolean) {
  if (keptBecause) return 'never';
  return isNewest ? 'newest' : 'always';
}
serve(counterService, {
  receipts: (_, { student }) => ({
    receipts: receiptsOf(student.id).map((receipt, index) => ({
      ...receiptRow(receipt),
      cancellable: whenCancellable(receipt, index === 0),
      // Pages show `due` minus `paid` plus `more` as the balance after the receipt.
      more: '0',
      keptBecause: receipt.keptBecause,
    })),
  }),

  receiptLines(_, { student, receipt }) {
    const receipts = receiptsOf(student.id);
    // The newest receipt comes first. All receipts that are older than the oldest one that can be cancelled are settled.
    const oldestCancellable = receipts.findLastIndex(({ keptBecause }) => !keptBecause);
    const newestSettled = receipts[oldestCancellable + 1];
    return { settled: newestSettled?.id ?? 0, lines: receiptLines(receipt) };
  },

  cancelReceipt(_, { student, receipt }) {
    if (receipt.account !== student.id) return notAllowed;
    const reasonAgainst = cancelReceipt(receipt);
    if (reasonAgainst) return refuse(reasonAgainst);
    return { owed: rupees(balanceOf(student.id)) };
  },

  openFees: (_, { student }) => ({
    balance: rupees(carriedBalance(student.id)),
    // The key of this balance, which is the last line of the next receipt.
    key: signedKey('carried', student.id),
    lines: openCharges(student.id).map(({ id, name, quantity, amount, day }) => ({
      name,
      quantity,
      amount: withoutSign(amount),
      // Nothing is waived: a reduction is a credit with a line of its own. So the whole amount is due.
      due: withoutSign(amount),
      waivedByRule: '0',
      waivedByHand: '0',
      day,
      type: chargeTypeOf(amount),
      id,
      key: chargeKey(id),
    })),
  }),

  addReceipt(caller, { student, paid: amount, lines, mode, day, details, payable }) {
    const wrongDay = refusalOfDay(caller, day);
    if (wrongDay) return wrongDay;
    const charges = openCharges(student.id).filter(charge => lines.includes(chargeKey(charge.id)));
    // The last line is the balance of earlier receipts, so it is no charge.
    const areAllOpen = charges.length === lines.length - 1;
    if (!charges.length || !areAllOpen) return feesHaveChanged;
    const due = carriedBalance(student.id) + sumOf(charges);
    if (due !== signedPaise(payable)) return feesHaveChanged;
    // Students can pay more than is due, but not less. What they pay too much counts for their next receipt.
    if (amount < due) return invalid;
    const [reference, bank, chequeDay] = details;
    receiveMoney(student.id, { mode, amount, day, charges, reference, bank, chequeDay, author: caller.account });
    return {};
  },

  deleteCharge(_, { charge, student }) {
    if (charge.account !== student.id) return notAllowed;
    return removeCharge(charge) ? {} : feesHaveChanged;
  },

  banks: ({ organisation }) => ({ banks: [...rulesOf(organisation).banks, 'Other Bank'].map(name => ({ name })) }),
  feeKinds: caller => ({
    kinds: componentsOf(caller).map(({ id, name }) => ({ key: signedKey('component', id), name, id })),
  }),

  // Each list has a single entry, because a call adds one charge.
  addCharge(caller, { student, kinds, days: [day], amounts, types: [type], notes: [note = ''], seen }) {
    const component = componentsOf(caller).find(({ id }) => signedKey('component', id) === kinds[0]);
    const [amount, secondAmount] = amounts;
    if (!component || !amount || secondAmount || !day || !type) return invalid;
    const refusal = refusalOfDay(caller, day) ?? refusalOfBalance(student.id, seen);
    if (refusal) return refusal;
    const signedAmount = type === 'credit' ? -amount : amount;
    charge(student.id, { name: component.name, about: note, day, amount: signedAmount });
    return {};
  },
});

serve(duesService, {
  balances: (caller, { place, session }) => ({
    students: tellApart(balancesIn(caller, place, session)).map(({ id, name, balance, phones }) => ({
      id,
      name,
      balance: rupees(balance),
      phones,
      key: signedKey('member', id),
    })),
  }),
  dues(caller) {
    const students = tellApart(duesOf(caller), ({ placeName }) => placeName);
    return {
      students: students.map(({ id, name, balance, phones, placeName, class: classId, section }) => ({
        id,
        name,
        balance: rupees(balance),
        phones,
        placeName,
        classId,
        place: section,
        key: signedKey('member', id),
      })),
    };
  },
  duesLines(_, { student }) {
    const carried = carriedBalance(student.id);
    const carriedLine = { name: 'Previous Balance', day: '', type: carriedType(carried), amount: withoutSign(carried) };
    const lines = openCharges(student.id).map(chargeLine);
    return { lines: carried ? [carriedLine, ...lines] : lines };
  },
  remind: (caller, { students, sms }) => remindOfFees(caller, students, sms),
});

serve(accountService, {
  book(caller, { type, mode, day, amount, note, student, batch, seen }) {
    const refusal = refusalOfDay(caller, day) ?? refusalOfBalance(student.id, seen);
    if (refusal) return refusal;
    if (type === 'payment') {
      const charges = openCharges(student.id);
      receiveMoney(student.id, { mode, amount, day, charges, note, batch: batch.id, author: caller.account });
    }
    if (type === 'charge') charge(student.id, { name: 'Fee', about: note, day, amount, section: batch.id });
    if (type === 'discount')
      charge(student.id, { name: 'Discount', about: note, day, amount: -amount, section: batch.id });
    return { owed: rupees(balanceOf(student.id)) };
  },
  bookings: (_, { student }) => ({
    bookings: transactionsOf(student.id).map(({ amount, ...transaction }) => ({
      ...transaction,
      type: chargeTypeOf(amount),
      amount: withoutSign(amount),
    })),
  }),
  collected(_, { batch, from, to }) {
    return {
      total: rupees(collectedInAll(batch)),
      days: collectedByDay(batch, from, to).map(({ day, amount }) => ({ day, amount: rupees(amount) })),
    };
  },
});
