/** The counter, receipts and dues: amounts travel as rupees, and what a page sends has to agree with what is stored. */
import { rupees, signedPaise } from '../../contract/money.ts';
import {
  accountService,
  type ChargeType,
  counterService,
  duesService,
  type LineType,
  receiptService,
} from '../../contract/services/fees.ts';
import { balancesIn, duesOf, remind } from '../domain/dues.ts';
import {
  balanceOf,
  type Charge,
  carriedBy,
  charge,
  componentsOf,
  openCharges,
  removeCharge,
  sumOf,
} from '../domain/fees.ts';
import { refusalOfDay } from '../domain/ledger.ts';
import {
  cancelReceipt,
  chargesOn,
  collectedFor,
  type Receipt,
  receiptsOf,
  receive,
  totalFor,
  transactionsOf,
} from '../domain/receipts.ts';
import { invalid, notAllowed, refuse } from '../domain/refusals.ts';
import { rulesOf } from '../domain/rules.ts';
import { opaque } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';

/** Something else was booked while the form was open, which reads them anew. */
const changed = refuse('The fees have changed meanwhile. Nothing was saved: please look at them again.');
/**
 * The same where a page goes on with the new balance. It comes also when an answer was lost and the entry was changed
 * before the next try: then the first one is among the transactions.
 */
function refusalOf(student: number, seen: string) {
  const balance = balanceOf(student);
  if (!seen || signedPaise(seen) === balance) return undefined;
  const owed = rupees(balance);
  const reason = `Something was booked meanwhile: the balance is Rs. ${owed} now. Nothing else was saved.`;
  return { ...refuse(reason), owed };
}

const size = (amount: number) => rupees(Math.abs(amount));
const typeOf = (amount: number): ChargeType => (amount < 0 ? 'credit' : 'debit');
const typeBefore = (balance: number): LineType => (balance < 0 ? 'paidBefore' : 'owedBefore');
const listed = ({ id, due, amount, day }: Receipt & { due: number }) => ({
  id: String(id),
  due: rupees(due),
  paid: rupees(amount),
  day,
});
const linesOf = (receipt: Receipt) => [
  ...chargesOn(receipt).map(({ name, day, amount }) => ({ name, day, type: typeOf(amount), amount: size(amount) })),
  {
    name: 'PBal',
    day: receipt.day,
    type: typeBefore(receipt.previous),
    amount: size(receipt.previous),
  },
];

serve(receiptService, {
  receipts({ account }) {
    const receipts = receiptsOf(account);
    // Trips and the like are charged and paid at once: they stand in both sums, as in the list.
    const paid = sumOf(receipts);
    return { due: rupees(balanceOf(account) + paid), paid: rupees(paid), receipts: receipts.map(listed) };
  },
  receiptLines: (_, { receipt }) => ({ lines: linesOf(receipt) }),
});

serve(counterService, {
  receipts: (_, { student }) => ({
    receipts: receiptsOf(student.id).map((receipt, at) => ({
      ...listed(receipt),
      cancellable: receipt.stays ? 'never' : at ? 'always' : 'newest',
      more: '0',
      stays: receipt.stays,
    })),
  }),

  receiptLines(_, { student, receipt }) {
    const receipts = receiptsOf(student.id);
    const fixed = receipts[receipts.findLastIndex(({ stays }) => !stays) + 1];
    return { settled: fixed?.id ?? 0, lines: linesOf(receipt) };
  },

  cancelReceipt(_, { student, receipt }) {
    if (receipt.account !== student.id) return notAllowed;
    const reason = cancelReceipt(receipt);
    if (reason) return refuse(reason);
    return { owed: rupees(balanceOf(student.id)) };
  },

  openFees: (_, { student }) => ({
    balance: rupees(carriedBy(student.id)),
    key: opaque('carried', student.id),
    lines: openCharges(student.id).map(({ id, name, quantity, amount, day }) => ({
      name,
      quantity,
      amount: size(amount),
      due: size(amount),
      waived: '0',
      byHand: '0',
      day,
      type: typeOf(amount),
      id: String(id),
      key: keyOf({ id }),
    })),
  }),

  addReceipt(caller, { student, paid: amount, lines, mode, day, details, payable }) {
    const wrongDay = refusalOfDay(caller, day);
    if (wrongDay) return wrongDay;
    const charges = openCharges(student.id).filter(charge => lines.includes(keyOf(charge)));
    // The last line is the carried balance.
    if (!charges.length || charges.length !== lines.length - 1) return changed;
    const due = carriedBy(student.id) + sumOf(charges);
    if (due !== signedPaise(payable)) return changed;
    if (amount < due) return invalid;
    const [reference, bank, chequeDay] = details;
    receive(student.id, { mode, amount, day, charges, reference, bank, chequeDay, author: caller.account });
    return {};
  },

  deleteCharge(_, { charge, student }) {
    if (charge.account !== student.id) return notAllowed;
    return removeCharge(charge) ? {} : changed;
  },

  banks: ({ organisation }) => ({ banks: [...rulesOf(organisation).banks, 'Other Bank'].map(name => ({ name })) }),
  feeKinds: caller => ({
    kinds: componentsOf(caller).map(({ id, name }) => ({
      key: opaque('component', id),
      name,
      id: String(id),
    })),
  }),

  addCharge(caller, { student, components, days: [day], amounts, types: [type], notes: [note = ''], seen }) {
    const component = componentsOf(caller).find(({ id }) => opaque('component', id) === components[0]);
    const [amount, another] = amounts;
    if (!component || !amount || another || !day || !type) return invalid;
    const refusal = refusalOfDay(caller, day) ?? refusalOf(student.id, seen);
    if (refusal) return refusal;
    const sum = type === 'credit' ? -amount : amount;
    charge(student.id, { name: component.name, about: note, day, amount: sum });
    return {};
  },
});

const keyOf = ({ id }: Pick<Charge, 'id'>) => opaque('charge', id);
serve(duesService, {
  balances: (caller, { place, session }) => ({
    students: balancesIn(caller, place, session).map(({ id, name, balance, phones }) => ({
      id: String(id),
      name,
      balance: rupees(balance),
      phones,
      student: opaque('member', id),
    })),
  }),
  dues: caller => ({
    students: duesOf(caller).map(({ id, name, balance, phones, place, class: classId, section }) => ({
      name,
      phones,
      place,
      id: String(id),
      balance: rupees(balance),
      classId: classId === null ? null : String(classId),
      batch: section === null ? null : String(section),
      student: opaque('member', id),
    })),
  }),
  duesLines(_, { student }) {
    const carried = carriedBy(student.id);
    const lines = openCharges(student.id).map(({ name, day, amount }) => ({ name, day, amount, type: typeOf(amount) }));
    const before = { name: 'Previous Balance', day: '', amount: carried, type: typeBefore(carried) };
    return {
      lines: [...(carried ? [before] : []), ...lines].map(line => ({ ...line, amount: size(line.amount) })),
    };
  },
  remind: (caller, { students, sms }) => remind(caller, students, sms) ?? {},
});

serve(accountService, {
  book(caller, { type, mode, day, amount, note, student, batch, seen }) {
    const refusal = refusalOfDay(caller, day) ?? refusalOf(student.id, seen);
    if (refusal) return refusal;
    if (type === 'payment') {
      const charges = openCharges(student.id);
      receive(student.id, { mode, amount, day, charges, note, batch: batch.id, author: caller.account });
    }
    if (type === 'charge') charge(student.id, { name: 'Fee', about: note, day, amount, section: batch.id });
    if (type === 'discount')
      charge(student.id, { name: 'Discount', about: note, day, amount: -amount, section: batch.id });
    return { owed: rupees(balanceOf(student.id)) };
  },
  bookings: (_, { student }) => ({
    bookings: transactionsOf(student.id).map(({ amount, receipt, ...rest }) => ({
      ...rest,
      receipt: receipt === null ? null : String(receipt),
      type: typeOf(amount),
      amount: size(amount),
    })),
  }),
  collected(_, { batch, from, to }) {
    return {
      total: rupees(totalFor(batch)),
      days: collectedFor(batch, from, to).map(({ day, amount }) => ({ day, amount: rupees(amount) })),
    };
  },
});
