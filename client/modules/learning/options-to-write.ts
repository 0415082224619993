/** The fields for the options of a question. A tap on an option's letter or number marks it as the correct one. */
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
  /** The letter or number that is shown for the option at an index. */
  labelOf(index: number): string | number;
  placeholder?: string;
  correctIndex: number;
  /** Marks the option at an index as the correct one. */
  choose(index: number): unknown;
  /** Called with all texts when one of them has changed. If `write` is undefined, the options can't be edited. */
  write?: ((texts: readonly string[]) => unknown) | undefined;
  remove?(index: number): unknown;
  /** The last field, for a further option. `add` is called when the option is complete. */
  next?: { text: string; write(text: string): unknown; add(): unknown };
}

/**
 * Finds the first text that can't be saved as an option. If all can be saved, `index` is -1. The problem is shown below
 * all options, so it names the option: "Option B: ...".
 */
export function findInvalidOption(texts: readonly string[], longest: number, labelOf: Options['labelOf']) {
  const problems = texts.map(option => checkRule(option.trim(), text(1, longest)));
  const index = problems.findIndex(Boolean);
  return { index, problem: index < 0 ? undefined : `Option ${labelOf(index)}: ${problems[index]}` };
}

/** The text fields of the options on the open screen. The field that adds an option is the last. */
export const optionBoxes = () => [
  ...document.querySelectorAll<HTMLInputElement>('.screen:not(.covered) .options-to-write input'),
];

export function optionsToWrite({ texts, labelOf, placeholder, correctIndex, choose, write, remove, next }: Options) {
  /** Enter moves to the next field, and in the last one adds the option. */
  const goToNext = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    const boxes = optionBoxes();
    const index = boxes.indexOf(event.target as HTMLInputElement);
    if (next && index === boxes.length - 1) next.add();
    else boxes[index + 1]?.focus();
  };
  const row = (text: string, index: number) => {
    const label = labelOf(index);
    const isCorrect = index === correctIndex;
    const change = (event: Event) =>
      write?.(texts.map((other, otherIndex) => (otherIndex === index ? typed(event) : other)));
    const deleteButton = () => html`<button type="button" class="tool" aria-label="Delete option ${label}"
      @click=${() => remove?.(index)}>${icon('bin')}</button>`;
    return html`<li><button type="button" class="letter" aria-pressed=${isCorrect} aria-label="Correct, option ${label}"
        @click=${() => choose(index)}>${isCorrect ? icon('check') : label}</button>
      <input class="input" aria-label="Option ${label}" placeholder=${placeholder ?? `Option ${label}`}
        enterkeyhint="next" autocomplete="off" ?readonly=${!write} .value=${live(text)} @keydown=${goToNext}
        @input=${change}>
      ${remove ? deleteButton() : ''}</li>`;
  };
  const nextField = ({ text, write, add }: NonNullable<Options['next']>) =>
    html`<li><input class="input" aria-label="Add option" placeholder="Add option" autocomplete="off"
        .value=${live(text)} @keydown=${goToNext} @input=${(event: Event) => write(typed(event))}>
      <button type="button" class="quiet" @click=${add}>Add</button></li>`;
  // The keys count down to 1, so that the options behind a removed one keep their fields: when B of A, B and C is removed,
  // C still has the key 1.
  return html`<ol class="options-to-write">${repeat(texts, (_, index) => texts.length - index, row)}
    ${next ? nextField(next) : ''}</ol>`;
}
