/** How money changes hands at the counter: what every form shares that takes or books some. */
import { payModes } from '../../../../contract/modes.ts';
import { firstMoneyDay, moneyDayProblem } from '../../../../contract/money.ts';
import { schoolDay } from '../../../kit/dates.ts';
import type { Field } from '../../../kit/form.ts';
import { say } from '../../../kit/messages.ts';
import { institute } from '../institute.ts';

export const wayOfPaying = {
  name: 'mode',
  label: 'Mode',
  kind: 'choice',
  start: 'B',
  stays: true,
  options: (['B', 'O', 'C', 'D'] as const).map(value => ({ value, label: payModes[value] })),
} as const satisfies Field;

const firstDay = () => firstMoneyDay(institute.sessions, schoolDay());
export const moneyDay = {
  name: 'day',
  label: 'Date',
  kind: 'date',
  rule: 'O_X_X_10_10',
  min: firstDay,
  max: schoolDay,
  check: day => moneyDayProblem(day, firstDay(), schoolDay()),
} as const satisfies Field;

/** Whether there is something to book; else the person is told. */
export const isSum = (typed: string) => Number(typed) > 0 || say('Amount must be greater than zero');
