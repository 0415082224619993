/** A form from a field list: typed values, their rules, one message at a time, and emptied again after a save. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { convertMM, convertMMM } from './dates.ts';
import { drawn, store } from './draw.ts';
import { icon } from './icons.ts';
import { message, say } from './messages.ts';
import { checkRule, isDateRule } from './rules.ts';
import { settings } from './settings.ts';

export interface Option {
  value: string;
  label: string;
}
export interface Field {
  name: string;
  label: string;
  kind?: 'text' | 'area' | 'number' | 'password' | 'time' | 'date' | 'select' | 'choice' | 'check';
  /** As in "O_X_X_1_50"; for a select or choices "1" means that one must be taken. */
  rule?: string;
  options?: readonly Option[] | (() => readonly Option[]);
  placeholder?: string;
  /** What it holds when the form is empty. */
  start?: string;
}
type Values<F extends readonly Field[]> = Record<F[number]['name'], string>;

/** The check while typing waits for a pause. */
const pause = 200;
let forms = 0;

export function createForm<const F extends readonly Field[]>(fields: F) {
  type Name = F[number]['name'];
  const id = `form${++forms}`;
  const empty = () => Object.fromEntries(fields.map(field => [field.name, field.start ?? ''])) as Values<F>;
  const values = store(empty());
  const errors = store({} as Partial<Record<string, string>>);
  const clean = (value: string) => (settings.trims ? value.trim() : value);
  let timer: ReturnType<typeof setTimeout> | undefined;

  function problemOf({ name, rule = '', kind }: Field): string | undefined {
    const value = values[name as Name];
    if (kind === 'select' || kind === 'choice') return rule === '1' && !value ? message(21) : undefined;
    return checkRule(clean(value), rule);
  }
  function show(field: Field, problem: string | undefined) {
    errors[field.name] = settings.tellsAt === 'toast' ? undefined : problem;
    if (problem && settings.tellsAt !== 'field') say(problem);
  }
  function change(field: Field, value: string) {
    values[field.name as Name] = value as Values<F>[Name];
    clearTimeout(timer);
    if (field.rule) timer = setTimeout(() => show(field, problemOf(field)), pause);
  }
  function leave(field: Field) {
    clearTimeout(timer);
    errors[field.name] = undefined;
    if (field.kind === 'date') values[field.name as Name] = convertMMM(values[field.name as Name]) as Values<F>[Name];
  }

  function input(field: Field): TemplateResult {
    const { name, label, kind = 'text', placeholder = '' } = field;
    const value = values[name as Name];
    const problem = errors[name];
    const read = (event: Event) => change(field, (event.target as HTMLInputElement).value);
    const invalid = problem ? 'true' : 'false';
    const described = problem ? `${id}-${name}-problem` : nothing;
    const options = (typeof field.options === 'function' ? field.options() : field.options) ?? [];
    if (kind === 'select')
      return html`<span class="select"><select id="${id}-${name}" .value=${live(value)} @change=${read}
        aria-invalid=${invalid} aria-describedby=${described}>
        <option value="" ?selected=${!value}>Select</option>
        ${options.map(option => html`<option value=${option.value} ?selected=${option.value === value}>${option.label}</option>`)}
      </select>${icon('down')}</span>`;
    if (kind === 'choice')
      return html`<span class="choices" role="radiogroup" aria-label=${label}>${options.map(
        option => html`<button type="button" role="radio" aria-checked=${option.value === value}
          @click=${() => change(field, option.value)}>${option.label}</button>`,
      )}</span>`;
    if (kind === 'check')
      return html`<input id="${id}-${name}" type="checkbox" .checked=${live(value === 'Y')}
        @change=${(event: Event) => change(field, (event.target as HTMLInputElement).checked ? 'Y' : '')}>`;
    if (kind === 'area')
      return html`<textarea id="${id}-${name}" rows="4" placeholder=${placeholder} .value=${live(value)} @input=${read}
        @blur=${() => leave(field)} aria-invalid=${invalid} aria-describedby=${described}></textarea>`;
    return html`<input id="${id}-${name}" type=${kind === 'password' || kind === 'time' ? kind : 'text'}
      inputmode=${kind === 'number' ? 'decimal' : kind === 'date' ? 'numeric' : 'text'} autocomplete="off"
      placeholder=${kind === 'date' ? 'dd/mm/yyyy' : placeholder} .value=${live(value)} @input=${read}
      @focus=${() => kind === 'date' && isDateRule(field.rule ?? '') && change({ ...field, rule: '' }, convertMM(value))}
      @blur=${() => leave(field)} aria-invalid=${invalid} aria-describedby=${described}>`;
  }

  return {
    values,
    /** Draws the fields, all or some of them. */
    fields: (names: readonly Name[] = fields.map(field => field.name as Name)) =>
      fields
        .filter(field => names.includes(field.name as Name))
        .map(
          field => html`<div class="field ${field.kind ?? 'text'}">
            <label for="${id}-${field.name}">${field.label}</label>${input(field)}
            ${errors[field.name] ? html`<p class="problem" id="${id}-${field.name}-problem">${errors[field.name]}</p>` : ''}
          </div>`,
        ),
    /** Whether everything is right. The first problem is told, and its field gets the focus. */
    isValid() {
      clearTimeout(timer);
      for (const field of fields) errors[field.name] = undefined;
      for (const field of fields) {
        const problem = problemOf(field);
        if (!problem) continue;
        show(field, problem);
        void drawn().then(() => document.getElementById(`${id}-${field.name}`)?.focus());
        return false;
      }
      return true;
    },
    fill: (record: Partial<Values<F>>) => void Object.assign(values, record),
    reset() {
      clearTimeout(timer);
      Object.assign(values, empty());
      for (const field of fields) errors[field.name] = undefined;
    },
  };
}
