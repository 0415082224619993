/** How a field of a form is drawn: its control under its name, what is wrong with it, and what somebody else wrote there. */
import { html, type TemplateResult } from 'lit-html';
import { fieldKind } from './fields.ts';
import type { Field } from './form.ts';
import type { Texts } from './form-draft.ts';

/** A field as it is now. */
export interface FieldState {
  field: Field;
  id: string;
  value: string;
  /** What all fields hold. */
  values: Texts;
  problem: string | undefined;
  /** What somebody else has saved there since the form was opened. */
  newer: string | undefined;
  write(value: string): void;
  leave(): void;
  takeNewer(): void;
}

const optionsOf = ({ options }: Field) => (typeof options === 'function' ? options() : options);

function newerText({ field, newer, takeNewer }: FieldState) {
  if (newer === undefined) return '';
  const label = optionsOf(field)?.find(({ value }) => value === newer)?.label;
  return html`<div class="newer" role="status"><small>Changed meanwhile by somebody else:</small>
      <span class="words">${label ?? field.toText?.(newer) ?? (newer || '–')}</span>
      <button type="button" class="quiet" @click=${takeNewer}>Take this</button></div>`;
}
/** The id of the text under a field that says what is wrong. */
export const problemId = (id: string) => `${id}-problem`;

/** What stands under a field, also where a screen draws the field by itself. */
export const fieldNotes = (state: FieldState) =>
  html`${state.problem ? html`<p class="problem" id=${problemId(state.id)}>${state.problem}</p>` : ''}${newerText(state)}`;

/** What can be left out says so where it can stand: in the empty field. */
function hintOf({ field, values }: FieldState) {
  const { rule, check, locked, placeholder } = field;
  const mayBeEmpty = !!rule && !rule.least && !check?.('', values);
  return placeholder ?? (mayBeEmpty && !locked?.() ? 'Optional' : '');
}

export function fieldView(state: FieldState): TemplateResult {
  const { field, id, value, problem, write, leave } = state;
  const { label, kind = 'text' } = field;
  const { draw, group } = fieldKind(kind);
  const control = draw({
    id,
    label,
    placeholder: hintOf(state),
    value,
    options: optionsOf(field),
    startsChosen: !!field.start,
    min: field.min?.(),
    max: field.max?.(),
    locked: field.locked?.() ?? false,
    problem: problem && problemId(id),
    write,
    leave,
  });
  // Several controls have no single one that a label could belong to.
  const heading = group
    ? html`<span class="label" aria-hidden="true">${label}</span>`
    : html`<label for=${id}>${label}</label>`;
  return html`<div class="field ${kind}">${heading}${control}${fieldNotes(state)}</div>`;
}
