/** In which way somebody is told something: the field for it. */
import type { Field } from '../../../kit/form.ts';

export const channel = {
  name: 'channel',
  label: 'Type',
  kind: 'choice',
  start: 'A',
  options: [
    { value: 'A', label: 'App only' },
    { value: 'S', label: 'SMS' },
  ],
} as const satisfies Field;
