/**
 * One of several, chosen from the device's own list.
 *
 *   select({ label: 'Class', options: optionsOf(classes), chosen: state.class, empty: 'All', choose: id => show(id) })
 */
import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { icon } from './icons.ts';
import { typed } from './typed.ts';

export interface Option {
  value: string;
  label: string;
  /** The class of its button, where all are in sight. */
  look?: string;
  /** Another one is looked for: it stays chosen, or not, out of sight. */
  hidden?: boolean;
}
export const yesOrNo = optionsFromLabels({ Y: 'Yes', N: 'No' });
/** What each value is called: `labelled({ A: 'All', S: 'Student' })`. */
export function optionsFromLabels(labels: Readonly<Record<string, string>>): Option[] {
  return Object.entries(labels).map(([value, label]) => ({ value, label }));
}
interface Select {
  /** For those who hear it, where no label of the page names it by its id. */
  label?: string;
  id?: string;
  options: readonly Option[];
  chosen: string | undefined;
  choose(value: string): unknown;
  /** What stands there before anything is chosen; without it something always is. */
  empty?: string | undefined;
  locked?: boolean;
  /** The id of the text that says what is wrong. */
  problem?: string | undefined;
}

export const select = ({ label, id, options, chosen, choose, empty, locked, problem }: Select) =>
  html`<span class="select"><select id=${id ?? nothing} aria-label=${label ?? nothing} ?disabled=${locked}
    @change=${(event: Event) => choose(typed(event))} aria-invalid=${!!problem} aria-describedby=${problem ?? nothing}>
    ${empty === undefined ? '' : html`<option value="" .selected=${live(!chosen)}>${empty}</option>`}
    ${options.map(one => html`<option value=${one.value} .selected=${live(one.value === chosen)}>${one.label}</option>`)}
  </select>${icon('down')}</span>`;

type Named<Key extends string> = { readonly name: string } & { readonly [Name in Key]: string };
/** Records by their name; calls take their id, or whatever else names them there. */
export const optionsOf = <Key extends string = 'id'>(
  rows: readonly Named<NoInfer<Key>>[],
  key = 'id' as Key,
): Option[] => rows.map(row => ({ value: row[key], label: row.name }));
