/** What joining a batch costs, and what is paid of it at once. */
import { paise, rupees } from '../../../../contract/money.ts';
import { money, text } from '../../../../contract/rules.ts';
import { isSchool } from '../../../frame/session.ts';
import type { Field } from '../../../kit/form.ts';
import { wayOfPaying } from '../fees/way-of-paying.ts';
import type { Place } from '../people/places.ts';

type Entered = Readonly<Record<string, string>>;
const total = ({ admissionFee = '', monthlyFee = '' }: Entered) =>
  rupees((paise(admissionFee) ?? 0) + (paise(monthlyFee) ?? 0));
/** A school admits students with the same form, but without these fields: a school charges by class. */
const isShown = () => !isSchool;
const requiredAmount = money(1, 12);

export const firstFees = [
  { name: 'admissionFee', label: 'Registration Fee', kind: 'amount', rule: requiredAmount, isShown },
  { name: 'monthlyFee', label: 'Fee', kind: 'amount', rule: requiredAmount, isShown },
  { name: 'total', label: 'Total', kind: 'fixed', computed: total, isShown },
  { name: 'paid', label: 'Paid', kind: 'amount', rule: requiredAmount, isShown },
  { ...wayOfPaying, isShown },
  { name: 'note', label: 'Remark', rule: text(0, 50), isShown },
] as const satisfies Field[];

/** The form starts with the batch's fees, and with all of them paid: most students pay at once. */
export function proposedFees({ admissionFee = '0', monthlyFee = '0' }: Place) {
  const fees = { admissionFee, monthlyFee };
  return { ...fees, paid: total(fees) };
}
type Fees = Record<'admissionFee' | 'monthlyFee' | 'paid' | 'mode' | 'note', string>;
/** Converts the form's values for a call, which takes amounts as numbers. */
export const toFees = ({ admissionFee, monthlyFee, paid, mode, note }: Fees) => ({
  admissionFee: Number(admissionFee),
  monthlyFee: Number(monthlyFee),
  paid: Number(paid),
  mode,
  note,
});
