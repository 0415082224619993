/**
 * A form from a list of fields: typed values, their rules, and what is wrong with them.
 *
 *   const form = createForm([{ name: 'date', label: 'Date', kind: 'date', rule: required }]);
 *   form.fill({ date: schoolDay() });   // then form.fields() in a view, form.isValid() and form.read() to save
 */
import { html, type TemplateResult } from 'lit-html';
import type { Rule } from '../../contract/rules.ts';
import { account } from '../frame/session.ts';
import { forgetEntry } from '../remote/unanswered.ts';
import { readDraft, writeDraft } from './drafts.ts';
import { drawn, store } from './draw.ts';
import { fieldKind, type KindName } from './fields.ts';
import { say } from './messages.ts';
import { checkRule } from './rules.ts';
import type { Option } from './select.ts';
import { settings } from './settings.ts';

type Entered = Readonly<Record<string, string>>;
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
  stays?: boolean;
  /** Without it the field is neither shown, checked nor saved. */
  when?(values: Entered): boolean;
  /** Can be read, not changed. */
  locked?(): boolean;
  /** What a value means, where it is not for reading as it stands. */
  words?(value: string): string;
  /** Puts the cursor there, where the screen draws the field itself. */
  focus?(): void;
  /** What it holds follows from the others. */
  computed?(values: Entered): string;
  /** What earlier versions wrote for its values: forms that were begun there still open. */
  formerValues?: Readonly<Record<string, string>>;
  /** The person has changed it; the way to whatever depends on it. */
  changed?(value: string): void;
}
type Values<F extends readonly Field[]> = Record<F[number]['name'], string>;

/** What a field says when it is left moves nothing from under the finger that taps the next thing. */
const pause = 200;
let forms = 0;
/** What empties the form that was opened last by the name of its draft, if it still holds what is saved now. */
const newest = new Map<string, (saved: Entered) => void>();
const page = crypto.randomUUID();
/** In a draft: what stood in its fields before. */
const seenThere = '@seen';

export function createForm<const F extends readonly Field[]>(fields: F) {
  type Name = F[number]['name'];
  const all: readonly Field[] = fields;
  const form = `form${++forms}`;
  const idOf = ({ name }: Field) => `${form}-${name}`;
  const startOf = ({ start = '' }: Field) => (typeof start === 'function' ? start() : start);
  const empty = () => Object.fromEntries(all.map(field => [field.name, startOf(field)]));
  const values = store(empty());
  const errors = store({} as Record<string, string | undefined>);
  /** What somebody else has written meanwhile into fields that the person changed. */
  const newer = store({} as Record<string, string | undefined>);
  /** What the fields held before the person wrote into them. */
  let before = empty();
  /**
   * What went out with a save that had no answer, by its field. It may be stored: so the field counts as changed, also when
   * the person writes there again what stood there before.
   */
  const doubted = new Map<string, string>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** The field that is being written in. */
  let touched = '';
  /** The name under which it outlives the page. */
  let draft = '';
  /** What it holds is one entry, until it is saved or given up. */
  const entry = () => `${account.id} ${draft || `${page} ${form}`}`;
  const changed = () => all.flatMap(({ name }) => (values[name] !== before[name] || doubted.has(name) ? [name] : []));
  const isChanged = () => changed().length > 0;
  /** Only what the person has written: others may change the rest of a record meanwhile. */
  const written = () => Object.fromEntries(changed().map(name => [name, values[name]]));
  /** What stood there before. */
  const seen = () => Object.fromEntries(changed().map(name => [name, before[name] ?? '']));
  const remember = () =>
    draft && writeDraft(draft, isChanged() ? JSON.stringify({ ...written(), [seenThere]: seen() }) : '');

  const asNow = (texts: Entered = {}) =>
    Object.fromEntries(
      Object.entries(texts).map(([name, text]) => [
        name,
        all.find(one => one.name === name)?.formerValues?.[text] ?? text,
      ]),
    );

  const isShown = (field: Field) => field.when?.(values) ?? true;
  const held = (field: Field) => field.computed?.(values) ?? values[field.name] ?? '';
  /** Phones put a blank behind every word that they propose. */
  function asSaved(field: Field) {
    const { read = (value: string) => value.trim() } = fieldKind(field.kind);
    return read(held(field));
  }
  /** What a record had before may be older than the rule: nobody has to mend what they did not touch. */
  const isKept = (field: Field) => {
    const value = values[field.name];
    return !!value && value === before[field.name] && value !== startOf(field);
  };
  function problemOf(field: Field): string | undefined {
    const { check = checkRule, unread } = fieldKind(field.kind);
    const element = document.getElementById(idOf(field));
    if (unread && element instanceof HTMLInputElement && element.validity.badInput) return unread();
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
    remember();
  }
  function complain(field: Field, problem: string) {
    show(field, problem);
    void drawn().then(() => {
      const place = document.getElementById(idOf(field));
      if (field.focus) field.focus();
      else (place?.querySelector('button') ?? place)?.focus();
      document.getElementById(`${idOf(field)}-problem`)?.scrollIntoView({ block: 'nearest' });
    });
  }
  function forget() {
    clearTimeout(timer);
    touched = '';
    for (const field of all) errors[field.name] = undefined;
  }
  const forgetNewer = () => {
    for (const { name } of all) newer[name] = undefined;
  };
  function newerText({ name, options = [], words }: Field) {
    const value = newer[name];
    if (value === undefined || value === values[name]) return '';
    const label = (typeof options === 'function' ? options() : options)?.find(one => one.value === value)?.label;
    const take = () => {
      values[name] = value;
      lookAgain();
      remember();
    };
    return html`<div class="newer" role="status"><small>Changed meanwhile by somebody else:</small>
      <span class="words">${label ?? words?.(value) ?? (value || '–')}</span>
      <button type="button" class="quiet" @click=${take}>Take this</button></div>`;
  }

  /** Said where it can stand: in the empty field. */
  const hintOf = ({ rule, check, locked, placeholder }: Field) =>
    placeholder ?? (rule && !rule.least && !check?.('', values) && !locked?.() ? 'Optional' : '');
  const faultOf = (field: Field) =>
    errors[field.name] ? html`<p class="problem" id="${idOf(field)}-problem">${errors[field.name]}</p>` : '';

  function draw(field: Field): TemplateResult {
    const { label, kind = 'text', options } = field;
    const id = idOf(field);
    const problem = errors[field.name];
    const control = fieldKind(kind).draw({
      id,
      label,
      placeholder: hintOf(field),
      value: held(field),
      options: typeof options === 'function' ? options() : options,
      chosen: !!field.start,
      min: field.min?.(),
      max: field.max?.(),
      locked: field.locked?.() ?? false,
      problem: problem && `${id}-problem`,
      write: value => write(field, value),
      leave() {
        if (touched !== field.name) return;
        touched = '';
        clearTimeout(timer);
        timer = setTimeout(() => !errors[field.name] && isShown(field) && show(field, problemOf(field)), pause);
      },
    });
    return html`<div class="field ${kind}">
      ${fieldKind(kind).group ? html`<span class="label" aria-hidden="true">${label}</span>` : html`<label for=${id}>${label}</label>`}
      ${control}
      ${faultOf(field)}${newerText(field)}
    </div>`;
  }

  /** Unless something else was written since, which is another entry. */
  const empties = (sent: Entered) => {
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
      all.filter(field => (names?.includes(field.name as Name) ?? true) && isShown(field)).map(draw),
    /** For fields that a screen draws by itself: their faults, and what somebody else has written meanwhile. */
    notes: (names: readonly Name[]) =>
      all.filter(({ name }) => names.includes(name as Name)).map(field => html`${faultOf(field)}${newerText(field)}`),
    /** Puts the cursor into the first field, for a screen that was just opened to write there. */
    async focus() {
      await drawn();
      document.getElementById(idOf(all[0]!))?.focus();
    },
    /** Whether everything is right. Each field tells its problem, and the first of them gets the focus. */
    isValid() {
      forget();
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
    tell(name: Name, problem: string) {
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
    /** Whether that would end with the page. */
    endsWithPage: () => !draft && isChanged(),
    /** The names of those fields, as calls take them: no names would mean all of them. */
    changed: () => changed().join() || 'none',
    /** What they held before, for calls that tell of newer texts instead of writing over them. */
    seen: () => Object.values(seen()),
    /**
     * Begins with a record, or empty. What is written from now on stays on the device under this name until it is saved;
     * what was left there comes back.
     */
    begin(name: string, record: Partial<Values<F>> = {}) {
      newest.set(name, empties);
      draft = '';
      this.reset();
      this.fill(record);
      draft = name;
      const left = readDraft(name);
      if (!left) return;
      const { [seenThere]: stood, ...texts } = JSON.parse(left);
      Object.assign(values, asNow(texts));
      Object.assign(before, asNow(stood));
      this.takeNewer(record);
    },
    /**
     * The record as it is by now: fields that the person left alone follow it, and what is newer stands under those that
     * were changed.
     */
    takeNewer(record: Partial<Values<F>>) {
      for (const [name, value] of Object.entries(record) as [string, string][]) {
        if (values[name] === before[name] && !doubted.has(name)) values[name] = value;
        // What the person has written is nobody else's change, also when no answer told that it was saved.
        else if (![before[name], values[name], doubted.get(name)].includes(value)) newer[name] = value;
        before[name] = value;
        doubted.delete(name);
      }
      remember();
    },
    fill(record: Partial<Values<F>>) {
      Object.assign(values, record);
      Object.assign(before, record);
      for (const name of Object.keys(record)) doubted.delete(name);
      lookAgain();
    },
    /** These values are saved: they are no changes any more. */
    settle(saved: Values<F>) {
      doubted.clear();
      forgetNewer();
      Object.assign(before, saved);
      remember();
    },
    /** Its changes went out, and no answer came. */
    doubt() {
      const names = changed();
      for (const field of all) {
        if (names.includes(field.name)) doubted.set(field.name, asSaved(field));
      }
    },
    goesOut() {
      const sent = { ...values };
      const name = draft;
      // It may have been opened again, with what the draft had.
      return () => (newest.get(name) ?? empties)(sent);
    },
    /** Empties the form. After a save `saved` are the values that went: what was written meanwhile stays. */
    reset(saved?: Values<F>) {
      forget();
      forgetNewer();
      doubted.clear();
      if (!saved) forgetEntry(entry());
      const sent: Partial<Record<string, string>> = saved ?? {};
      before = empty();
      for (const { name, stays } of all) {
        if (saved && stays) before[name] = values[name] ?? '';
        else if (!saved || sent[name] === values[name]) values[name] = before[name] ?? '';
      }
      remember();
    },
  };
  return made;
}
