/**
 * A form from a list of fields: typed values, their rules, and what is wrong with them.
 *
 *   const form = createForm([{ name: 'date', label: 'Date', kind: 'date', rule: required }]);
 *   form.fill({ date: schoolDay() });   // then form.fields() in a view, form.isValid() and form.read() to save
 */
import { forgetEntry } from '../remote/unanswered.ts';
import { entryOf, followDraft } from './drafts.ts';
import { drawn, store } from './draw.ts';
import { createDraft } from './form-draft.ts';
import { currentValue, type Entered, type Field, initialValueOf, isShown, valueToSave } from './form-field.ts';
import { createProblems } from './form-problems.ts';
import { type FieldState, fieldNotes, fieldView } from './form-view.ts';

export type { Field } from './form-field.ts';

type Values<F extends readonly Field[]> = Record<F[number]['name'], string>;

/** How many forms this page has created. Each gets the next number as its id. */
let formCount = 0;
/** The newest form with each draft, by the draft's name. */
const newestForms = new Map<string, { emptyAfter(sent: Entered): void }>();
/** Tells the forms of this page apart from those of other pages, which are numbered in the same way. */
const pageId = crypto.randomUUID();

export function createForm<const F extends readonly Field[]>(fields: F) {
  type Name = F[number]['name'];
  const allFields: readonly Field[] = fields;
  const formId = `form${++formCount}`;
  const idOf = ({ name }: Field) => `${formId}-${name}`;
  const emptyValues = () => Object.fromEntries(allFields.map(field => [field.name, initialValueOf(field)]));
  const values = store(emptyValues());
  const draft = createDraft(allFields, values, emptyValues);
  const problems = createProblems({ fields: allFields, values, idOf, hasStoredValue: draft.hasStoredValue });
  /** Identifies the record that is being written, so that a call that is sent twice adds it once. */
  const entry = () => entryOf(draft.storedAs || `${pageId} ${formId}`);
  const isChanged = () => draft.changedNames().length > 0;

  function write(field: Field, value: string) {
    values[field.name] = value;
    problems.noteWriting(field);
    field.onChange?.(value);
    problems.removeSolved();
    draft.remember();
  }
  /** Replaces the person's text by the value that somebody else has saved meanwhile. */
  function acceptNewer({ name }: Field) {
    values[name] = draft.newer[name] ?? '';
    problems.removeSolved();
    draft.remember();
  }
  function stateOf(field: Field): FieldState {
    const { name } = field;
    const newer = draft.newer[name];
    return {
      field,
      id: idOf(field),
      value: currentValue(field, values),
      values,
      problem: problems.messages[name],
      newer: newer === values[name] ? undefined : newer,
      write: value => write(field, value),
      leave: () => problems.checkAfterLeaving(field),
      acceptNewer: () => acceptNewer(field),
    };
  }

  /** Empties the form after a save, unless the person has written something else since then. */
  const emptyAfter = (sent: Entered) => {
    if (allFields.every(({ name }) => values[name] === sent[name])) form.reset(sent as Values<F>);
  };

  const form = {
    values: values as Values<F>,
    /** Whether a box is ticked, or "Yes" is chosen. */
    isYes: (name: Name) => values[name] === 'Y',
    get entry() {
      return entry();
    },
    /** Draws all fields, or only those with these names. */
    fields: (names?: readonly Name[]) =>
      allFields
        .filter(field => (names?.includes(field.name as Name) ?? true) && isShown(field, values))
        .map(field => fieldView(stateOf(field))),
    /**
     * For fields that a screen draws itself: draws what stands under a field, its problem and the value that somebody
     * else has saved.
     */
    notes: (names: readonly Name[]) =>
      allFields.filter(({ name }) => names.includes(name as Name)).map(field => fieldNotes(stateOf(field))),
    /** Puts the cursor into the first field, for a screen that people open to write at once. */
    async focus() {
      await drawn();
      document.getElementById(idOf(allFields[0]!))?.focus();
    },
    /** Checks all fields. Those with a problem show it, and the first of them gets the focus. */
    isValid: problems.checkAll,
    /** Shows a problem that only the server could find. */
    showProblem(name: Name, problem: string) {
      const field = allFields.find(field => field.name === name);
      if (field) problems.showAndFocus(field, problem);
    },
    /** The values to save. Fields that are not shown have "". */
    read: () =>
      Object.fromEntries(
        allFields.map(field => [field.name, isShown(field, values) ? valueToSave(field, values) : '']),
      ) as Values<F>,
    /** Writes a value as if the person had typed it, for keypads and texts to tap. */
    write(name: Name, value: string) {
      const field = allFields.find(field => field.name === name);
      if (field) write(field, value);
    },
    /** Whether the person has written something that is not saved. */
    isChanged,
    /** Whether unsaved changes would be lost with the page, because the form keeps no draft. */
    isLostWithPage: () => !draft.storedAs && isChanged(),
    /** The names of the changed fields, "name,phone". Without any it is "none": the server reads "" as all fields. */
    changed: () => draft.changedNames().join() || 'none',
    /**
     * What the changed fields held before. With these values the server notices that somebody else has changed them
     * meanwhile.
     */
    seen: () => Object.values(draft.seen()),
    /** The same values, by the names of their fields. */
    seenByName: () => draft.seen(),
    /**
     * Shows a record, or an empty form, with the changes of the draft `name`. From now on the device keeps what is
     * written in that draft, until it is saved.
     */
    openDraft(name: string, record: Partial<Values<F>> = {}) {
      newestForms.set(name, { emptyAfter });
      followDraft(name, text => {
        if (draft.storedAs === name) draft.follow(text);
      });
      // Without this, `reset` would delete the draft of the record that the form has shown before.
      draft.stopStoring();
      form.reset();
      form.fill(record);
      // The record may have changed since the draft was written.
      if (draft.open(name)) draft.takeNewer(record);
    },
    /**
     * Takes over the record as it is stored now. Fields that the person has changed keep their text, and show the newer
     * one below.
     */
    takeNewer: (record: Partial<Values<F>>) => draft.takeNewer(record),
    /** Sets some fields to stored values, which don't count as changes. */
    fill(record: Partial<Values<F>>) {
      draft.fill(record);
      problems.removeSolved();
    },
    /** The server has these values: they no longer count as changes. */
    markSaved: (saved: Values<F>) => draft.markSaved(saved),
    /** A save got no answer: the server may have the changes or not. */
    markUnconfirmed: () => draft.markUnconfirmed(),
    /** Called when the values are sent. Returns the function that empties the form once they are saved. */
    rememberSent() {
      const sent = { ...values };
      const name = draft.storedAs;
      return () => {
        // The screen may have been opened again meanwhile, with a new form for the same draft. Then that one is emptied.
        const shownForm = newestForms.get(name) ?? { emptyAfter };
        shownForm.emptyAfter(sent);
      };
    },
    /**
     * Empties the form. After a save, `sent` are the values that were sent: fields that were changed since then stay.
     */
    reset(sent?: Values<F>) {
      problems.clear();
      // After a save, the server's answer has ended the entry already.
      if (sent) return draft.resetAfterSave(sent);
      forgetEntry(entry());
      draft.reset();
    },
  };
  return form;
}
