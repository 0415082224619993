/**
 * The changes that a person has made in a form, compared with the record that the form began with. The device keeps
 * them as a draft until they are saved or given up.
 */
import { readDraft, writeDraft } from './drafts.ts';
import { store } from './draw.ts';
import { type Field, initialValueOf, valueToSave } from './form-field.ts';

/** The values of fields by their names. */
export type Texts = Record<string, string>;

/** Under this key a stored draft has the former values of its fields. */
const formerValuesKey = '@seen';

/** Drafts of earlier versions have other words for some values. Replaces these words by today's. */
const withTodaysValues = (fields: readonly Field[], texts: Texts = {}) =>
  Object.fromEntries(
    Object.entries(texts).map(([name, text]) => {
      const field = fields.find(one => one.name === name);
      return [name, field?.oldDraftValues?.[text] ?? text];
    }),
  );

/** `values` has the current values of the form's fields, and `empty` returns the values of an empty form. */
export function createDraft(fields: readonly Field[], values: Texts, empty: () => Texts) {
  /** The values of the fields before the person changed them. */
  let formerValues = empty();
  /** By field: the value that somebody else has saved meanwhile, where the person has changed the field as well. */
  const newer = store({} as Record<string, string | undefined>);
  /**
   * By field: the value that was sent with a save that got no answer. The server may have stored it, so the field
   * counts as changed even when the person types the former value again.
   */
  const unconfirmed = new Map<string, string>();
  /** The name of the draft on the device, or "" while changes are not stored. */
  let storedAs = '';

  const isChanged = (name: string) => values[name] !== formerValues[name] || unconfirmed.has(name);
  const changedNames = () => fields.map(({ name }) => name).filter(isChanged);
  const pick = (texts: Texts, names: readonly string[]) =>
    Object.fromEntries(names.map(name => [name, texts[name] ?? '']));
  /**
   * Stores the changed fields, and those that keep their value from the record before: an empty form has other values for
   * them. Of the rest colleagues may change the record meanwhile.
   */
  function remember() {
    if (!storedAs) return;
    const names = fields.filter(({ name, keptAfterSave }) => keptAfterSave || isChanged(name)).map(({ name }) => name);
    const draft = { ...pick(values, names), [formerValuesKey]: pick(formerValues, names) };
    writeDraft(storedAs, changedNames().length ? JSON.stringify(draft) : '');
  }

  function forgetNewer() {
    for (const { name } of fields) newer[name] = undefined;
  }
  /** From now on, changes are compared with an empty form. */
  function forgetRecord() {
    forgetNewer();
    unconfirmed.clear();
    formerValues = empty();
  }

  return {
    newer,
    /** The names of the changed fields. */
    changedNames,
    remember,
    /** The former values of the changed fields. */
    seen: () => pick(formerValues, changedNames()),
    /** Whether a field still has the value of its record. The initial value of an empty form is not a stored one. */
    hasStoredValue(field: Field) {
      const value = values[field.name];
      return !!value && value === formerValues[field.name] && value !== initialValueOf(field);
    },
    get storedAs() {
      return storedAs;
    },
    /** From now on changes are not stored. The stored draft stays. */
    stopStoring() {
      storedAs = '';
    },
    /** Puts the draft `name` into the form, and returns whether there was one. From now on changes are stored there. */
    open(name: string) {
      storedAs = name;
      const draft = name && readDraft(name);
      if (!draft) return false;
      const { [formerValuesKey]: storedFormerValues, ...texts } = JSON.parse(draft);
      Object.assign(values, withTodaysValues(fields, texts));
      Object.assign(formerValues, withTodaysValues(fields, storedFormerValues));
      return true;
    },
    /** Replaces the changes by those of a draft that was written in another window. It is "" once they were saved. */
    follow(draft: string) {
      for (const name of changedNames()) values[name] = formerValues[name] ?? '';
      unconfirmed.clear();
      if (!draft) return;
      const { [formerValuesKey]: _, ...texts } = JSON.parse(draft);
      Object.assign(values, withTodaysValues(fields, texts));
    },
    /** Sets some fields to stored values, which don't count as changes. */
    fill(record: Partial<Texts>) {
      Object.assign(values, record);
      Object.assign(formerValues, record);
      for (const name of Object.keys(record)) unconfirmed.delete(name);
    },
    /** Takes over the record as it is stored now. Fields that the person has changed keep their text. */
    takeNewer(record: Partial<Texts>) {
      for (const [name, value] of Object.entries(record) as [string, string][]) {
        // People know the former value, what they have typed, and what they have sent in a save without an answer.
        const isKnown = [formerValues[name], values[name], unconfirmed.get(name)].includes(value);
        if (!isChanged(name)) values[name] = value;
        else if (!isKnown) newer[name] = value;
        formerValues[name] = value;
        unconfirmed.delete(name);
      }
      remember();
    },
    /** The server has these values: they no longer count as changes. */
    markSaved(saved: Partial<Texts>) {
      unconfirmed.clear();
      forgetNewer();
      Object.assign(formerValues, saved);
      remember();
    },
    /** A save got no answer: the server may have the changes or not. */
    markUnconfirmed() {
      const names = changedNames();
      for (const field of fields) {
        if (names.includes(field.name)) unconfirmed.set(field.name, valueToSave(field, values));
      }
    },
    /** Empties all fields. */
    reset() {
      forgetRecord();
      Object.assign(values, formerValues);
      remember();
    },
    /** Empties the fields after a save. Those that the person has changed since the values were `sent` stay. */
    resetAfterSave(sent: Partial<Texts>) {
      forgetRecord();
      for (const { name, keptAfterSave } of fields) {
        // The value of such a field stays for the next record, and doesn't count as a change.
        if (keptAfterSave) formerValues[name] = values[name] ?? '';
        else if (values[name] === sent[name]) values[name] = formerValues[name] ?? '';
      }
      remember();
    },
  };
}
