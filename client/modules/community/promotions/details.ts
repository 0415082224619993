/** Details and contacts on a promotion's page. */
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
import type { Written } from '../../../remote/client.ts';
import type { Page } from './open-promotion.ts';
import { server } from './records.ts';

interface Part<Name extends string> {
  title: string;
  fields: readonly (Field & { name: Name })[];
  add(values: Record<Name, string> & { promotion: string }, written: Written): Promise<unknown>;
  change(id: string, values: Record<Name, string> & { changed: string; seen: string[] }): Promise<unknown>;
  remove(id: string): Promise<unknown>;
  /** The details, or the contacts, that stand on the page. */
  all(page: Page): readonly (Record<Name, string> & { id: string })[] | undefined;
}
/** The same form adds and changes them; the buttons stand beside each. */
function createPart<Name extends string>({ title, fields, add, change, remove, all }: Part<Name>) {
  type Values = Record<Name, string>;
  const fieldsOf = (part: Values) => Object.fromEntries(fields.map(({ name }) => [name, part[name]])) as Values;
  function write(page: Page, part?: Values & { id: string }) {
    const form = createForm(fields);
    form.begin(`${title} ${part?.id ?? `of ${page.id}`}`, part && fieldsOf(part));
    go(
      formScreen({
        title,
        form,
        closesAfterSave: !!part,
        async save(values: Values) {
          if (!part) return page.save(add({ ...values, promotion: page.id }, form), texts.added);
          const { id } = part;
          const call = change(id, { ...values, changed: form.changed(), seen: form.seen() });
          const saved = await page.save(call, texts.updated);
          const newer = !saved && all(page)?.find(one => one.id === id);
          if (newer) form.takeNewer(fieldsOf(newer));
          return saved;
        },
      }),
    );
  }
  return {
    write: (page: Page) => write(page),
    tools: (page: Page, name: string, part: Values & { id: string }) => html`
      <button class="tool" aria-label="Edit ${name}" @click=${() => write(page, part)}>${icon('edit')}</button>
      <button class="tool" aria-label="Delete ${name}" @click=${async () => {
        if (await askSure(`Delete: ${name}`, true)) await page.save(remove(part.id));
      }}>${icon('bin')}</button>`,
  };
}

const detail = createPart({
  title: 'Add Text',
  fields: [
    { name: 'heading', label: 'Heading', rule: text(1, 100) },
    { name: 'text', label: 'Content', kind: 'area', rule: text(0, 1000) },
  ],
  add: server.addDetail,
  change: (id, values) => server.changeDetail({ ...values, detail: id }),
  remove: id => server.deleteDetail({ detail: id }),
  all: ({ content }) => content.value?.details,
});
const contact = createPart({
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
  all: ({ content }) => content.value?.contacts,
});
export const addDetail = detail.write;
export const addContact = contact.write;

export const detailsView = (page: Page, isOwn: boolean) =>
  page.content.view(({ details }) =>
    details.length
      ? html`<ul class="cards">${details.map(
          one => html`<li class="card">
            <div class="titled"><h2>${one.heading}</h2>${isOwn ? detail.tools(page, one.heading, one) : ''}</div>
            ${richText(one.text, { markup: true })}</li>`,
        )}</ul>`
      : noRows('notice', { text: 'No details yet' }),
  );
export const contactsView = (page: Page, isOwn: boolean) =>
  page.content.view(({ contacts }) =>
    contacts.length
      ? html`<ul class="cards">${contacts.map(
          one => html`<li class="card">
            <div class="titled"><h2>${one.remark}</h2>${isOwn ? contact.tools(page, one.remark, one) : ''}</div>
            <p>${icon('people')}${one.name}</p>
            ${one.phone ? html`<a href="tel:${one.phone}">${icon('phone')}${one.phone}</a>` : ''}
            ${one.mail ? html`<a href="mailto:${one.mail}">${icon('mail')}${one.mail}</a>` : ''}</li>`,
        )}</ul>`
      : noRows('phone', { text: 'No contacts yet' }),
  );
