/** The tabs "Details" and "Contact" of a promotion's page, and the forms that fill them. */
import { html } from 'lit-html';
import { isMail } from '../../../../contract/addresses.ts';
import { phone, text } from '../../../../contract/rules.ts';
import { createForm, type Field } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { icon } from '../../../kit/icons.ts';
import { texts } from '../../../kit/messages.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { richText } from '../../../kit/richtext.ts';
import { askSure, go } from '../../../kit/screens.ts';
import type { Call, Written } from '../../../remote/client.ts';
import type { PromotionPage } from './open-promotion.ts';
import { server } from './records.ts';

/** What differs between details, which are texts with a heading, and contacts. */
interface RecordKind<Name extends string> {
  /** The title of the form, also when it changes a record. */
  title: string;
  fields: readonly (Field & { name: Name })[];
  add(values: Record<Name, string> & { promotion: string }, written: Written): Call<unknown>;
  /**
   * `changed` names the changed fields, and `seen` has what they held before. With both, the server notices when a
   * colleague has changed the same fields.
   */
  change(id: string, values: Record<Name, string> & { changed: string; seen: string[] }): Call<unknown>;
  remove(id: string): Call<unknown>;
  /** The page's records of this kind; undefined until the page has loaded. */
  recordsOf(page: PromotionPage): readonly (Record<Name, string> & { id: string })[] | undefined;
}
/** Makes the form that adds or changes a detail or a contact, and the buttons beside each of them. */
function createEditor<Name extends string>({ title, fields, add, change, remove, recordsOf }: RecordKind<Name>) {
  type Values = Record<Name, string>;
  const fieldsOf = (record: Values) => Object.fromEntries(fields.map(({ name }) => [name, record[name]])) as Values;
  function openForm(page: PromotionPage, record?: Values & { id: string }) {
    const form = createForm(fields);
    if (record) form.openDraft(`${title} ${record.id}`, fieldsOf(record));
    else form.openDraft(`${title} of ${page.id}`);
    go(
      formScreen({
        title,
        form,
        // After a new record the form stays open for the next one.
        closesAfterSave: !!record,
        async save(values: Values) {
          if (!record) return page.save(add({ ...values, promotion: page.id }, form), texts.added);
          const { id } = record;
          const call = change(id, { ...values, changed: form.changed(), seen: form.seen() });
          const saved = await page.save(call, texts.updated);
          if (saved) return true;
          // A colleague may have changed the record meanwhile: the form shows those texts too.
          const newer = recordsOf(page)?.find(row => row.id === id);
          if (newer) form.takeNewer(fieldsOf(newer));
          return false;
        },
      }),
    );
  }
  async function askToDelete(page: PromotionPage, name: string, id: string) {
    if (await askSure(`Delete: ${name}`, { danger: true })) await page.save(remove(id));
  }
  return {
    openNewForm: (page: PromotionPage) => openForm(page),
    buttons: (page: PromotionPage, name: string, record: Values & { id: string }) => html`
      <button class="tool" aria-label="Edit ${name}" @click=${() => openForm(page, record)}>${icon('edit')}</button>
      <button class="tool" aria-label="Delete ${name}" @click=${() => askToDelete(page, name, record.id)}>${icon('bin')}</button>`,
  };
}

const detailEditor = createEditor({
  title: 'Add Text',
  fields: [
    { name: 'heading', label: 'Heading', rule: text(1, 100) },
    { name: 'text', label: 'Content', kind: 'area', rule: text(0, 1000) },
  ],
  add: server.addDetail,
  change: (id, values) => server.changeDetail({ ...values, detail: id }),
  remove: id => server.deleteDetail({ detail: id }),
  recordsOf: ({ content }) => content.value?.details,
});
const contactEditor = createEditor({
  title: 'Contact',
  fields: [
    { name: 'remark', label: 'Remark', placeholder: 'Admission desk', rule: text(1, 100) },
    { name: 'name', label: 'Name', rule: text(1, 100) },
    { name: 'phone', label: 'Number', kind: 'phone', rule: phone(0, 15) },
    {
      name: 'mail',
      label: 'Email id',
      kind: 'mail',
      rule: text(0, 50),
      check: mail => (mail && !isMail(mail) ? texts.noMail : undefined),
    },
  ],
  add: server.addContact,
  change: (id, values) => server.changeContact({ ...values, contact: id }),
  remove: id => server.deleteContact({ contact: id }),
  recordsOf: ({ content }) => content.value?.contacts,
});
export const addDetail = detailEditor.openNewForm;
export const addContact = contactEditor.openNewForm;

export const detailsView = (page: PromotionPage, mayChange: boolean) =>
  page.content.view(({ details }) =>
    details.length
      ? html`<ul class="cards">${details.map(
          detail => html`<li class="card">
            <div class="titled"><h2>${detail.heading}</h2>${
              mayChange ? detailEditor.buttons(page, detail.heading, detail) : ''
            }</div>
            ${richText(detail.text, { markup: true })}</li>`,
        )}</ul>`
      : noRows('notice', { text: 'No details yet' }),
  );
export const contactsView = (page: PromotionPage, mayChange: boolean) =>
  page.content.view(({ contacts }) =>
    contacts.length
      ? html`<ul class="cards">${contacts.map(
          contact => html`<li class="card">
            <div class="titled"><h2>${contact.remark}</h2>${
              mayChange ? contactEditor.buttons(page, contact.remark, contact) : ''
            }</div>
            <p>${icon('people')}${contact.name}</p>
            ${contact.phone ? html`<a href="tel:${contact.phone}">${icon('phone')}${contact.phone}</a>` : ''}
            ${contact.mail ? html`<a href="mailto:${contact.mail}">${icon('mail')}${contact.mail}</a>` : ''}</li>`,
        )}</ul>`
      : noRows('phone', { text: 'No contacts yet' }),
  );
