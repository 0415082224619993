/** The kinds of fields that a form can have: how each is drawn, read and checked. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { withoutInvisibleMarks } from '../../contract/addresses.ts';
import { isDay } from '../../contract/dates.ts';
import { plainName } from '../../contract/names.ts';
import { phoneNumber } from '../../contract/phones.ts';
import { type Rule, time } from '../../contract/rules.ts';
import { texts } from './messages.ts';
import { checkRule } from './rules.ts';
import { type Option, select } from './select.ts';
import { liveText, numberTyped, ticked, typed } from './typed.ts';

/** What a kind gets to draw the control of a field. */
export interface FieldControl {
  id: string;
  label: string;
  value: string;
  placeholder: string;
  /** Undefined until the options have loaded. */
  options: readonly Option[] | undefined;
  /** The field has an initial value, so its list needs no empty option. */
  hasNoEmptyOption: boolean;
  min: string | undefined;
  max: string | undefined;
  isReadOnly: boolean;
  /** The id of the text that says what is wrong. */
  problemId: string | undefined;
  write(value: string): void;
  /** Called by text fields when the person leaves them. */
  leave(): void;
}
interface Kind {
  draw(control: FieldControl): TemplateResult;
  /** Turns the typed text into the value that is checked and saved. Kinds without this function trim the text. */
  read?(value: string): string;
  /** Returns what is wrong with the value. Kinds without this function only apply the field's rule. */
  check?(value: string, rule: Rule | undefined): string | undefined;
  /** The message when the browser can't read what was typed, as "31 February" in a date field. */
  unreadableMessage?(): string | undefined;
  /** The field has several controls under one label. */
  hasSeveralControls?: true;
}

/** The chosen values of a field of the kind "several", which holds them as "12,15". */
export const splitChoices = (value: string) => (value ? value.split(',') : []);

const textTyped = (use: (text: string) => unknown) => (event: Event) => use(typed(event));
const numberKeyboards = ['numeric', 'decimal', 'tel'];
/** Makes the `draw` function of a kind that is an <input>. Phones open the `keyboard` for it. */
const input =
  (type: string, keyboard = 'text', listener = numberKeyboards.includes(keyboard) ? numberTyped : textTyped) =>
  ({ id, value, placeholder, min, max, isReadOnly, problemId, write, leave }: FieldControl) =>
    html`<input id=${id} type=${type} inputmode=${keyboard} min=${min ?? nothing} max=${max ?? nothing}
    autocomplete="off" placeholder=${placeholder} ?readonly=${isReadOnly} .value=${liveText(value)}
    @input=${listener(write)} @blur=${leave}
    aria-invalid=${!!problemId} aria-describedby=${problemId ?? nothing}>`;

const checkChosen = (value: string, rule: Rule | undefined) =>
  rule?.minLength && !value ? texts.chooseOne : undefined;
/** Returns this message if the rule refuses an empty field. */
const checkEmpty = (rule: Rule | undefined, message: string) => (checkRule('', rule) ? message : undefined);
/** Rules read a date as "dd/mm/yyyy". */
const dateForRules = (date: string) => date.split('-').reverse().join('/');

const kinds = {
  text: { draw: input('text') },
  /** A person's name. */
  name: { draw: input('text'), read: plainName },
  /** Opens the phone's keyboard for digits. */
  number: { draw: input('text', 'numeric') },
  amount: { draw: input('text', 'decimal') },
  mail: { draw: input('text', 'email'), read: withoutInvisibleMarks },
  phone: { draw: input('tel', 'tel'), read: phoneNumber },
  /** Spaces at the ends of a password are part of it. */
  password: { draw: input('password'), read: value => value },
  time: {
    draw: input('time'),
    check: (value, rule) => (value ? checkRule(value, rule) : checkEmpty(rule, texts.empty)),
    // "?" is no time, so the rule returns its message.
    unreadableMessage: () => checkRule('?', time),
  },
  /** Held as "yyyy-mm-dd" and shown as the device writes dates. */
  date: {
    /** A date field has a placeholder of the device, so ours stands below it. */
    draw: control =>
      html`${input('date')(control)}${control.placeholder && html`<small>${control.placeholder}</small>`}`,
    check(value, rule) {
      if (!value) return checkEmpty(rule, texts.emptyDate);
      return isDay(value) ? checkRule(dateForRules(value), rule) : texts.noDate;
    },
    unreadableMessage: () => texts.noDate,
  },
  area: {
    draw: ({ id, value, placeholder, isReadOnly, problemId, write, leave }) => html`<textarea id=${id} rows="4"
      placeholder=${placeholder} ?readonly=${isReadOnly} .value=${live(value)} @input=${(event: Event) => write(typed(event))}
      @blur=${leave} aria-invalid=${!!problemId} aria-describedby=${problemId ?? nothing}></textarea>`,
  },
  select: {
    draw({ id, value, options, hasNoEmptyOption, placeholder, isReadOnly, problemId, write }) {
      const hint = options ? placeholder || 'Select' : 'Loading ...';
      return select({
        id,
        options: options ?? [],
        chosen: value,
        choose: write,
        emptyLabel: hasNoEmptyOption ? undefined : hint,
        isLocked: isReadOnly || !options,
        problemId,
      });
    },
    check: checkChosen,
  },
  /** One of a few options, each with a button. */
  choice: {
    hasSeveralControls: true,
    draw({ id, label, value, options, isReadOnly, write }) {
      const optionButton = (option: Option) => html`<button type="button" role="radio"
        class=${option.cssClass ?? nothing} aria-checked=${option.value === value} ?disabled=${isReadOnly}
        @click=${() => write(option.value)}>${option.label}</button>`;
      return html`<span class="choices" id=${id} role="radiogroup"
        aria-label=${label}>${options?.map(optionButton)}</span>`;
    },
    check: checkChosen,
  },
  /** Any number of options, each with a button. `splitChoices` lists the chosen ones. */
  several: {
    hasSeveralControls: true,
    draw({ id, label, value, options, isReadOnly, write }) {
      let hint = options ? '' : 'Loading ...';
      if (options?.length === 0) hint = 'Nothing to choose from yet';
      const chosenValues = splitChoices(value);
      const isChosen = (option: Option) => chosenValues.includes(option.value);
      function toggle(tapped: Option) {
        const chosenNext = options!.filter(option => (option === tapped ? !isChosen(option) : isChosen(option)));
        write(chosenNext.map(({ value }) => value).join());
      }
      const optionButton = (option: Option) => html`<button type="button" role="checkbox"
        aria-checked=${isChosen(option)} ?disabled=${isReadOnly} ?hidden=${option.hidden}
        @click=${() => toggle(option)}>${option.label}</button>`;
      return html`<span class="choices" id=${id} role="group" aria-label=${label}>${hint && html`<small>${hint}</small>`}
        ${options?.map(optionButton)}</span>`;
    },
    check: checkChosen,
  },
  /** A tick box, whose value is "Y" or empty. */
  check: {
    draw: ({ id, value, isReadOnly, write }) => html`<input id=${id} type="checkbox" .checked=${live(value === 'Y')}
      ?disabled=${isReadOnly} @change=${(event: Event) => write(ticked(event) ? 'Y' : '')}>`,
  },
  /** A value that people can read but not change. */
  fixed: { draw: ({ id, value }) => html`<output id=${id}>${value || '–'}</output>`, check: () => undefined },
} satisfies Record<string, Kind>;

export type KindName = keyof typeof kinds;
export const fieldKind = (name: KindName = 'text'): Kind => kinds[name];
