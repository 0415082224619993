/**
 * People who change their own phone number, or confirm their second one, first enter a one-time password that is sent
 * to this number.
 */
import { html } from 'lit-html';
import { activityCodes } from '../../../../contract/codes.ts';
import { digits } from '../../../../contract/rules.ts';
import { unprovedNumber } from '../../../../contract/services/people.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { texts } from '../../../kit/messages.ts';
import { showOverlay } from '../../../kit/screens.ts';
import type { Call } from '../../../remote/client.ts';
import { moduleTexts } from '../texts.ts';

const form = createForm([{ name: 'code', label: 'Enter OTP', kind: 'number', rule: digits(1, 6) }]);

/** Why the person has to enter the one-time password. */
interface Reason {
  title: string;
  /** Ends the sentence "Enter it ...", such as "to sign in with this number from now on". */
  purpose: string;
  /** The number changes in this account alone. People with other accounts are told that these keep the old number. */
  changesOneAccount?: boolean;
}
interface Question extends Reason {
  number: string;
  hasOtherAccounts: boolean;
  /** Why the password that was entered before was refused; empty at first. */
  problem: string;
}
/** Asks for the one-time password that was sent to a number. Resolves to undefined when the person cancels. */
const askForCode = ({ title, purpose, changesOneAccount, number, hasOtherAccounts, problem }: Question) =>
  new Promise<string | undefined>(resolve => {
    form.reset();
    const finish = (code?: string) => {
      close();
      resolve(code);
    };
    const submit = (event: Event) => {
      event.preventDefault();
      if (form.isValid()) finish(form.read().code);
    };
    const close = showOverlay(
      title,
      () => html`<form class="form" @submit=${submit}><h2>${title}</h2>
        <p>A one-time password was sent to ${number}. Enter it ${purpose}.</p>
        ${changesOneAccount && hasOtherAccounts ? html`<p><b>Your other accounts keep the old number.</b></p>` : ''}
        ${form.fields()}
        <div class="answers"><button type="button" class="main soft" @click=${() => finish()}>Cancel</button>
          <button class="main">Continue</button></div></form>`,
      { ignoresTapsBeside: true, onDismiss: () => resolve(undefined) },
    );
    if (problem) form.showProblem('code', problem);
    else void form.focus();
  });

const forNewNumber: Reason = {
  title: 'New number',
  purpose: 'to sign in with this number from now on',
  changesOneAccount: true,
};
/**
 * Calls `save`. If the server first wants proof of the number, the person is asked for the one-time password that was
 * sent to this number, and `save` is called again with the password, until it is right or the person cancels.
 */
export async function saveWithProof<T extends object>(
  number: string,
  save: (code?: string) => Call<T>,
  reason = forNewNumber,
) {
  let code: string | undefined;
  let hasOtherAccounts = false;
  for (;;) {
    let isUnproved = false;
    let problem = '';
    const saved = await ask(save(code), {
      coversPage: true,
      successText: texts.updated,
      onErrorCode: {
        [unprovedNumber]({ others: otherAccounts }) {
          isUnproved = true;
          hasOtherAccounts = Number(otherAccounts) > 0;
        },
        // The password that the person has entered is wrong.
        [activityCodes.wrongOtp]() {
          isUnproved = true;
          problem = moduleTexts.wrongOtp;
        },
      },
    });
    if (!isUnproved) return saved;
    code = await askForCode({ ...reason, number, hasOtherAccounts, problem });
    if (!code) return undefined;
  }
}
