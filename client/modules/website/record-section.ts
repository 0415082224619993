/** A section that lists records: a form adds one, the same form changes it. */
import { html } from 'lit-html';
import { type Form, forms } from '../../../contract/website.ts';
import { ask } from '../../kit/ask.ts';
import { createForm, type Field } from '../../kit/form.ts';
import { formScreen } from '../../kit/form-screen.ts';
import { texts } from '../../kit/messages.ts';
import { createRecords, recordRow } from '../../kit/records.ts';
import { askSure, closeScreen, go, type Screen, screenOnTop } from '../../kit/screens.ts';
import type { Written } from '../../remote/client.ts';
import { formSection, type Values } from './form-section.ts';
import type { Sampled } from './samples.ts';
import { type Saved, save } from './server.ts';

interface Section<Name extends Form, Row> {
  title: string;
  /** "Branch" gives "Add Branch". */
  one: string;
  /** What the form for a new one is called, where it isn't that. */
  adding?: string;
  read(): Promise<readonly Row[]>;
  add?(values: Values<Name>, written: Written): Promise<Saved>;
  /** In the place of `add`: makes one without asking, which is written afterwards. */
  make?(): Promise<Saved>;
  change(row: Row, values: Values<Name> & { changed: string; seen: string[] }): Promise<Saved>;
  remove(row: Row): Promise<Saved>;
  /** Whether a record can't be deleted. */
  isLasting?(row: Row): boolean;
  describe(row: Row): { title: string; note?: string | undefined };
  samples?(row: Row): Sampled;
  /** Under the fields of one. */
  more?(row: Row, saveWritten: () => Promise<void>): unknown;
  /** Over the list. */
  above?(): unknown;
}

export function recordSection<Name extends Form, Row extends { id: string }>(name: Name, section: Section<Name, Row>) {
  const { title, one, read, add, make, describe, samples, more } = section;
  const records = createRecords<Row>();
  const load = () => ask(read(), { cover: true });

  const form = createForm(forms[name] as readonly Field[]);
  form.begin(`website new ${name}`);
  const adding = formScreen({
    title: section.adding ?? `Add ${one}`,
    form,
    async save(values, written) {
      const saved = await save(add!(values as Values<Name>, written));
      if (saved) await records.refresh();
      return saved;
    },
  });
  async function create() {
    if (!make) go(adding);
    else if (await save(make(), texts.created)) await records.refresh();
  }
  async function remove(row: Row) {
    if (!(await askSure(`Delete: ${describe(row).title}`, true))) return;
    const opened = screenOnTop();
    if (await save(section.remove(row), texts.deleted)) await closeScreen(opened);
  }
  function open(row: Row) {
    const current = records.follow(row);
    const show = formSection(name, {
      title: one,
      closes: true,
      async read() {
        const found = (await read()).find(({ id }) => id === row.id);
        if (found) records.change(found, found);
        return current();
      },
      save: values => section.change(current(), values),
      actions: () => (section.isLasting?.(row) ? [] : [{ label: 'Delete', icon: 'bin', run: () => remove(current()) }]),
      ...(samples && { samples: () => samples(current()) }),
      ...(more && { more: saveWritten => more(current(), saveWritten) }),
    });
    return show();
  }
  const row = (record: Row) => recordRow({ ...describe(record), open: () => open(record) });

  const list: Screen = {
    title,
    look: 'website',
    full: true,
    actions: () => [{ label: `Add ${one}`, icon: 'plus', run: create }],
    refresh: records.refresh,
    view: () =>
      html`${section.above?.()}${records.view(row, {
        label: title,
        none: { text: 'Nothing here yet', action: { label: `Add ${one}`, run: create } },
      })}`,
  };
  return {
    records,
    async show() {
      if (await records.load(load)) go(list);
    },
  };
}
