/** A number of one's own counts once its owner has read a password there. */
import { html } from 'lit-html';
import { activityCodes } from '../../../../contract/codes.ts';
import { digits } from '../../../../contract/rules.ts';
import { unprovedNumber } from '../../../../contract/services/people.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { texts } from '../../../kit/messages.ts';
import { showOverlay } from '../../../kit/screens.ts';
import { moduleTexts } from '../texts.ts';

const form = createForm([{ name: 'code', label: 'Enter OTP', kind: 'number', rule: digits(1, 6) }]);

interface Asked {
  title: string;
  number: string;
  /** What the number is for from then on. */
  purpose: string;
  /** The person has other accounts, which keep the old number. */
  hasOthers: boolean;
  /** What was wrong with the last one. */
  problem: string;
}
/** Answers the password that came to the number, or nothing when the person gives up. */
const askForCode = ({ title, number, purpose, hasOthers, problem }: Asked) =>
  new Promise<string | undefined>(answer => {
    form.reset();
    const end = (code?: string) => {
      close();
      answer(code);
    };
    const submit = (event: Event) => {
      event.preventDefault();
      if (form.isValid()) end(form.read().code);
    };
    const close = showOverlay(
      title,
      () => html`<form class="form" @submit=${submit}><h2>${title}</h2>
        <p>A one-time password was sent to ${number}. Enter it ${purpose}.</p>
        ${hasOthers ? html`<p><b>Your other accounts keep the old number.</b></p>` : ''}
        ${form.fields()}
        <div class="answers"><button type="button" class="main soft" @click=${() => end()}>Cancel</button>
          <button class="main">Continue</button></div></form>`,
      { ignoresTapsBeside: true, closed: () => answer(undefined) },
    );
    if (problem) form.showProblem('code', problem);
    else void form.focus();
  });

const newNumber = { title: 'New number', purpose: 'to sign in with this number from now on' };
/** Saves what may need the password that came to a number. It is asked for until it is right. */
export async function saveProved<T extends object>(
  number: string,
  save: (code?: string) => Promise<T>,
  about: Pick<Asked, 'title' | 'purpose'> = newNumber,
) {
  let code: string | undefined;
  let hasOthers = false;
  for (;;) {
    let isUnproved = false;
    let problem = '';
    const saved = await ask(save(code), {
      cover: true,
      done: texts.updated,
      codes: {
        [unprovedNumber]({ others }) {
          isUnproved = true;
          hasOthers = Number(others) > 0;
        },
        [activityCodes.otherOtp]() {
          isUnproved = true;
          problem = moduleTexts.otherOtp;
        },
      },
    });
    if (!isUnproved) return saved;
    code = await askForCode({ ...about, number, hasOthers, problem });
    if (!code) return undefined;
  }
}
