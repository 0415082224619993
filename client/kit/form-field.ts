/** One field of a form: what a screen says about it, and its value. */
import type { Rule } from '../../contract/rules.ts';
import { fieldKind, type KindName } from './fields.ts';
import type { Texts } from './form-draft.ts';
import type { Option } from './select.ts';

/** The values of all fields, for functions that only read them. */
export type Entered = Readonly<Texts>;
export interface Field {
  name: string;
  label: string;
  kind?: KindName;
  rule?: Rule;
  /** A function returns undefined until the options have loaded. */
  options?: readonly Option[] | (() => readonly Option[] | undefined);
  placeholder?: string;
  /** The value in an empty form. A function is called each time the form is emptied, as for today's date. */
  initialValue?: string | (() => string);
  /** The first and the last day that the device's calendar offers, as "yyyy-mm-dd". */
  min?(): string;
  max?(): string;
  /** Returns what is wrong with a value that passes `rule`. It can compare the value with the other fields. */
  check?(value: string, values: Entered): string | undefined;
  /** The field keeps its value when the form is emptied after a save. */
  keptAfterSave?: boolean;
  /** Returns false to leave the field out: it is then neither shown nor checked, and saved as "". */
  isShown?(values: Entered): boolean;
  /** People can read the value but not change it. */
  isReadOnly?(): boolean;
  /** Turns a stored value that people can't read, as JSON, into a text for them. */
  toText?(value: string): string;
  /** Puts the cursor into the field, for a screen that draws the field itself. */
  focus?(): void;
  /** Calculates the value from the other fields. */
  computed?(values: Entered): string;
  /** Earlier versions stored other values in drafts. This has the new value for each old one: { E: 'exam' }. */
  oldDraftValues?: Readonly<Record<string, string>>;
  /** Called when the person has changed the value, so that the screen can update what depends on it. */
  onChange?(value: string): void;
}

export const initialValueOf = ({ initialValue = '' }: Field) =>
  typeof initialValue === 'function' ? initialValue() : initialValue;
export const isShown = (field: Field, values: Entered) => field.isShown?.(values) ?? true;
export const currentValue = (field: Field, values: Entered) => field.computed?.(values) ?? values[field.name] ?? '';
/** The value that is checked and saved. Most kinds drop blanks at its ends: phones add one after a suggested word. */
export function valueToSave(field: Field, values: Entered) {
  const value = currentValue(field, values);
  const { read } = fieldKind(field.kind);
  return read ? read(value) : value.trim();
}
