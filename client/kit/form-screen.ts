/**
 * A screen with one form and its Save button.
 *
 *   const adding = formScreen({ title: 'Finance', form, save: values => ask(server.addBooking(values, form)) });
 *   go(adding);
 */
import { html, type TemplateResult } from 'lit-html';
import type { Written } from '../remote/client.ts';
import { forgetEntry } from '../remote/unanswered.ts';
import { closeScreen, isLeavingDuringSave, leaveUnsaved, type Screen, screenOnTop } from './screens.ts';
import { lastSaveHadNoReply, personLeft, trackSave, waitForAbandonedSaves } from './waiting.ts';

/** What the screen needs of a form that `createForm` has made. */
interface Form<Values> {
  /** What stands in the fields at the moment. */
  values: Values;
  /** Identifies the record that is being written, so that a call that is sent twice adds it once. */
  entry: string;
  fields(): unknown;
  isValid(): boolean;
  isChanged(): boolean;
  /** Whether there are unsaved changes of which the device keeps no draft. */
  isLostWithPage(): boolean;
  /** The values to save: without blanks at their ends, and empty for fields that are not shown. */
  read(): Values;
  /** Empties the form. After a save, `saved` is what stood in the fields: those that were changed since then stay. */
  reset(saved?: Values): void;
  markSaved(saved: Values): void;
  /** Called when a save got no reply, so that nobody knows whether the server has the changes. */
  markUnconfirmed(): void;
}
interface FormScreen<Values> extends Partial<Screen> {
  title: Screen['title'];
  form: Form<Values>;
  /**
   * Other forms on this screen, each with a button that adds a record. "Save" adds what stands in them too, and leaving
   * the screen asks about their unsaved changes.
   */
  otherForms?: readonly { form: Pick<Form<never>, 'isChanged' | 'isLostWithPage' | 'reset'>; add(): unknown }[];
  /**
   * Returns undefined or false when the values were not saved: then they stay in the form. A call that adds a record is
   * given `written`, so that it adds the record once, however often it is sent.
   */
  save(values: Values, written: Written): Promise<unknown>;
  /** "Save" when it is left out. */
  buttonLabel?: string;
  /** The save can't be undone, so its button is red. */
  danger?: boolean;
  /** Closes the screen after a save. Without this it stays open, for the next record or more changes. */
  closesAfterSave?: boolean | (() => boolean);
  /** The form shows a stored record, whose values stay in the fields after a save. */
  editsRecord?: boolean;
  /** The device keeps unsaved changes as a draft, so nobody is asked before leaving. */
  keepsDraft?: boolean;
  /** Drawn under the fields, such as a keypad. */
  belowFields?(): TemplateResult | string;
  /** Drawn under the form: the list of the records that were saved before. */
  listBelow?(): TemplateResult;
}

/** On Enter, browsers submit a form only if it has a button, and "Save" mostly lies at the foot, outside the form. */
const submitButtonForEnter = html`<button hidden></button>`;
export function formScreen<Values>(options: FormScreen<Values>): Screen {
  const {
    form,
    otherForms = [],
    save,
    buttonLabel = 'Save',
    danger,
    closesAfterSave,
    editsRecord,
    keepsDraft,
    belowFields,
    listBelow,
    ...screen
  } = options;
  const allForms = [form, ...otherForms.map(other => other.form)];
  // In the web edition the button stands above this list, not at the foot of the screen.
  const hasButtonInForm = WEB && !!listBelow;
  async function submit() {
    if (!form.isValid()) return;
    const typed = { ...form.values };
    // The form can be one tab of a larger screen, which is then the screen to close.
    const screenToClose = screenOnTop();
    const result = await trackSave(save(form.read(), form));
    const hasLeft = result === personLeft;
    if (hasLeft || !result) {
      // The values stay in the form.
      if (lastSaveHadNoReply()) form.markUnconfirmed();
      // If a change is saved although the person has left, its draft is not needed any more. The form for a new record is
      // emptied by `waiting.ts`.
      if (hasLeft && editsRecord && (await waitForAbandonedSaves())) form.markSaved(typed);
      return;
    }
    if (editsRecord) form.markSaved(typed);
    else form.reset(typed);
    for (const other of otherForms) {
      if (other.form.isChanged()) await other.add();
    }
    const closes = typeof closesAfterSave === 'function' ? closesAfterSave() : closesAfterSave;
    if (closes) await closeScreen(screenToClose);
  }
  function handleSubmit(event: Event) {
    event.preventDefault();
    void submit();
  }
  const buttonInForm = hasButtonInForm ? html`<button class="main">${buttonLabel}</button>` : '';
  return {
    hidesMenu: true,
    actions: () => (hasButtonInForm ? [] : [{ label: buttonLabel, danger, run: submit }]),
    view: () =>
      html`<form class="form" @submit=${handleSubmit}>
        ${form.fields()}${belowFields?.()}${buttonInForm}${listBelow?.()}${submitButtonForEnter}</form>`,
    hasUnsaved: () => allForms.some(form => form.isLostWithPage()),
    async mayLeave() {
      if (keepsDraft || isLeavingDuringSave()) return true;
      const changedForms = () => allForms.filter(form => form.isChanged());
      const leaves = await leaveUnsaved(() => changedForms().length > 0);
      if (leaves) {
        for (const changedForm of changedForms()) changedForm.reset();
        forgetEntry(form.entry);
      }
      return leaves;
    },
    ...screen,
  };
}
