/**
 * Draws a field of a form: its label, its control, what is wrong with the value, and what somebody else has saved
 * there.
 */
import { html, type TemplateResult } from 'lit-html';
import { fieldKind } from './fields.ts';
import type { Texts } from './form-draft.ts';
import type { Field } from './form-field.ts';

export interface FieldState {
  field: Field;
  /** The id of the field's control on the page. */
  id: string;
  value: string;
  /** The values of all fields. */
  values: Texts;
  problem: string | undefined;
  /** The value that somebody else has saved in this field since the form was opened. */
  newer: string | undefined;
  write(value: string): void;
  /** Called when the person leaves the field. */
  leave(): void;
  /** Called when the person takes over the value of `newer`. */
  acceptNewer(): void;
}

const optionsOf = ({ options }: Field) => (typeof options === 'function' ? options() : options);

function newerNote({ field, newer, acceptNewer }: FieldState) {
  if (newer === undefined) return '';
  const label = optionsOf(field)?.find(({ value }) => value === newer)?.label;
  return html`<div class="newer" role="status"><small>Changed meanwhile by somebody else:</small>
      <span class="words">${label ?? field.toText?.(newer) ?? (newer || '–')}</span>
      <button type="button" class="quiet" @click=${acceptNewer}>Take this</button></div>`;
}
/** The id of the text under a field that says what is wrong. */
export const problemId = (id: string) => `${id}-problem`;

/** Draws what stands under a field: its problem, and the value that somebody else has saved. */
export const fieldNotes = (state: FieldState) =>
  html`${state.problem ? html`<p class="problem" id=${problemId(state.id)}>${state.problem}</p>` : ''}${newerNote(state)}`;

/** The placeholder of a field. If the field has a rule that accepts an empty text, it says "Optional". */
function placeholderOf({ field, values }: FieldState) {
  const { rule, check, isReadOnly, placeholder } = field;
  const mayBeEmpty = !!rule && !rule.minLength && !check?.('', values);
  return placeholder ?? (mayBeEmpty && !isReadOnly?.() ? 'Optional' : '');
}

export function fieldView(state: FieldState): TemplateResult {
  const { field, id, value, problem, write, leave } = state;
  const { label, kind = 'text' } = field;
  const { draw, hasSeveralControls } = fieldKind(kind);
  const control = draw({
    id,
    label,
    placeholder: placeholderOf(state),
    value,
    options: optionsOf(field),
    hasNoEmptyOption: !!field.initialValue,
    min: field.min?.(),
    max: field.max?.(),
    isReadOnly: field.isReadOnly?.() ?? false,
    problemId: problem && problemId(id),
    write,
    leave,
  });
  // A <label> names one control. A group of controls has a plain heading, and its own name for screen readers.
  const heading = hasSeveralControls
    ? html`<span class="label" aria-hidden="true">${label}</span>`
    : html`<label for=${id}>${label}</label>`;
  return html`<div class="field ${kind}">${heading}${control}${fieldNotes(state)}</div>`;
}
