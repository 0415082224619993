/** The options of a question while it is written. The right one is chosen by its letter or number. */
import './options-to-write.css';
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { text } from '../../../contract/rules.ts';
import { icon } from '../../kit/icons.ts';
import { checkRule } from '../../kit/rules.ts';
import { typed } from '../../kit/typed.ts';

interface Written {
  texts: readonly string[];
  /** The letters or numbers before them. */
  mark(at: number): string | number;
  placeholder?: string;
  /** The place of the right one, from 0. */
  correct: number;
  choose(at: number): unknown;
  /** Without it they can only be read. */
  write?: ((texts: readonly string[]) => unknown) | undefined;
  remove?(at: number): unknown;
  /** One more that is not in the list yet. */
  next?: { text: string; write(text: string): unknown; add(): unknown };
}

/** The first text that can't be an option. Its fault stands below all of them, so it says whose it is. */
export function wrongOption(texts: readonly string[], longest: number, mark: Written['mark']) {
  const problems = texts.map(typed => checkRule(typed.trim(), text(1, longest)));
  const at = problems.findIndex(Boolean);
  return { at, problem: at < 0 ? undefined : `Option ${mark(at)}: ${problems[at]}` };
}

/** Their boxes, with the one that adds another. */
export const optionBoxes = () => [
  ...document.querySelectorAll<HTMLInputElement>('.screen:not(.covered) .options-to-write input'),
];

export function optionsToWrite({ texts, mark, placeholder, correct, choose, write, remove, next }: Written) {
  /** Enter leads from one to the next. */
  const goOn = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    const all = optionBoxes();
    const at = all.indexOf(event.target as HTMLInputElement);
    if (next && at === all.length - 1) next.add();
    else all[at + 1]?.focus();
  };
  const row = (text: string, at: number) => {
    const name = mark(at);
    return html`<li><button type="button" class="letter" aria-pressed=${correct === at} aria-label="Correct, option ${name}"
        @click=${() => choose(at)}>${correct === at ? icon('check') : name}</button>
      <input class="input" aria-label="Option ${name}" placeholder=${placeholder ?? `Option ${name}`} enterkeyhint="next" autocomplete="off"
        ?readonly=${!write} .value=${live(text)} @keydown=${goOn}
        @input=${(event: Event) => write?.(texts.map((one, index) => (index === at ? typed(event) : one)))}>
      ${remove ? html`<button type="button" class="tool" aria-label="Delete option ${name}" @click=${() => remove(at)}>${icon('bin')}</button>` : ''}</li>`;
  };
  // Counted from the last: so each keeps its element when one before it goes.
  return html`<ol class="options-to-write">${repeat(texts, (_, at) => texts.length - at, row)}
    ${
      next
        ? html`<li><input class="input" aria-label="Add option" placeholder="Add option" autocomplete="off"
              .value=${live(next.text)} @keydown=${goOn} @input=${(event: Event) => next.write(typed(event))}>
            <button type="button" class="quiet" @click=${next.add}>Add</button></li>`
        : ''
    }</ol>`;
}
