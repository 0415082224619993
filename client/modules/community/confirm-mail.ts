/** Asks a person once to confirm the e-mail address that the institute writes to. */
import { html } from 'lit-html';
import { isMail } from '../../../contract/addresses.ts';
import { mail } from '../../../contract/rules.ts';
import { ask } from '../../kit/ask.ts';
import { createForm } from '../../kit/form.ts';
import { texts } from '../../kit/messages.ts';
import { closeScreen, go, type Screen } from '../../kit/screens.ts';
import { community } from './records.ts';
import type { Details } from './rights.ts';

const form = createForm([
  {
    name: 'email',
    label: 'Email Address',
    placeholder: 'Email Address',
    kind: 'mail',
    rule: mail(0, 50),
    check: problemOf,
    onChange: untickNoAddress,
  },
  { name: 'none', label: 'I do not have an Email Id', kind: 'check', onChange: emptyAddress },
]);
function untickNoAddress() {
  form.values.none = '';
}
function emptyAddress() {
  form.values.email = '';
}

/** Addresses at Gmail have at least four letters before the "@", so a shorter one is a typing mistake. */
const isTooShort = (email: string) => /^.{0,3}@gmail/i.test(email);

/** Why an address can't be saved. It may only be empty when "I do not have an Email Id" is ticked. */
function problemOf(typed: string, { none: hasNoAddress }: Readonly<Record<string, string>>) {
  const email = typed.trim();
  if (!email) return hasNoAddress ? undefined : texts.empty;
  if (!isMail(email)) return texts.noMail;
  return isTooShort(email) ? 'Enter valid Email ID' : undefined;
}
async function save({ alternate, key: person }: Details, screen: Screen) {
  if (!form.isValid()) return;
  const { email } = form.read();
  // The server uses only `email`. The other values belong to the format of this call.
  const call = community.changeOwnMail({ email, alternate, person });
  if (await ask(call, { successText: texts.updated })) await closeScreen(screen);
}

export function askToConfirmMail(details: Details) {
  form.fill({ email: details.email ?? '' });
  const submit = (event: Event) => {
    event.preventDefault();
    void save(details, screen);
  };
  const screen: Screen = {
    title: 'Confirm Email',
    hidesMenu: true,
    hasNoWayBack: true,
    view: () => html`<form class="form" @submit=${submit}>
      <p>Now receive all the school notifications and attachments like marks sheet, fee receipts, tax certificates,
        homework, circulars etc. through email.</p>
      <p>Please update your email ID and stay updated.</p>
      <p>We send a mail there: its link confirms the address.</p>
      ${form.fields()}
      <button class="main">Save</button></form>`,
  };
  go(screen);
}
