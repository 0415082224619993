/** Somebody's documents, each with its type. */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import type { Reply } from '../../../../contract/service.ts';
import { documentTypes, peopleService } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { showAttachments } from '../../../kit/attachments.ts';
import { icon } from '../../../kit/icons.ts';
import { say, texts } from '../../../kit/messages.ts';
import { createRecords } from '../../../kit/records.ts';
import { showConfirm } from '../../../kit/screens.ts';
import type { Part } from './member.ts';
import { uploadButtons } from './upload.ts';

const server = serviceOf(peopleService);

type Document = Reply<(typeof peopleService)['methods']['getEmpDtls']['reply']>['schRes'][number] & { id: string };
const documents = createRecords<Document>();
export const setDocuments = (found: readonly Omit<Document, 'id'>[]) =>
  documents.load(async () => found.map(one => ({ ...one, id: one.file })));

async function setType(document: Document, select: HTMLSelectElement) {
  const type = select.value;
  if (!type) {
    select.value = document.type;
    return say('Please select valid type');
  }
  return documents.save(document, { type }, server.updDocument({ file: document.file, type }));
}
async function remove(document: Document) {
  if (!(await showConfirm('Are you sure ?', true))) return;
  if (await ask(server.delDocument({ file: document.file }))) documents.remove(document);
}

const documentRow = (document: Document) => html`
  <li class="document">
    ${showAttachments([{ id: document.file, name: document.name, size: 0, duration: '' }])}
    <span class="select"><select aria-label="Type of ${document.name}"
      @change=${(event: Event) => setType(document, event.target as HTMLSelectElement)}>
      <option value="">Select</option>
      ${documentTypes.map(
        ({ value, label }) => html`<option value=${value} .selected=${live(value === document.type)}>${label}</option>`,
      )}</select>${icon('down')}</span>
    <button class="tool" aria-label="Delete ${document.name}" @click=${() => remove(document)}>${icon('bin')}</button>
  </li>`;

/** The tab; `owner` is whose they are. */
export const documentsOf = (owner: () => { id: string }, module: string): Part => ({
  view: () => html`
    <div class="add-document"><span>Add a document</span>${uploadButtons('document', {
      module,
      typed: true,
      async save({ id: file, name }, type) {
        const call = server.saveDocument({ file, name, type, id: owner().id });
        const saved = await ask(call, { cover: true, done: texts.updated });
        if (saved) documents.add({ id: file, file, name, type });
        return saved;
      },
    })}</div>
    ${documents.view(documentRow, {
      label: 'Documents',
      icon: 'file',
      none: { text: 'No documents yet', hint: 'Photograph one, or choose a picture of it.' },
    })}`,
});
