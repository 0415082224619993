/** Fields that several forms for booking money share: the way of paying and the day. */
import { firstMoneyDay, moneyDayProblem } from '../../../../contract/money.ts';
import { payMode, payModeNames } from '../../../../contract/payment-modes.ts';
import { required } from '../../../../contract/rules.ts';
import { schoolDay } from '../../../kit/dates.ts';
import type { Field } from '../../../kit/form.ts';
import { institute } from '../institute.ts';

export const wayOfPaying = {
  name: 'mode',
  label: 'Mode',
  kind: 'choice',
  initialValue: payMode.cash,
  keptAfterSave: true,
  options: [payMode.cash, payMode.online, payMode.cheque, payMode.demandDraft].map(value => ({
    value,
    label: payModeNames[value],
  })),
} as const satisfies Field;

/** The first day for which money can be booked. */
const firstDay = () => firstMoneyDay(institute.sessions, schoolDay());
export const moneyDay = {
  name: 'day',
  label: 'Date',
  kind: 'date',
  rule: required,
  min: firstDay,
  max: schoolDay,
  check: day => moneyDayProblem(day, firstDay(), schoolDay()),
} as const satisfies Field;

interface FormWithDay {
  values: { day?: string };
  changed(): string;
  fill(values: { day: string }): void;
}
/**
 * Called when a screen reads its records again. A form that was left open overnight gets the new date: otherwise the
 * first money of the morning would be booked for the day before. A date that somebody has chosen stays.
 */
export function renewDay(form: FormWithDay) {
  const isChosen = form.changed().split(',').includes('day');
  // After a booking, the ledger's form stays open without a date.
  if (form.values.day && !isChosen) form.fill({ day: schoolDay() });
}

/** Refuses an amount of 0. */
export const sumProblem = (typed: string) => (Number(typed) > 0 ? undefined : 'Amount must be greater than zero');
