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
  /** Whether nothing is said of a line without words. */
  ignoresBlanks?: boolean;
  /** Answers nothing or false when the server refused: then the text stays. */
  send(text: string, writtenIn: Written): Promise<unknown>;
}
/** What is wrong with the line that was sent last. */
const refused = store({ draft: '', problem: '' });

export function lineToSend({ draft, label, button, rule, ignoresBlanks, send }: Line) {
  const entry = entryOf(draft);
  const problem = refused.draft === draft ? refused.problem : '';
  async function submit(event: SubmitEvent) {
    event.preventDefault();
    const sent = readDraft(draft);
    const text = sent.trim();
    if (ignoresBlanks && !text) return (event.target as HTMLFormElement).querySelector('input')!.focus();
    Object.assign(refused, { draft, problem: checkRule(text, rule) ?? '' });
    if (refused.problem) return;
    // Who has typed on meanwhile keeps that.
    const clear = () => {
      if (readDraft(draft) === sent) writeDraft(draft, '');
    };
    if (await send(text, { entry, rememberSent: () => clear })) clear();
  }
  const write = (event: Event) => {
    writeDraft(draft, typed(event));
    if (!readDraft(draft)) forgetEntry(entry);
    refused.problem = '';
  };
  return html`<form class="say" @submit=${submit}>
    <input class="input" aria-label=${label} placeholder=${label} autocomplete="off" enterkeyhint="send"
      aria-invalid=${problem ? 'true' : 'false'} .value=${live(readDraft(draft))} @input=${write}>
    <button class="tool" aria-label=${button}>${icon('send')}</button>
    ${problem ? html`<p class="problem" role="alert">${problem}</p>` : ''}
  </form>`;
}
