/** In which way somebody is told something: the field for it. */
import type { Field } from '../../../kit/form.ts';
import { labelled } from '../../../kit/select.ts';

export const channel = {
  name: 'channel',
  label: 'Type',
  kind: 'choice',
  start: 'A',
  options: labelled({ A: 'App only', S: 'SMS' }),
} as const satisfies Field;
