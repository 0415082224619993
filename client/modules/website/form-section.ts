/**
 * A section of the website that is a single form. Texts that are not saved yet stay on the device.
 *
 *   const openSocial = formSection('social', { title: 'Social Links', read: ..., save: server.saveSocialPages });
 */
import { html } from 'lit-html';
import { type FormName, forms } from '../../../contract/website.ts';
import { ask } from '../../kit/ask.ts';
import { createForm, type Field } from '../../kit/form.ts';
import { formScreen } from '../../kit/form-screen.ts';
import { go, type HeadingAction } from '../../kit/screens.ts';
import { asReading, type Call, changesSoFar } from '../../remote/client.ts';
import { type SampledSection, sampleButtons } from './samples.ts';
import { type Saved, save } from './server.ts';

/** The texts of a form, by the names of its fields. */
export type Values<Name extends FormName> = Record<(typeof forms)[Name][number]['name'], string>;
interface Section<Name extends FormName> {
  title: string;
  /** Loads the stored texts. The field of a missing text is empty. */
  read(): Promise<object | undefined>;
  /** `changed` has the names of the changed fields, `seen` their former texts. */
  save(values: Values<Name> & { changed: string; seen: string[] }): Call<Saved>;
  /** The section whose sample texts are offered for the form's long field. */
  samplesFor?(): SampledSection;
  /** Shown below the fields, such as a picture. A picture has a "Save" of its own, which calls `saveTexts` too. */
  belowFields?(saveTexts: () => Promise<void>): unknown;
  /** Buttons beside the title. */
  actions?(): HeadingAction[];
  /** Whether the form closes after a save. */
  closesAfterSave?: boolean;
}

export function formSection<Name extends FormName>(name: Name, section: Section<Name>) {
  const { title, actions, closesAfterSave = false, samplesFor, belowFields } = section;
  const fields: readonly Field[] = forms[name];
  const longField = fields.find(({ kind }) => kind === 'area')?.name ?? '';
  const form = createForm(fields);
  const saveValues = (values: object) =>
    save(section.save({ ...(values as Values<Name>), changed: form.changed(), seen: form.seen() }));
  /** Saves the texts of the form if the person has changed them. */
  async function saveTexts() {
    if (!form.isChanged() || !form.isValid()) return;
    // A text that is typed during the save stays unsaved.
    const valuesBeforeSave = { ...form.values };
    if (await saveValues(form.read())) form.markSaved(valuesBeforeSave);
  }
  const screen = formScreen({
    title,
    cssClass: 'website',
    form,
    closesAfterSave,
    editsRecord: true,
    keepsDraft: true,
    refresh: takeStored,
    belowFields: () =>
      html`${samplesFor && sampleButtons(samplesFor(), text => form.write(longField, text))}${belowFields?.(saveTexts)}`,
    save: saveValues,
  });
  const textsOf = (record: object) =>
    Object.fromEntries(fields.map(({ name }) => [name, (record as Record<string, string | null>)[name] ?? '']));
  /** Runs after each save: a colleague may have changed the texts, or a call may have saved them without a reply. */
  async function takeStored() {
    const changesBefore = changesSoFar();
    const record = await ask(asReading(section.read()), { quiet: true });
    // After a save during this request, the record is outdated. That save loads it again.
    if (record && changesBefore === changesSoFar()) form.takeNewer(textsOf(record));
  }
  // The section's own buttons come before the form's "Save".
  const screenWithActions = actions ? { ...screen, actions: () => [...actions(), ...screen.actions!()] } : screen;
  return async () => {
    // Only records of a list have an `id`, such as a branch. It gives each of them a draft of its own.
    const record = (await ask(asReading(section.read()), { coversPage: true })) as { id?: string } | undefined;
    if (!record) return;
    form.openDraft(`website ${name} ${record.id ?? ''}`, textsOf(record));
    go(screenWithActions);
  };
}
