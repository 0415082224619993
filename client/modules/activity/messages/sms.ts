/** Writing an SMS to people who were chosen on another screen. */
import { text } from '../../../../contract/rules.ts';
import { messageService } from '../../../../contract/services/messages.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { say } from '../../../kit/messages.ts';
import { go } from '../../../kit/screens.ts';

const server = serviceOf(messageService);

interface Recipient {
  name: string;
  phone: string;
}
/** On a phone there is room for this number of names above the message. */
const maxNames = 4;
/** The line above a message that names its recipients: "To Meera Das, Nina Paul, Kiran Das, Dev Roy and 12 others". */
export function recipientsText(recipients: readonly Pick<Recipient, 'name'>[]) {
  const names = recipients.map(({ name }) => name);
  const others = names.length - maxNames;
  // A fifth name takes no more room than "and 1 others".
  if (others <= 1) return `To ${names.join(', ')}`;
  return `To ${names.slice(0, maxNames).join(', ')} and ${others} others`;
}
/**
 * Opens the form. `draft` names the recipients, such as "enquiry 12": an unsent text is shown again only when the form
 * is opened for the same recipients.
 */
export function writeSms(draft: string, recipients: readonly Recipient[]) {
  if (!recipients.some(({ phone }) => phone)) return say('No Participants');
  const form = createForm([
    { name: 'text', label: 'Message', kind: 'area', rule: text(1, 1000), placeholder: 'Type message here ...' },
  ]);
  form.openDraft(`sms ${draft}`);
  go(
    formScreen({
      title: 'Send SMS',
      subtitle: recipientsText(recipients),
      form,
      buttonLabel: 'Send',
      keepsDraft: true,
      save({ text }) {
        const to = recipients
          .map(({ phone }) => phone)
          .filter(Boolean)
          .join();
        // The server ignores `class`.
        const call = server.send({ audience: 'numbers', text, to, class: '' }, form);
        return ask(call, { successText: 'SMS Sent Successfully' });
      },
    }),
  );
}
