/**
 * Deletes the bookings of some days, or all bookings. The person first has to enter a one-time password, which the
 * server sends by SMS.
 */
import { html } from 'lit-html';
import { required } from '../../../../contract/rules.ts';
import { everyDay, ledgerService } from '../../../../contract/services/ledger.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { go } from '../../../kit/screens.ts';
import { optionsFromLabels } from '../../../kit/select.ts';

const server = serviceOf(ledgerService);

const isCustom = ({ range }: Record<string, string>) => range === 'custom';
const form = createForm([
  {
    name: 'range',
    label: 'Range',
    kind: 'choice',
    initialValue: 'custom',
    keptAfterSave: true,
    options: optionsFromLabels({ custom: 'Custom', all: 'All' }),
  },
  { name: 'from', label: 'From', kind: 'date', rule: required, isShown: isCustom },
  { name: 'to', label: 'To', kind: 'date', rule: required, isShown: isCustom },
  // This field has no rule: "Send OTP" checks the form too, when the person doesn't have the password yet.
  { name: 'code', label: 'Enter OTP', kind: 'number', placeholder: 'Enter OTP' },
]);
async function sendCode() {
  if (form.isValid()) await ask(server.sendDeletionCode(), { successText: 'OTP Sent Successfully' });
}

const deletion = formScreen({
  title: 'Delete Records',
  form,
  buttonLabel: 'Confirm',
  danger: true,
  // The fields keep their values while the page is open, so leaving this screen loses nothing.
  keepsDraft: true,
  belowFields: () => html`<button type="button" class="main soft" @click=${sendCode}>Send OTP</button>`,
  save({ range, from, to, code }) {
    const days = range === 'all' ? { from: everyDay, to: everyDay } : { from, to };
    return ask(server.deleteBookings({ code, ...days }), { successText: 'Transaction Deleted Successfully' });
  },
});
export const showDeletion = () => go(deletion);
