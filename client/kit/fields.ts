/** What a form can ask for: one entry for each kind of field, how it is drawn, read and checked. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { isDay } from '../../contract/dates.ts';
import { phoneNumber } from '../../contract/phones.ts';
import { type Rule, time } from '../../contract/rules.ts';
import { texts } from './messages.ts';
import { checkRule } from './rules.ts';
import { type Option, select } from './select.ts';
import { ticked, typed } from './typed.ts';

/** A field as its kind sees it. */
export interface FieldControl {
  id: string;
  label: string;
  value: string;
  placeholder: string;
  /** Nothing while they are on their way. */
  options: readonly Option[] | undefined;
  /** Begins with a choice, so there is no empty one. */
  startsChosen: boolean;
  min: string | undefined;
  max: string | undefined;
  locked: boolean;
  /** The id of the text that says what is wrong. */
  problem: string | undefined;
  write(value: string): void;
  leave(): void;
}
interface Kind {
  draw(place: FieldControl): TemplateResult;
  /** As it is checked and saved. */
  read?(value: string): string;
  check?(value: string, rule: Rule | undefined): string | undefined;
  /** What is said about something typed that the device can't read as this kind. */
  unreadableText?(): string | undefined;
  /** Several controls, which the label names together. */
  group?: true;
}

/** The ids that a field of the kind "several" holds. */
export const splitChoices = (value: string) => (value ? value.split(',') : []);

const input =
  (type: string, keys = 'text') =>
  ({ id, value, placeholder, min, max, locked, problem, write, leave }: FieldControl) =>
    html`<input id=${id} type=${type} inputmode=${keys} min=${min ?? nothing} max=${max ?? nothing}
    autocomplete="off" placeholder=${placeholder} ?readonly=${locked} .value=${live(value)}
    @input=${(event: Event) => write(typed(event))} @blur=${leave}
    aria-invalid=${!!problem} aria-describedby=${problem ?? nothing}>`;

const chosenRule = (value: string, rule: Rule | undefined) => (rule?.least && !value ? texts.chooseOne : undefined);
/** "yyyy-mm-dd" as the rules read a date; a rule that only counts characters finds ten either way. */
const asTyped = (date: string) => date.split('-').reverse().join('/');

const kinds = {
  text: { draw: input('text') },
  /** Digits alone. */
  number: { draw: input('text', 'numeric') },
  amount: { draw: input('text', 'decimal') },
  mail: { draw: input('text', 'email') },
  phone: { draw: input('tel', 'tel'), read: phoneNumber },
  password: { draw: input('password'), read: value => value },
  time: {
    draw: input('time'),
    check: (value, rule) => (value ? checkRule(value, rule) : checkRule('', rule) && texts.empty),
    unreadableText: () => checkRule('?', time),
  },
  /** Held as "yyyy-mm-dd" and shown as the device writes dates. */
  date: {
    /** The device writes its own placeholder there. */
    draw: place => html`${input('date')(place)}${place.placeholder && html`<small>${place.placeholder}</small>`}`,
    check(value, rule) {
      if (value) return isDay(value) ? checkRule(asTyped(value), rule) : texts.noDate;
      return checkRule('', rule) && texts.emptyDate;
    },
    unreadableText: () => texts.noDate,
  },
  area: {
    draw: ({ id, value, placeholder, locked, problem, write, leave }) => html`<textarea id=${id} rows="4"
      placeholder=${placeholder} ?readonly=${locked} .value=${live(value)} @input=${(event: Event) => write(typed(event))}
      @blur=${leave} aria-invalid=${!!problem} aria-describedby=${problem ?? nothing}></textarea>`,
  },
  select: {
    draw({ id, value, options, startsChosen, placeholder, locked, problem, write }) {
      const hint = options ? placeholder || 'Select' : 'Loading ...';
      return select({
        id,
        options: options ?? [],
        chosen: value,
        choose: write,
        empty: startsChosen ? undefined : hint,
        locked: locked || !options,
        problem,
      });
    },
    check: chosenRule,
  },
  /** One of a few, all in sight. */
  choice: {
    group: true,
    draw: ({ id, label, value, options, locked, write }) => html`<span class="choices" id=${id} role="radiogroup"
      aria-label=${label}>${options?.map(
        one => html`<button type="button" role="radio" class=${one.look ?? nothing} aria-checked=${one.value === value} ?disabled=${locked}
          @click=${() => write(one.value)}>${one.label}</button>`,
      )}</span>`,
    check: chosenRule,
  },
  /** Any of a few; `picked` lists them. */
  several: {
    group: true,
    draw({ id, label, value, options, locked, write }) {
      const nothingToChoose = options?.length === 0 && 'Nothing to choose from yet';
      const hint = options ? nothingToChoose : 'Loading ...';
      return html`<span class="choices" id=${id} role="group" aria-label=${label}>${hint && html`<small>${hint}</small>`}
        ${options?.map(one => {
          const isPicked = (option: Option) => splitChoices(value).includes(option.value);
          const on = isPicked(one);
          const next = options.filter(other => (other === one ? !on : isPicked(other)));
          return html`<button type="button" role="checkbox" aria-checked=${on} ?disabled=${locked} ?hidden=${one.hidden}
            @click=${() => write(next.map(({ value }) => value).join())}>${one.label}</button>`;
        })}</span>`;
    },
    check: chosenRule,
  },
  /** "Y" when it is ticked */
  check: {
    draw: ({ id, value, locked, write }) => html`<input id=${id} type="checkbox" .checked=${live(value === 'Y')}
      ?disabled=${locked} @change=${(event: Event) => write(ticked(event) ? 'Y' : '')}>`,
  },
  /** To be read only: what was filled in, or what follows from the other fields. */
  fixed: { draw: ({ id, value }) => html`<output id=${id}>${value || '–'}</output>`, check: () => undefined },
} satisfies Record<string, Kind>;

export type KindName = keyof typeof kinds;
export const fieldKind = (name: KindName = 'text'): Kind => kinds[name];
