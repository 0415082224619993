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

type Entered = Readonly<Texts>;
export interface Field {
  name: string;
  label: string;
  kind?: KindName;
  rule?: Rule;
  /** As a function they may come later: nothing says that they are on their way. */
  options?: readonly Option[] | (() => readonly Option[] | undefined);
  placeholder?: string;
  /** What it holds when the form is empty; a function answers it then, as for today's date. */
  start?: string | (() => string);
  /** The days that the device's calendar offers. */
  min?(): string;
  max?(): string;
  /** What else is wrong with a value that keeps the rule, also beside the others: told at this field. */
  check?(value: string, values: Entered): string | undefined;
  /** Keeps its value when the form is emptied after a save. */
  keptAfterSave?: boolean;
  /** Without it the field is neither shown, checked nor saved. */
  when?(values: Entered): boolean;
  /** Can be read, not changed. */
  locked?(): boolean;
  /** What a value means, where it is not for reading as it stands. */
  toText?(value: string): string;
  /** Puts the cursor there, where the screen draws the field itself. */
  focus?(): void;
  /** Its value follows from the other fields. */
  computed?(values: Entered): string;
  /** What earlier versions wrote for its values: forms that were begun there still open. */
  formerValues?: Readonly<Record<string, string>>;
  /** The person has changed it; the way to whatever depends on it. */
  changed?(value: string): void;
}
type Values<F extends readonly Field[]> = Record<F[number]['name'], string>;

/** What a field says when it is left moves nothing from under the finger that taps the next thing. */
const beforeTellingMs = 200;
let forms = 0;
/** What empties the form that was opened last by the name of its draft, if it still holds what is saved now. */
const newestForms = new Map<string, (saved: Entered) => void>();
const page = crypto.randomUUID();

export function createForm<const F extends readonly Field[]>(fields: F) {
  type Name = F[number]['name'];
  const all: readonly Field[] = fields;
  const form = `form${++forms}`;
  const idOf = ({ name }: Field) => `${form}-${name}`;
  const startOf = ({ start = '' }: Field) => (typeof start === 'function' ? start() : start);
  const empty = () => Object.fromEntries(all.map(field => [field.name, startOf(field)]));
  const values = store(empty());
  const errors = store({} as Record<string, string | undefined>);
  const draft = createDraft(all, values, empty);
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** The field that is being written in. */
  let touched = '';
  /** Names what the form holds in calls that add it, until it is saved or given up. */
  const entry = () => entryOf(draft.storedAs || `${page} ${form}`);
  const isChanged = () => draft.changed().length > 0;

  const isShown = (field: Field) => field.when?.(values) ?? true;
  const textIn = (field: Field) => field.computed?.(values) ?? values[field.name] ?? '';
  /** Phones put a blank behind every word that they propose. */
  function asSaved(field: Field) {
    const { read = (value: string) => value.trim() } = fieldKind(field.kind);
    return read(textIn(field));
  }
  /** What a record had before may be older than the rule: nobody has to mend what they did not touch. */
  function isKept(field: Field) {
    const value = values[field.name];
    return !!value && draft.isAsBefore(field.name) && value !== startOf(field);
  }
  function problemOf(field: Field): string | undefined {
    const { check = checkRule, unreadableText } = fieldKind(field.kind);
    const element = document.getElementById(idOf(field));
    if (unreadableText && element instanceof HTMLInputElement && element.validity.badInput) return unreadableText();
    const value = asSaved(field);
    return check(value, isKept(field) ? undefined : field.rule) ?? field.check?.(value, values);
  }
  function show(field: Field, problem: string | undefined) {
    errors[field.name] = settings.tellsAt === 'toast' ? undefined : problem;
    if (problem && settings.tellsAt !== 'field') say(problem);
  }
  /** What was told goes as soon as it is mended, also in another field. The next thing is told once the field is left. */
  function lookAgain() {
    for (const field of all) {
      const told = errors[field.name];
      const problem = told && problemOf(field);
      if (told) errors[field.name] = field.name === touched && problem !== told ? undefined : problem;
    }
  }
  function write(field: Field, value: string) {
    values[field.name] = value;
    clearTimeout(timer);
    // Nobody is told of a fault while still typing.
    touched = field.name;
    field.changed?.(value);
    lookAgain();
    draft.remember();
  }
  function leave(field: Field) {
    if (touched !== field.name) return;
    touched = '';
    clearTimeout(timer);
    timer = setTimeout(() => {
      if (!errors[field.name] && isShown(field)) show(field, problemOf(field));
    }, beforeTellingMs);
  }
  function takeNewer({ name }: Field) {
    values[name] = draft.newer[name] ?? '';
    lookAgain();
    draft.remember();
  }
  function complain(field: Field, problem: string) {
    show(field, problem);
    void drawn().then(() => {
      const place = document.getElementById(idOf(field));
      if (field.focus) field.focus();
      else (place?.querySelector('button') ?? place)?.focus();
      document.getElementById(problemId(idOf(field)))?.scrollIntoView({ block: 'nearest' });
    });
  }
  function forgetErrors() {
    clearTimeout(timer);
    touched = '';
    for (const field of all) errors[field.name] = undefined;
  }

  function stateOf(field: Field): FieldState {
    const { name } = field;
    const newer = draft.newer[name];
    return {
      field,
      id: idOf(field),
      value: textIn(field),
      values,
      problem: errors[name],
      newer: newer === values[name] ? undefined : newer,
      write: value => write(field, value),
      leave: () => leave(field),
      takeNewer: () => takeNewer(field),
    };
  }

  /** Empties it after a save, unless something else was written since: that is another entry. */
  const emptyAfter = (sent: Entered) => {
    if (all.every(({ name }) => values[name] === sent[name])) made.reset(sent as Values<F>);
  };

  const made = {
    values: values as Values<F>,
    /** Whether it is ticked, or "Yes" was chosen. */
    isYes: (name: Name) => values[name] === 'Y',
    get entry() {
      return entry();
    },
    /** Draws the fields, all or some of them. */
    fields: (names?: readonly Name[]) =>
      all
        .filter(field => (names?.includes(field.name as Name) ?? true) && isShown(field))
        .map(field => fieldView(stateOf(field))),
    /** For fields that a screen draws by itself: their faults, and what somebody else has written meanwhile. */
    notes: (names: readonly Name[]) =>
      all.filter(({ name }) => names.includes(name as Name)).map(field => fieldNotes(stateOf(field))),
    /** Puts the cursor into the first field, for a screen that was just opened to write there. */
    async focus() {
      await drawn();
      document.getElementById(idOf(all[0]!))?.focus();
    },
    /** Whether everything is right. Each field tells its problem, and the first of them gets the focus. */
    isValid() {
      forgetErrors();
      const wrong = all.filter(isShown).flatMap(field => {
        const problem = problemOf(field);
        return problem ? [{ field, problem }] : [];
      });
      if (settings.tellsAt !== 'toast') {
        for (const { field, problem } of wrong) errors[field.name] = problem;
      }
      const [first] = wrong;
      if (first) complain(first.field, first.problem);
      return !first;
    },
    /** A fault that only the server knows of. */
    showProblem(name: Name, problem: string) {
      const field = all.find(field => field.name === name);
      if (field) complain(field, problem);
    },
    /** What is to be saved: without blanks around it, and nothing from fields that are not shown. */
    read: () => Object.fromEntries(all.map(field => [field.name, isShown(field) ? asSaved(field) : ''])) as Values<F>,
    /** As if the person had written it: for keys and texts to tap. */
    write(name: Name, value: string) {
      const field = all.find(field => field.name === name);
      if (field) write(field, value);
    },
    /** Whether the person has written something that is not saved. */
    isChanged,
    /** Whether what was written ends with the page, as it is kept nowhere. */
    endsWithPage: () => !draft.storedAs && isChanged(),
    /** The names of the changed fields, as calls take them: no names would mean all of them. */
    changed: () => draft.changed().join() || 'none',
    /** What stood in them before, for calls that tell of newer texts instead of writing over them. */
    seen: () => Object.values(draft.seen()),
    /**
     * Begins with a record, or empty. What is written from now on stays on the device under this name until it is saved;
     * what was left there comes back.
     */
    begin(name: string, record: Partial<Values<F>> = {}) {
      newestForms.set(name, emptyAfter);
      draft.keepAs('');
      made.reset();
      made.fill(record);
      if (draft.keepAs(name)) draft.takeNewer(record);
    },
    /**
     * The record as it is by now: fields that the person left alone follow it, and what is newer stands under those that
     * were changed.
     */
    takeNewer: (record: Partial<Values<F>>) => draft.takeNewer(record),
    fill(record: Partial<Values<F>>) {
      draft.fill(record);
      lookAgain();
    },
    /** These values are saved: they are no changes any more. */
    markSaved: (saved: Values<F>) => draft.markSaved(saved),
    /** The changes went out, and no answer came. */
    markUnconfirmed: () => draft.markUnconfirmed(asSaved),
    rememberSent() {
      const sent = { ...values };
      const name = draft.storedAs;
      // The same form may have been opened again meanwhile, with what the draft had: that one is emptied.
      return () => (newestForms.get(name) ?? emptyAfter)(sent);
    },
    /** Empties the form. After a save `saved` are the values that went: what was written meanwhile stays. */
    reset(saved?: Values<F>) {
      forgetErrors();
      if (!saved) forgetEntry(entry());
      draft.reset(saved);
    },
  };
  return made;
}
