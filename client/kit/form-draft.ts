/**
 * What a person has changed in a form, beside the record that it began with. Under the form's name it stays on the device
 * until it is saved or given up.
 */
import { readDraft, writeDraft } from './drafts.ts';
import { store } from './draw.ts';
import type { Field } from './form.ts';

/** What fields hold, by their names. */
export type Texts = Record<string, string>;

/** In a stored draft: what stood in its fields before. */
const seenThere = '@seen';

/** `values` is what the form holds now, `empty` what it holds when nothing was written. */
export function createDraft(fields: readonly Field[], values: Texts, empty: () => Texts) {
  /** What the fields held before the person wrote into them. */
  let before = empty();
  /** What somebody else has written meanwhile into fields that the person changed. */
  const newer = store({} as Record<string, string | undefined>);
  /**
   * What went out with a save that had no answer, by its field. It may be stored: so the field counts as changed, also when
   * the person writes there again what stood there before.
   */
  const unconfirmed = new Map<string, string>();
  let storedAs = '';

  const isChanged = (name: string) => values[name] !== before[name] || unconfirmed.has(name);
  const changed = () => fields.map(({ name }) => name).filter(isChanged);
  const textsOfChanged = (texts: Texts) => Object.fromEntries(changed().map(name => [name, texts[name] ?? '']));
  /** Only what the person has written: others may change the rest of a record meanwhile. */
  function remember() {
    if (!storedAs) return;
    const draft = { ...textsOfChanged(values), [seenThere]: textsOfChanged(before) };
    writeDraft(storedAs, changed().length ? JSON.stringify(draft) : '');
  }

  /** A draft of an earlier version has other words for some values. */
  const inWordsOfNow = (texts: Texts = {}) =>
    Object.fromEntries(
      Object.entries(texts).map(([name, text]) => {
        const field = fields.find(one => one.name === name);
        return [name, field?.formerValues?.[text] ?? text];
      }),
    );
  function forgetNewer() {
    for (const { name } of fields) newer[name] = undefined;
  }

  return {
    newer,
    changed,
    remember,
    /** What stood in the changed fields before. */
    seen: () => textsOfChanged(before),
    /** Whether a field still holds what its record had. */
    isAsBefore: (name: string) => values[name] === before[name],
    /** The name under which it outlives the page. */
    get storedAs() {
      return storedAs;
    },
    /** From now on it is kept under this name, or under none. What was left there comes back. */
    keepAs(name: string) {
      storedAs = name;
      const draft = name && readDraft(name);
      if (!draft) return false;
      const { [seenThere]: stood, ...texts } = JSON.parse(draft);
      Object.assign(values, inWordsOfNow(texts));
      Object.assign(before, inWordsOfNow(stood));
      return true;
    },
    fill(record: Partial<Texts>) {
      Object.assign(values, record);
      Object.assign(before, record);
      for (const name of Object.keys(record)) unconfirmed.delete(name);
    },
    takeNewer(record: Partial<Texts>) {
      for (const [name, value] of Object.entries(record) as [string, string][]) {
        // What the person has written is nobody else's change, also when no answer told that it was saved.
        const isKnown = [before[name], values[name], unconfirmed.get(name)].includes(value);
        if (!isChanged(name)) values[name] = value;
        else if (!isKnown) newer[name] = value;
        before[name] = value;
        unconfirmed.delete(name);
      }
      remember();
    },
    /** These values are saved: they are no changes any more. */
    markSaved(saved: Partial<Texts>) {
      unconfirmed.clear();
      forgetNewer();
      Object.assign(before, saved);
      remember();
    },
    /** The changes went out, and no answer came. `sent` is what a field holds as it is saved. */
    markUnconfirmed(sent: (field: Field) => string) {
      const names = changed();
      for (const field of fields) {
        if (names.includes(field.name)) unconfirmed.set(field.name, sent(field));
      }
    },
    /** Empties the fields. After a save, what was written since it went out stays. */
    reset(saved?: Partial<Texts>) {
      forgetNewer();
      unconfirmed.clear();
      before = empty();
      for (const { name, keptAfterSave } of fields) {
        if (saved && keptAfterSave) before[name] = values[name] ?? '';
        else if (!saved || saved[name] === values[name]) values[name] = before[name] ?? '';
      }
      remember();
    },
  };
}
