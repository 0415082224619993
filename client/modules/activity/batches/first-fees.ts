/** What joining a batch costs, and what is paid of it at once. */
import { paise, rupees } from '../../../../contract/money.ts';
import { money, text } from '../../../../contract/rules.ts';
import { isSchool } from '../../../frame/session.ts';
import type { Field } from '../../../kit/form.ts';
import { wayOfPaying } from '../fees/way-of-paying.ts';
import type { Place } from '../people/places.ts';

type Entered = Readonly<Record<string, string>>;
const total = ({ registration = '', fee = '' }: Entered) => rupees((paise(registration) ?? 0) + (paise(fee) ?? 0));
/** A school admits students with the same form, but without these fields: a school charges by class. */
const isShown = () => !isSchool;
const requiredAmount = money(1, 12);

/** Phones keep begun forms by the names of their fields. So these keep their names, although calls use plainer ones. */
export const firstFees = [
  { name: 'registration', label: 'Registration Fee', kind: 'amount', rule: requiredAmount, isShown },
  { name: 'fee', label: 'Fee', kind: 'amount', rule: requiredAmount, isShown },
  { name: 'total', label: 'Total', kind: 'fixed', computed: total, isShown },
  { name: 'paid', label: 'Paid', kind: 'amount', rule: requiredAmount, isShown },
  { ...wayOfPaying, isShown },
  { name: 'note', label: 'Remark', rule: text(0, 50), isShown },
] as const satisfies Field[];

/** The form starts with the batch's fees, and with all of them paid: most students pay at once. */
export function proposedFees({ admissionFee = '0', monthlyFee = '0' }: Place) {
  const fees = { registration: admissionFee, fee: monthlyFee };
  return { ...fees, paid: total(fees) };
}
type Fees = Record<'registration' | 'fee' | 'paid' | 'mode' | 'note', string>;
/** Converts the form's values for a call, which takes amounts as numbers. */
export const toFees = ({ registration, fee, paid, mode, note }: Fees) => ({
  admissionFee: Number(registration),
  monthlyFee: Number(fee),
  paid: Number(paid),
  mode,
  note,
});
