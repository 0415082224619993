/**
 * A screen that is a form: its fields, what else belongs to it, and Save at the foot.
 *
 *   const adding = formScreen({ title: 'Finance', form, save: entry => ask(server.addBooking(entry, form)) });
 *   go(adding);
 */
import { html, type TemplateResult } from 'lit-html';
import type { Written } from '../remote/client.ts';
import { forgetEntry } from '../remote/unanswered.ts';
import { abandonedSavesSucceeded, lastSaveHadNoAnswer, trackSave } from './ask.ts';
import { closeScreen, isLeavingDuringSave, leaveUnsaved, type Screen, screenOnTop } from './screens.ts';

interface Form<Values> {
  values: Values;
  entry: string;
  fields(): unknown;
  isValid(): boolean;
  isChanged(): boolean;
  endsWithPage(): boolean;
  read(): Values;
  reset(saved?: Values): void;
  markSaved(saved: Values): void;
  markUnconfirmed(): void;
}
interface FormScreen<Values> extends Partial<Screen> {
  title: Screen['title'];
  form: Form<Values>;
  /** Forms on the same screen that have a button of their own: what was written there is asked for as well. */
  otherForms?: readonly Pick<Form<never>, 'isChanged' | 'endsWithPage' | 'reset'>[];
  /** Nothing or false means refused: then all that was written stays. What it adds was `written` in this form. */
  save(values: Values, written: Written): Promise<unknown>;
  /** What the button says. */
  buttonLabel?: string;
  /** What is sent can't be undone. */
  danger?: boolean;
  /** Leaves the screen after a save; otherwise it is empty for the next entry. */
  closesAfterSave?: boolean | (() => boolean);
  /** Shows a record, which stays on view after a save. */
  editsRecord?: boolean;
  /** What is written is still there when the person comes back, so leaving needs no question. */
  keepsDraft?: boolean;
  /** Under the fields: a keypad, say. */
  belowFields?(): TemplateResult | string;
  /** What was sent before: at a desk it stands under the button. */
  earlierEntries?(): TemplateResult;
}

export function formScreen<Values>(options: FormScreen<Values>): Screen {
  const {
    form,
    otherForms: beside = [],
    save,
    buttonLabel: button = 'Save',
    danger,
    closesAfterSave: closes,
    editsRecord: edits,
    keepsDraft: keeps,
    belowFields: more,
    earlierEntries: earlier,
    ...screen
  } = options;
  async function run() {
    if (!form.isValid()) return;
    const sent = { ...form.values };
    // The form may be one tab of a screen: the whole screen is closed after the save.
    const opened = screenOnTop();
    if (!(await trackSave(save(form.read(), form)))) {
      if (lastSaveHadNoAnswer()) form.markUnconfirmed();
      // What was changed is no draft any more.
      if (edits && (await abandonedSavesSucceeded())) form.markSaved(sent);
      return;
    }
    if (edits) form.markSaved(sent);
    else form.reset(sent);
    if (typeof closes === 'function' ? closes() : closes) await closeScreen(opened);
  }
  return {
    full: true,
    actions: () => (WEB && earlier ? [] : [{ label: button, danger, run }]),
    view: () =>
      html`<form class="form" @submit=${(event: Event) => {
        event.preventDefault();
        void run();
      }}>${form.fields()}${more?.()}${
        WEB && earlier ? html`<button class="main">${button}</button>` : ''
      }${earlier?.()}<button hidden></button></form>`,
    hasUnsaved: () => [form, ...beside].some(one => one.endsWithPage()),
    async mayLeave() {
      if (keeps || isLeavingDuringSave()) return true;
      const unsaved = () => [form, ...beside].filter(one => one.isChanged());
      const sure = await leaveUnsaved(() => unsaved().length > 0);
      if (sure) {
        for (const one of unsaved()) one.reset();
      }
      if (sure) forgetEntry(form.entry);
      return sure;
    },
    ...screen,
  };
}
