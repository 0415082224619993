/**
 * A section that is a form: read when it is opened, saved as a whole. What is written stays on the device until then.
 *
 *   const social = formSection('social', { title: 'Social Links', read: ..., save: values => server.saveSocialPages(values) });
 */
import { html } from 'lit-html';
import { type Form, forms } from '../../../contract/website.ts';
import { ask } from '../../kit/ask.ts';
import { createForm, type Field } from '../../kit/form.ts';
import { formScreen } from '../../kit/form-screen.ts';
import { go, type HeadingAction } from '../../kit/screens.ts';
import { changesSoFar } from '../../remote/client.ts';
import { type Sampled, sampleButtons } from './samples.ts';
import { type Saved, save } from './server.ts';

export type Values<Name extends Form> = Record<(typeof forms)[Name][number]['name'], string>;
interface Section<Name extends Form> {
  title: string;
  /** What is there; texts that are missing leave their fields empty. */
  read(): Promise<object | undefined>;
  /** With the values goes which of them were changed, and what stood there. */
  save(values: Values<Name> & { changed: string; seen: string[] }): Promise<Saved>;
  /** Of what there are texts to begin with, for the form's long field. */
  samples?(): Sampled;
  /** Under the fields: pictures, say, with whose "Save" goes what was written beside them. */
  more?(saveWritten: () => Promise<void>): unknown;
  /** Beside the title. */
  actions?(): HeadingAction[];
  /** Leads back after it was saved. */
  closes?: boolean;
}

export function formSection<Name extends Form>(name: Name, section: Section<Name>) {
  const { title, closes = false, samples, more } = section;
  const fields: readonly Field[] = forms[name];
  const long = fields.find(({ kind }) => kind === 'area')?.name ?? '';
  const form = createForm(fields);
  const store = (values: object) =>
    save(section.save({ ...(values as Values<Name>), changed: form.changed(), seen: form.seen() }));
  async function saveWritten() {
    if (!form.isChanged() || !form.isValid()) return;
    const sent = { ...form.values };
    if (await store(form.read())) form.markSaved(sent);
  }
  const screen = formScreen({
    title,
    look: 'website',
    form,
    closesAfterSave: closes,
    editsRecord: true,
    keepsDraft: true,
    refresh: meetStored,
    belowFields: () =>
      html`${samples && sampleButtons(samples(), text => form.write(long, text))}${more?.(saveWritten)}`,
    save: store,
  });
  const textsOf = (record: object) =>
    Object.fromEntries(fields.map(({ name }) => [name, (record as Record<string, string | null>)[name] ?? '']));
  /** Somebody else may have saved the same texts, or only the reply was lost. */
  async function meetStored() {
    const before = changesSoFar();
    const record = await ask(section.read(), { quiet: true });
    // What was saved meanwhile is newer, and is read next.
    if (record && before === changesSoFar()) form.takeNewer(textsOf(record));
  }
  const { actions } = section;
  const own = actions ? { ...screen, actions: () => [...actions(), ...screen.actions!()] } : screen;
  return async () => {
    const record = (await ask(section.read(), { cover: true })) as { id?: string } | undefined;
    if (!record) return;
    form.begin(`website ${name} ${record.id ?? ''}`, textsOf(record));
    go(own);
  };
}
