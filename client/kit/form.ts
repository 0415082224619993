/**
 * A form from a list of fields: typed values, their rules, and what is wrong with them.
 *
 *   const form = createForm([{ name: 'date', label: 'Date', kind: 'date', rule: required }]);
 *   form.fill({ date: schoolDay() });   // then form.fields() in a view, form.isValid() and form.read() to save
 */
import type { Rule } from '../../contract/rules.ts';
import { forgetEntry } from '../remote/unanswered.ts';
import { entryOf } from './drafts.ts';
import { drawn, store } from './draw.ts';
import { fieldKind, type KindName } from './fields.ts';
import { createDraft, type Texts } from './form-draft.ts';
import { type FieldState, fieldNotes, fieldView, problemId } from './form-view.ts';
import { say } from './messages.ts';
import { checkRule } from './rules.ts';
import type { Option } from './select.ts';
import { settings } from './settings.ts';

/** The values of all fields, for functions that only read them. */
type Entered = Readonly<Texts>;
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
  /** Today's value for each value that earlier versions stored in drafts, so that those drafts still open. */
  oldDraftValues?: Readonly<Record<string, string>>;
  /** Called when the person has changed the value, so that the screen can update what depends on it. */
  onChange?(value: string): void;
}
type Values<F extends readonly Field[]> = Record<F[number]['name'], string>;

/** A message under a field moves everything below. It waits until the tap that left the field has hit its button. */
const messageDelayMs = 200;
/** How many forms this page has created. Each gets the next number as its id. */
let formCount = 0;
/** For each draft, by its name: the function that empties the newest form with this draft after a save. */
const emptyNewestForm = new Map<string, (saved: Entered) => void>();
/** Tells the forms of this page apart from those of other pages, which are numbered in the same way. */
const pageId = crypto.randomUUID();

export function createForm<const F extends readonly Field[]>(fields: F) {
  type Name = F[number]['name'];
  const allFields: readonly Field[] = fields;
  const formId = `form${++formCount}`;
  const idOf = ({ name }: Field) => `${formId}-${name}`;
  const initialValueOf = ({ initialValue = '' }: Field) =>
    typeof initialValue === 'function' ? initialValue() : initialValue;
  const emptyValues = () => Object.fromEntries(allFields.map(field => [field.name, initialValueOf(field)]));
  const values = store(emptyValues());
  const problems = store({} as Record<string, string | undefined>);
  const draft = createDraft(allFields, values, emptyValues);
  let messageTimer: ReturnType<typeof setTimeout> | undefined;
  /** The name of the field in which the person is writing. */
  let fieldInUse = '';
  /** Identifies the record that is being written, so that a call that is sent twice adds it once. */
  const entry = () => entryOf(draft.storedAs || `${pageId} ${formId}`);
  const isChanged = () => draft.changedNames().length > 0;

  const isShown = (field: Field) => field.isShown?.(values) ?? true;
  const currentValue = (field: Field) => field.computed?.(values) ?? values[field.name] ?? '';
  /** The value that is checked and saved. Most kinds drop blanks at its ends: phones add one after a suggested word. */
  function valueToSave(field: Field) {
    const { read: toSavedValue = (typed: string) => typed.trim() } = fieldKind(field.kind);
    return toSavedValue(currentValue(field));
  }
  /**
   * Whether the field still has the value of the stored record. That value can be older than the rule, and nobody has
   * to correct what they did not change. The initial value of an empty form is not a stored one.
   */
  function hasStoredValue(field: Field) {
    const value = values[field.name];
    return !!value && draft.isAsBefore(field.name) && value !== initialValueOf(field);
  }
  function problemOf(field: Field): string | undefined {
    const { check = checkRule, unreadableMessage } = fieldKind(field.kind);
    const element = document.getElementById(idOf(field));
    // Of an input such as "31 February", the browser gives only an empty value.
    if (unreadableMessage && element instanceof HTMLInputElement && element.validity.badInput)
      return unreadableMessage();
    const value = valueToSave(field);
    const rule = hasStoredValue(field) ? undefined : field.rule;
    return check(value, rule) ?? field.check?.(value, values);
  }
  /** Shows a problem at its field, in the toast or in both, as the page's settings say. */
  function showMessage(field: Field, problem: string | undefined) {
    problems[field.name] = settings.errorsAt === 'toast' ? undefined : problem;
    if (problem && settings.errorsAt !== 'field') say(problem);
  }
  /**
   * Removes the messages of problems that are solved, also those that another field has solved. The field in which the
   * person is writing gets no new message.
   */
  function updateProblems() {
    for (const field of allFields) {
      const shown = problems[field.name];
      if (!shown) continue;
      const problem = problemOf(field);
      const isNewMessage = problem !== shown;
      problems[field.name] = isNewMessage && field.name === fieldInUse ? undefined : problem;
    }
  }
  function write(field: Field, value: string) {
    values[field.name] = value;
    clearTimeout(messageTimer);
    fieldInUse = field.name;
    field.onChange?.(value);
    updateProblems();
    draft.remember();
  }
  function leave(field: Field) {
    if (fieldInUse !== field.name) return;
    fieldInUse = '';
    clearTimeout(messageTimer);
    messageTimer = setTimeout(() => {
      if (!problems[field.name] && isShown(field)) showMessage(field, problemOf(field));
    }, messageDelayMs);
  }
  /** Replaces the person's text by the value that somebody else has saved meanwhile. */
  function acceptNewer({ name }: Field) {
    values[name] = draft.newer[name] ?? '';
    updateProblems();
    draft.remember();
  }
  function showAndFocus(field: Field, problem: string) {
    showMessage(field, problem);
    void drawn().then(() => {
      const control = document.getElementById(idOf(field));
      // A group of buttons can't have the focus, so its first button gets it.
      const focusable = control?.querySelector('button') ?? control;
      if (field.focus) field.focus();
      else focusable?.focus();
      document.getElementById(problemId(idOf(field)))?.scrollIntoView({ block: 'nearest' });
    });
  }
  function clearProblems() {
    clearTimeout(messageTimer);
    fieldInUse = '';
    for (const field of allFields) problems[field.name] = undefined;
  }

  function stateOf(field: Field): FieldState {
    const { name } = field;
    const newer = draft.newer[name];
    return {
      field,
      id: idOf(field),
      value: currentValue(field),
      values,
      problem: problems[name],
      newer: newer === values[name] ? undefined : newer,
      write: value => write(field, value),
      leave: () => leave(field),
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
        .filter(field => (names?.includes(field.name as Name) ?? true) && isShown(field))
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
    isValid() {
      clearProblems();
      const wrongFields = allFields.filter(isShown).flatMap(field => {
        const problem = problemOf(field);
        return problem ? [{ field, problem }] : [];
      });
      if (settings.errorsAt !== 'toast') {
        for (const { field, problem } of wrongFields) problems[field.name] = problem;
      }
      const [first] = wrongFields;
      if (first) showAndFocus(first.field, first.problem);
      return !first;
    },
    /** Shows a problem that only the server could find. */
    showProblem(name: Name, problem: string) {
      const field = allFields.find(field => field.name === name);
      if (field) showAndFocus(field, problem);
    },
    /** The values to save. Fields that are not shown have "". */
    read: () =>
      Object.fromEntries(allFields.map(field => [field.name, isShown(field) ? valueToSave(field) : ''])) as Values<F>,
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
    /**
     * Shows a record, or an empty form, with the changes of the draft `name`. From now on the device keeps what is
     * written in that draft, until it is saved.
     */
    openDraft(name: string, record: Partial<Values<F>> = {}) {
      emptyNewestForm.set(name, emptyAfter);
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
      updateProblems();
    },
    /** The server has these values: they no longer count as changes. */
    markSaved: (saved: Values<F>) => draft.markSaved(saved),
    /** A save got no answer: the server may have the changes or not. */
    markUnconfirmed: () => draft.markUnconfirmed(valueToSave),
    /** Called when the values are sent. Returns the function that empties the form once they are saved. */
    rememberSent() {
      const sent = { ...values };
      const name = draft.storedAs;
      // The screen may have been opened again meanwhile, with a new form for the same draft. Then the new
      // form is emptied.
      return () => (emptyNewestForm.get(name) ?? emptyAfter)(sent);
    },
    /**
     * Empties the form. After a save, `saved` are the values that were sent: fields that were changed since then stay.
     */
    reset(saved?: Values<F>) {
      clearProblems();
      // After a save, the server's answer has ended the entry already.
      if (!saved) forgetEntry(entry());
      draft.reset(saved);
    },
  };
  return form;
}
