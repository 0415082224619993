/** How money changes hands at the counter: what every form shares that takes or books some. */
import { payModes } from '../../../../contract/modes.ts';
import type { Field } from '../../../kit/form.ts';
import { say } from '../../../kit/messages.ts';

export const wayOfPaying = {
  name: 'mode',
  label: 'Mode',
  kind: 'choice',
  start: 'B',
  stays: true,
  options: (['B', 'O', 'C', 'D'] as const).map(value => ({ value, label: payModes[value] })),
} as const satisfies Field;

/** Whether there is something to book; else the person is told. */
export const isSum = (typed: string) => Number(typed) > 0 || say('Amount must be greater than zero');
