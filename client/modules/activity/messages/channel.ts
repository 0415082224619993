/** In which way somebody is told something: the field for it. */
import type { Field } from '../../../kit/form.ts';
import { optionsFromLabels } from '../../../kit/select.ts';

export const channel = {
  name: 'channel',
  label: 'Type',
  kind: 'choice',
  start: 'app',
  options: optionsFromLabels({ app: 'App only', sms: 'SMS' }),
  formerValues: { A: 'app', S: 'sms' },
} as const satisfies Field;
