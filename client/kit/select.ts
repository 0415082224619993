/**
 * A field to choose one of several options from the device's own list.
 *
 *   select({ label: 'Class', options: optionsOf(classes), chosen: state.class, emptyLabel: 'All', choose: show })
 */
import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { icon } from './icons.ts';
import { typed } from './typed.ts';

export interface Option {
  value: string;
  label: string;
  /** The CSS class of the option's button, in a field whose options are buttons. */
  cssClass?: string;
  /** Hides the option, for example while a search does not find it. A hidden option stays chosen. */
  hidden?: boolean;
}
export const yesOrNo = optionsFromLabels({ Y: 'Yes', N: 'No' });
/** Makes options from values and their labels: `optionsFromLabels({ A: 'All', S: 'Student' })`. */
export function optionsFromLabels(labels: Readonly<Record<string, string>>): Option[] {
  return Object.entries(labels).map(([value, label]) => ({ value, label }));
}
interface Select {
  /** The name for screen readers, where no <label> refers to `id`. */
  label?: string;
  id?: string;
  options: readonly Option[];
  chosen: string | undefined;
  choose(value: string): unknown;
  /** The label of the empty option. Without it, one of the options is always chosen. */
  emptyLabel?: string | undefined;
  isLocked?: boolean;
  /** The id of the text that says what is wrong. */
  problemId?: string | undefined;
}

/** The last key that was pressed on a list of options, or "" after a tap. */
let lastKey = '';
const noteKey = ({ key }: KeyboardEvent) => {
  lastKey = key;
};
const noteTap = () => {
  lastKey = '';
};
/**
 * Whether somebody is going through the options of a closed list with the arrow keys or by their first letters. Each key
 * chooses an option, and the wanted one may come later, so the focus must not move away from the list yet.
 */
export const isGoingThroughOptions = () =>
  !!document.activeElement?.matches('select') && !['', 'Enter', ' '].includes(lastKey);

export const select = ({ label, id, options, chosen, choose, emptyLabel, isLocked, problemId }: Select) =>
  html`<span class="select"><select id=${id ?? nothing} aria-label=${label ?? nothing} ?disabled=${isLocked}
    @keydown=${noteKey} @pointerdown=${noteTap}
    @change=${(event: Event) => choose(typed(event))} aria-invalid=${!!problemId} aria-describedby=${problemId ?? nothing}>
    ${emptyLabel === undefined ? '' : html`<option value="" .selected=${live(!chosen)}>${emptyLabel}</option>`}
    ${options.map(one => html`<option value=${one.value} .selected=${live(one.value === chosen)}>${one.label}</option>`)}
  </select>${icon('down')}</span>`;

/** A record with texts in the fields `name` and `Field`. */
type Named<Field extends string> = Readonly<Record<'name' | Field, string>>;
/**
 * Makes options from records. The label is the record's name; the value is its id, or what it has in `valueField`. With
 * `NoInfer` the records need only these two fields: otherwise `Field` would stand for all fields that they have.
 */
export const optionsOf = <Field extends string = 'id'>(
  rows: readonly Named<NoInfer<Field>>[],
  valueField = 'id' as Field,
): Option[] => rows.map(row => ({ value: row[valueField], label: row.name }));
