/** Checks the values of a form, and decides when the person reads what is wrong with them. */
import { drawn, store } from './draw.ts';
import { fieldKind } from './fields.ts';
import type { Texts } from './form-draft.ts';
import { type Field, isShown, valueToSave } from './form-field.ts';
import { problemId } from './form-view.ts';
import { say } from './messages.ts';
import { checkRule } from './rules.ts';
import { settings } from './settings.ts';

/** A message under a field moves everything below. It waits until the tap that left the field has hit its button. */
const messageDelayMs = 200;

interface FormState {
  fields: readonly Field[];
  values: Texts;
  /** The id of a field's control on the page. */
  idOf(field: Field): string;
  /** Whether a field still has the value of the stored record. */
  hasStoredValue(field: Field): boolean;
}
export function createProblems({ fields, values, idOf, hasStoredValue }: FormState) {
  /** The message under each field, by the field's name. */
  const messages = store({} as Record<string, string | undefined>);
  let messageTimer: ReturnType<typeof setTimeout> | undefined;
  /** The name of the field in which the person is writing. */
  let fieldInUse = '';

  function problemOf(field: Field): string | undefined {
    const { check = checkRule, unreadableMessage } = fieldKind(field.kind);
    const element = document.getElementById(idOf(field));
    // Of an input such as "31 February", the browser gives only an empty value.
    if (unreadableMessage && element instanceof HTMLInputElement && element.validity.badInput)
      return unreadableMessage();
    const value = valueToSave(field, values);
    // A stored value can be older than the rule, and nobody has to correct what they did not change.
    const rule = hasStoredValue(field) ? undefined : field.rule;
    return check(value, rule) ?? field.check?.(value, values);
  }
  /** Shows a problem at its field, in the toast or in both, as the page's settings say. */
  function showMessage(field: Field, problem: string | undefined) {
    messages[field.name] = settings.errorsAt === 'toast' ? undefined : problem;
    if (problem && settings.errorsAt !== 'field') say(problem);
  }
  function showAndFocus(field: Field, problem: string) {
    showMessage(field, problem);
    void drawn().then(() => {
      const control = document.getElementById(idOf(field));
      // A group of buttons can't have the focus, so its first button gets it.
      const focusable = control?.querySelector('button') ?? control;
      // Screen readers say the problem when its field gets the focus. After Enter in this field, the toast says it.
      if (settings.errorsAt === 'field' && focusable && focusable === document.activeElement) say(problem);
      if (field.focus) field.focus();
      else focusable?.focus();
      document.getElementById(problemId(idOf(field)))?.scrollIntoView({ block: 'nearest' });
    });
  }
  function clear() {
    clearTimeout(messageTimer);
    fieldInUse = '';
    for (const { name } of fields) messages[name] = undefined;
  }

  return {
    messages,
    showAndFocus,
    clear,
    /** Has to be called when the person types into a field. */
    noteWriting({ name }: Field) {
      fieldInUse = name;
    },
    /** Called when the person leaves a field: says a moment later what is wrong with it. */
    checkAfterLeaving(field: Field) {
      if (fieldInUse !== field.name) return;
      fieldInUse = '';
      clearTimeout(messageTimer);
      messageTimer = setTimeout(() => {
        // The person may have come back to the field and be writing again.
        if (field.name === fieldInUse) return;
        if (!messages[field.name] && isShown(field, values)) showMessage(field, problemOf(field));
      }, messageDelayMs);
    },
    /**
     * Removes the messages of problems that are solved, also those that another field has solved. The field in which the
     * person is writing gets no new message.
     */
    removeSolved() {
      for (const field of fields) {
        const shown = messages[field.name];
        if (!shown) continue;
        const problem = problemOf(field);
        const isNewMessage = problem !== shown;
        messages[field.name] = isNewMessage && field.name === fieldInUse ? undefined : problem;
      }
    },
    /** Checks all fields. Those with a problem show it, and the first of them gets the focus. */
    checkAll() {
      clear();
      const wrongFields = fields
        .filter(field => isShown(field, values))
        .flatMap(field => {
          const problem = problemOf(field);
          return problem ? [{ field, problem }] : [];
        });
      if (settings.errorsAt !== 'toast') {
        for (const { field, problem } of wrongFields) messages[field.name] = problem;
      }
      const [first] = wrongFields;
      if (first) showAndFocus(first.field, first.problem);
      return !first;
    },
  };
}
