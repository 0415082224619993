/** A form of one text line with a send button, for comments and short questions. An unsent text is kept as a draft. */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import type { Rule } from '../../../../contract/rules.ts';
import { entryOf, readDraft, writeDraft } from '../../../kit/drafts.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { checkRule } from '../../../kit/rules.ts';
import { typed } from '../../../kit/typed.ts';
import type { Written } from '../../../remote/client.ts';
import { forgetEntry } from '../../../remote/unanswered.ts';

interface OneLineForm {
  /** The name of the draft that keeps the unsent text, "comment 12". */
  draft: string;
  label: string;
  /** The name of the send button for screen readers, "Send comment". */
  button: string;
  rule: Rule;
  /** Whether sending an empty line shows no error, but only puts the cursor into it. */
  ignoresBlanks?: boolean;
  /** Returns something falsy when the text was not saved: then it stays in the line. */
  send(text: string, writtenIn: Written): Promise<unknown>;
}
const lastSent = store({
  /** The name of the draft that the person tried to send last. */
  draft: '',
  /** Why the text of this draft can't be sent; empty if it can. */
  problem: '',
});

export function oneLineForm({ draft, label, button, rule, ignoresBlanks, send }: OneLineForm) {
  const entry = entryOf(draft);
  const problem = lastSent.draft === draft ? lastSent.problem : '';
  async function submit(event: SubmitEvent) {
    event.preventDefault();
    const sentText = readDraft(draft);
    const text = sentText.trim();
    if (ignoresBlanks && !text) return (event.target as HTMLFormElement).querySelector('input')!.focus();
    Object.assign(lastSent, { draft, problem: checkRule(text, rule) ?? '' });
    if (lastSent.problem) return;
    // Empties the line, unless the person has typed something else since.
    const clearSent = () => {
      if (readDraft(draft) === sentText) writeDraft(draft, '');
    };
    // If the person leaves the screen during the call, `send` returns undefined. After the save, the app then calls the
    // function that `rememberSent` has returned.
    if (await send(text, { entry, rememberSent: () => clearSent })) clearSent();
  }
  const write = (event: Event) => {
    writeDraft(draft, typed(event));
    // What is typed into an emptied line is a new text, not a repetition of one whose reply was lost.
    if (!readDraft(draft)) forgetEntry(entry);
    lastSent.problem = '';
  };
  return html`<form class="say" @submit=${submit}>
    <input class="input" aria-label=${label} placeholder=${label} autocomplete="off" enterkeyhint="send"
      aria-invalid=${problem ? 'true' : 'false'} .value=${live(readDraft(draft))} @input=${write}>
    <button class="tool" aria-label=${button}>${icon('send')}</button>
    ${problem ? html`<p class="problem" role="alert">${problem}</p>` : ''}
  </form>`;
}
