/** One line to write and send, under what it is about. What was begun is still there when the person comes back. */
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

interface Line {
  /** The name under which the text outlives the page. */
  draft: string;
  label: string;
  button: string;
  rule: Rule;
  /** Blanks alone are no mistake. */
  optional?: boolean;
  /** Nothing or false means refused: then the text stays. */
  send(text: string, line: Written): Promise<unknown>;
}
const wrong = store({ draft: '', problem: '' });

export function lineToSend({ draft, label, button, rule, optional, send }: Line) {
  const entry = entryOf(draft);
  const problem = wrong.draft === draft ? wrong.problem : '';
  async function submit(event: SubmitEvent) {
    event.preventDefault();
    const sent = readDraft(draft);
    const text = sent.trim();
    if (optional && !text) return (event.target as HTMLFormElement).querySelector('input')!.focus();
    Object.assign(wrong, { draft, problem: checkRule(text, rule) ?? '' });
    const empty = () => {
      if (readDraft(draft) === sent) writeDraft(draft, '');
    };
    if (!wrong.problem && (await send(text, { entry, goesOut: () => empty }))) empty();
  }
  const write = (event: Event) => {
    writeDraft(draft, typed(event));
    if (!readDraft(draft)) forgetEntry(entry);
    wrong.problem = '';
  };
  return html`<form class="say" @submit=${submit}>
    <input class="input" aria-label=${label} placeholder=${label} autocomplete="off" enterkeyhint="send"
      aria-invalid=${problem ? 'true' : 'false'} .value=${live(readDraft(draft))} @input=${write}>
    <button class="tool" aria-label=${button}>${icon('send')}</button>
    ${problem ? html`<p class="problem" role="alert">${problem}</p>` : ''}
  </form>`;
}
