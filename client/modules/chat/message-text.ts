/**
 * Draws the text of a message. Of a very long text, such as a pasted book, only the beginning is drawn until somebody
 * taps "Read more". The rest is on the page as hidden plain text, so that searching and copying find the whole message.
 */
import { html, render } from 'lit-html';
import { homeworkIn } from '../../../contract/services/chat.ts';
import { richText } from '../../kit/richtext.ts';
import { endOfBeginning } from './beginning.ts';
import { threadElement } from './scroll.ts';

/** Draws the hidden rest of a message with its markup. */
function showRest(rest: HTMLElement) {
  const beginning = rest.previousElementSibling!;
  const thread = threadElement()!;
  const { top, bottom } = beginning.getBoundingClientRect();
  const isBeginningOnView = bottom > thread.getBoundingClientRect().top;
  const text = rest.textContent!;
  rest.textContent = '';
  render(richText(text, { markup: true }), rest);
  rest.removeAttribute('hidden');
  // The browser keeps the end of the thread in place, so the longer text would push its beginning up and out of view.
  if (isBeginningOnView) thread.scrollTop += beginning.getBoundingClientRect().top - top;
}
/** Handles a tap on "Read more". This button stands directly behind the hidden rest of its message. */
const readOn = ({ currentTarget }: Event) =>
  showRest((currentTarget as HTMLElement).previousElementSibling as HTMLElement);

/** Draws the hidden rest of each message that is being copied, so that the copy has the whole text. */
export function showCopied() {
  const selection = getSelection();
  const allowPartly = true;
  for (const rest of document.querySelectorAll<HTMLElement>('.thread .rest[hidden]')) {
    if (selection?.containsNode(rest, allowPartly)) showRest(rest);
  }
}

export function messageText(message: string) {
  const typed = message.trim();
  const homework = homeworkIn(typed);
  if (homework) {
    const { isBold, heading, text } = homework;
    // Homework is shown as it was typed, without reading markup in it.
    return html`<span class="rich">${isBold ? html`<b>${heading}</b>` : heading}\n${richText(text)}</span>`;
  }
  if (!typed) return '';
  const end = endOfBeginning(typed);
  const beginning = richText(typed.slice(0, end), { markup: true });
  if (end === typed.length) return beginning;
  return html`${beginning}<span class="rest rich" hidden="until-found" .textContent=${typed.slice(end)}></span><button
      class="on" @click=${readOn}>Read more</button>`;
}
