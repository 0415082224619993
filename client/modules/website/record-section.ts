/** A section of the website that is a list of records, with a form that adds and changes them. */
import { html } from 'lit-html';
import { type FormName, forms } from '../../../contract/website.ts';
import { ask } from '../../kit/ask.ts';
import { createForm, type Field } from '../../kit/form.ts';
import { formScreen } from '../../kit/form-screen.ts';
import { texts } from '../../kit/messages.ts';
import { createRecords, recordRow } from '../../kit/records.ts';
import { askSure, closeScreen, go, type Screen, screenOnTop } from '../../kit/screens.ts';
import { asReading, type Call, type Written } from '../../remote/client.ts';
import { formSection, type Values } from './form-section.ts';
import type { SampledSection } from './samples.ts';
import { type Saved, save } from './server.ts';

interface Section<Name extends FormName, Row> {
  title: string;
  /** What a single record is called. "Branch" gives the button "Add Branch". */
  recordName: string;
  /** The title of the form for a new record, where it isn't "Add Branch". */
  addTitle?: string;
  read(): Promise<readonly Row[]>;
  /** Saves a new record from its form. A section has either this function or `addAtOnce`. */
  add?(values: Values<Name>, written: Written): Call<Saved>;
  /** Creates an empty record as soon as the button is tapped. People fill it in afterwards. */
  addAtOnce?(): Call<Saved>;
  change(row: Row, values: Values<Name> & { changed: string; seen: string[] }): Call<Saved>;
  /** `seen` has the record's texts as they are on the screen, in the order of the form. */
  remove(row: Row, seen: string[]): Call<Saved>;
  /** Whether a record can't be deleted. */
  isPermanent?(row: Row): boolean;
  describe(row: Row): { title: string; note?: string | undefined };
  /** The section whose sample texts are offered for the record's long field. */
  samplesFor?(row: Row): SampledSection;
  /** Shown below the fields of a record, such as its picture. The picture's own "Save" calls `saveTexts` too. */
  belowFields?(row: Row, saveTexts: () => Promise<void>): unknown;
  /** Shown above the list. */
  viewAbove?(): unknown;
}

/** `formName` says which of the website's `forms` has the fields of a record. */
export function recordSection<Name extends FormName, Row extends { id: string }>(
  formName: Name,
  section: Section<Name, Row>,
) {
  const { title, recordName, read, add, addAtOnce, describe, samplesFor, belowFields } = section;
  const records = createRecords<Row>();
  const load = () => ask(asReading(read()), { coversPage: true });

  const form = createForm(forms[formName] as readonly Field[]);
  form.openDraft(`website new ${formName}`);
  const addScreen = formScreen({
    title: section.addTitle ?? `Add ${recordName}`,
    form,
    async save(values, written) {
      const saved = await save(add!(values as Values<Name>, written));
      if (saved) await records.refresh();
      return saved;
    },
  });
  async function create() {
    if (!addAtOnce) go(addScreen);
    else if (await save(addAtOnce(), texts.created)) await records.refresh();
  }
  async function remove(row: Row) {
    if (!(await askSure(`Delete: ${describe(row).title}`, { danger: true }))) return;
    const recordScreen = screenOnTop();
    const seen = forms[formName].map(({ name }) => String(row[name as keyof Row] ?? ''));
    if (await save(section.remove(row, seen), texts.deleted)) await closeScreen(recordScreen);
  }
  function open(row: Row) {
    /** Returns the record with its newest values. */
    const current = records.follow(row);
    const openSection = formSection(formName, {
      title: recordName,
      closesAfterSave: true,
      async read() {
        const stored = (await read()).find(({ id }) => id === row.id);
        // The list behind the form shows the stored texts too.
        if (stored) records.change(row, stored);
        return current();
      },
      save: values => section.change(current(), values),
      actions: () =>
        section.isPermanent?.(row) ? [] : [{ label: 'Delete', icon: 'bin', run: () => remove(current()) }],
      ...(samplesFor && { samplesFor: () => samplesFor(current()) }),
      ...(belowFields && { belowFields: saveTexts => belowFields(current(), saveTexts) }),
    });
    return openSection();
  }
  const rowView = (record: Row) => recordRow({ ...describe(record), open: () => open(record) });

  const list: Screen = {
    title,
    cssClass: 'website',
    hidesMenu: true,
    actions: () => [{ label: `Add ${recordName}`, icon: 'plus', run: create }],
    refresh: records.refresh,
    view: () =>
      html`${section.viewAbove?.()}${records.view(rowView, {
        label: title,
        whenEmpty: { text: 'Nothing here yet', action: { label: `Add ${recordName}`, run: create } },
      })}`,
  };
  return {
    records,
    async show() {
      if (await records.load(load)) go(list);
    },
  };
}
