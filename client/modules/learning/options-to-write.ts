/** The options of a question while it is written. The right one is chosen by its letter or number. */
import './options-to-write.css';
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { text } from '../../../contract/rules.ts';
import { icon } from '../../kit/icons.ts';
import { checkRule } from '../../kit/rules.ts';
import { typed } from '../../kit/typed.ts';

interface Options {
  texts: readonly string[];
  /** The letter or number of an option, by its place. */
  mark(at: number): string | number;
  placeholder?: string;
  /** The place of the right option, from 0. */
  correct: number;
  /** Makes an option the right one. */
  choose(at: number): unknown;
  /** Left out where the texts can only be read. */
  write?: ((texts: readonly string[]) => unknown) | undefined;
  remove?(at: number): unknown;
  /** An option that is typed, but not in the list yet. */
  next?: { text: string; write(text: string): unknown; add(): unknown };
}

/** The first text that can't be an option. The problem is shown below all options, so it says whose it is. */
export function wrongOption(texts: readonly string[], longest: number, mark: Options['mark']) {
  const problems = texts.map(typed => checkRule(typed.trim(), text(1, longest)));
  const at = problems.findIndex(Boolean);
  return { at, problem: at < 0 ? undefined : `Option ${mark(at)}: ${problems[at]}` };
}

/** The boxes in which options are typed, the one that adds an option last. */
export const optionBoxes = () => [
  ...document.querySelectorAll<HTMLInputElement>('.screen:not(.covered) .options-to-write input'),
];

export function optionsToWrite({ texts, mark, placeholder, correct, choose, write, remove, next }: Options) {
  /** Enter leads from one box to the next. */
  const goToNext = (event: KeyboardEvent) => {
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
        ?readonly=${!write} .value=${live(text)} @keydown=${goToNext}
        @input=${(event: Event) => write?.(texts.map((one, index) => (index === at ? typed(event) : one)))}>
      ${remove ? html`<button type="button" class="tool" aria-label="Delete option ${name}" @click=${() => remove(at)}>${icon('bin')}</button>` : ''}</li>`;
  };
  // The keys count from the last option: so each keeps its element when one before it is removed.
  return html`<ol class="options-to-write">${repeat(texts, (_, at) => texts.length - at, row)}
    ${
      next
        ? html`<li><input class="input" aria-label="Add option" placeholder="Add option" autocomplete="off"
              .value=${live(next.text)} @keydown=${goToNext} @input=${(event: Event) => next.write(typed(event))}>
            <button type="button" class="quiet" @click=${next.add}>Add</button></li>`
        : ''
    }</ol>`;
}
