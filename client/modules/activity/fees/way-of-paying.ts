/** How money changes hands at the counter: the field of every form that takes or books some. */
import { payModes } from '../../../../contract/modes.ts';
import type { Field } from '../../../kit/form.ts';

export const wayOfPaying = {
  name: 'mode',
  label: 'Mode',
  kind: 'choice',
  start: 'B',
  stays: true,
  options: (['B', 'O', 'C', 'D'] as const).map(value => ({ value, label: payModes[value] })),
} as const satisfies Field;
