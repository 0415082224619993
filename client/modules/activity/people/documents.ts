/** The documents that the office keeps about a student or colleague, each with its type. */
import { html } from 'lit-html';
import {
  type DocumentType,
  documentTypeNames,
  type PersonDocument,
  peopleService,
} from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { showAttachments } from '../../../kit/attachments.ts';
import { createForm } from '../../../kit/form.ts';
import { icon } from '../../../kit/icons.ts';
import { say, texts } from '../../../kit/messages.ts';
import { createRecords } from '../../../kit/records.ts';
import { askSure } from '../../../kit/screens.ts';
import { optionsFromLabels, select } from '../../../kit/select.ts';
import { uploadButtons } from '../../../kit/upload.ts';
import type { MemberTab } from './member.ts';

const server = serviceOf(peopleService);

/** `id` is the id of the document's file once more, because each row of `createRecords` needs one. */
type Document = PersonDocument & { id: string };
const documentTypes = optionsFromLabels(documentTypeNames);

/** Asks for the type of a document while it is being added. */
const typeForm = createForm([
  {
    name: 'type',
    label: 'Type',
    kind: 'select',
    options: documentTypes,
    check: type => (type ? undefined : 'Please select valid file type'),
  },
]);

const toRows = (stored: readonly PersonDocument[]) => stored.map(document => ({ ...document, id: document.file }));

/**
 * The tab with the documents of a `member`. Uploads are filed under `module`, one of `uploadModules`. `read` loads the
 * documents again after a save.
 */
export function documentsTab(
  member: string,
  module: string,
  stored: readonly PersonDocument[],
  read: () => Promise<readonly PersonDocument[] | undefined>,
): MemberTab {
  const documents = createRecords<Document>();
  documents.fill(toRows(stored), async () => {
    const newer = await read();
    return newer && toRows(newer);
  });

  function setType(document: Document, type: DocumentType | '') {
    if (!type) return say('Please select valid type');
    return documents.save(document, { type }, server.changeDocument({ document: document.file, type }));
  }
  async function remove(document: Document) {
    if (!(await askSure(`Delete: ${document.name}`, { danger: true }))) return;
    if (await ask(server.deleteDocument({ document: document.file }))) documents.remove(document);
  }
  const documentRow = (document: Document) => html`
    <li class="document">
      ${showAttachments([{ id: document.file, name: document.name, size: 0, duration: '' }])}
      ${select({
        label: `Type of ${document.name}`,
        options: documentTypes,
        chosen: document.type,
        choose: type => setType(document, type as DocumentType | ''),
        emptyLabel: 'Select',
      })}
      <button class="tool" aria-label="Delete ${document.name}" @click=${() => remove(document)}>${icon('bin')}</button>
    </li>`;

  return {
    view: () => html`
      <div class="add-document"><span>Add a document</span>${uploadButtons('document', {
        module,
        form: typeForm,
        async save({ id: file, name }, upload) {
          const type = typeForm.values.type as DocumentType;
          const call = server.addDocument({ file, name, type, member }, upload);
          const saved = await ask(call, { successText: texts.updated });
          if (saved) documents.add({ id: file, file, name, type });
          return saved;
        },
      })}</div>
      ${documents.view(documentRow, {
        label: 'Documents',
        icon: 'file',
        whenEmpty: { text: 'No documents yet', hint: 'Photograph one, or choose a picture of it.' },
      })}`,
  };
}
