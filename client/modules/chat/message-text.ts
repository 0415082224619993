/**
 * The text of a message. Of a very long one only the beginning is drawn until somebody wants to read on: whoever pasted a
 * book makes nobody wait. The rest is there all the same, unformatted, for the browser's search and for who copies it.
 */
import { html, render } from 'lit-html';
import { richText } from '../../kit/richtext.ts';
import { endOfBeginning } from './beginning.ts';
import { homeworkIn } from './kind.ts';
import { threadElement } from './scroll.ts';

function showRest(rest: HTMLElement) {
  const beginning = rest.previousElementSibling!;
  const thread = threadElement()!;
  const { top, bottom } = beginning.getBoundingClientRect();
  const text = rest.textContent!;
  rest.textContent = '';
  render(richText(text, { markup: true }), rest);
  rest.removeAttribute('hidden');
  // The thread keeps its end in place: whoever reads the beginning would lose it upwards.
  if (bottom > thread.getBoundingClientRect().top) thread.scrollTop += beginning.getBoundingClientRect().top - top;
}
const readOn = ({ currentTarget }: Event) =>
  showRest((currentTarget as HTMLElement).previousElementSibling as HTMLElement);

/** Whoever copies more than the beginning gets all of it. */
export function showCopied() {
  const selection = getSelection();
  for (const rest of document.querySelectorAll<HTMLElement>('.thread .rest[hidden]')) {
    if (selection?.containsNode(rest, true)) showRest(rest);
  }
}

export function messageText(message: string) {
  const typed = message.trim();
  const homework = homeworkIn(typed);
  if (homework) {
    const { isBold, heading, text } = homework;
    return html`<span class="rich">${isBold ? html`<b>${heading}</b>` : heading}\n${richText(text)}</span>`;
  }
  if (!typed) return '';
  const end = endOfBeginning(typed);
  const beginning = richText(typed.slice(0, end), { markup: true });
  if (end === typed.length) return beginning;
  return html`${beginning}<span class="rest rich" hidden="until-found" .textContent=${typed.slice(end)}></span><button
      class="on" @click=${readOn}>Read more</button>`;
}
