/** The form field that says how a message is sent: in the app alone, or as an SMS. */
import type { Field } from '../../../kit/form.ts';
import { optionsFromLabels } from '../../../kit/select.ts';

export const channel = {
  name: 'channel',
  label: 'Type',
  kind: 'choice',
  initialValue: 'app',
  options: optionsFromLabels({ app: 'App only', sms: 'SMS' }),
  oldDraftValues: { A: 'app', S: 'sms' },
} as const satisfies Field;
