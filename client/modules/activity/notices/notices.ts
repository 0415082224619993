/** Writing notices to the people of a branch, and the list of the notices that were sent. */
import './notices.css';
import { html } from 'lit-html';
import { readRowList, toNameAndSize } from '../../../../contract/attachments.ts';
import type { RowOf } from '../../../../contract/service.ts';
import { noticeService } from '../../../../contract/services/notices.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { showAttachments } from '../../../kit/attachments.ts';
import { createComposer } from '../../../kit/composer.ts';
import { dateBlock, dayCell } from '../../../kit/dateblock.ts';
import { dateText } from '../../../kit/dates.ts';
import { writeDraft } from '../../../kit/drafts.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { icon } from '../../../kit/icons.ts';
import { texts } from '../../../kit/messages.ts';
import { createPages } from '../../../kit/pages.ts';
import { richText } from '../../../kit/richtext.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { optionsFromLabels } from '../../../kit/select.ts';
import { labelledSwitch } from '../../../kit/tabs.ts';
import { may } from '../institute.ts';
import { moduleTexts } from '../texts.ts';

const server = serviceOf(noticeService);

const form = createForm([
  {
    name: 'audience',
    label: 'To',
    kind: 'choice',
    initialValue: 'everybody',
    options: optionsFromLabels({ everybody: 'All', staff: 'Staff', students: 'Student' }),
    oldDraftValues: { A: 'everybody', E: 'staff', S: 'students' },
  },
  { name: 'website', label: 'Publish on website', kind: 'check' },
]);
const audienceDraft = 'notice to';
form.openDraft(audienceDraft);
const composer = createComposer({
  module: 'NOTICE',
  draft: 'notice',
  placeholder: 'Type a message',
  // A longer notice can be sent too, but the person is warned.
  warningLength: 1000,
  maxFiles: 10,
  nothingToSend: moduleTexts.nothingToPost,
  tooMany: moduleTexts.tooManyFiles,
  // The audience is stored with the text: a notice that was begun for the staff must not go to everybody. It may have been
  // chosen for the notice before.
  onChange: () => form.write('audience', form.values.audience),
});

async function send() {
  if (!(await composer.isReady())) return;
  const { text } = composer;
  const sent = await ask(
    server.addNotice(
      {
        title: 'Notice',
        // A notice that has only files travels with a blank as its text.
        text: text.trim() || ' ',
        audience: form.values.audience,
        // The server reads only `files`, but the call has to send the ids and names as well.
        ids: composer.files.map(({ id }) => id),
        names: composer.files.map(toNameAndSize),
        files: composer.filesText(),
        website: form.isYes('website'),
      },
      composer,
    ),
    { successText: 'Notice Created Successfully' },
  );
  if (!sent) return;
  const currentText = composer.text;
  composer.reset();
  // Audience and website stay chosen for the next notice, but a page that opens later begins without them.
  writeDraft(audienceDraft, '');
  // The page takes no taps during the call, but the person may have gone on typing: that is the next notice.
  if (currentText !== text) composer.text = currentText;
}

const writingScreen: Screen = {
  title: 'Notice',
  hidesMenu: true,
  actions: () => [{ label: 'Send', run: send }],
  view: () => html`<div class="form">${form.fields()}${composer.view()}</div>`,
};
export const writeNotice = () => go(writingScreen);

const sentNotices = createPages({ count: () => server.count(), page: request => server.notices(request) });
type Notice = RowOf<typeof noticeService, 'notices', 'rows'>;
/** By the id of a notice, whether its whole text is shown. */
const unfolded = store({} as Record<string, boolean>);

async function switchWebsite(notice: Notice) {
  const website = !notice.website;
  const saved = await ask(server.showOnWebsite({ website, notice: notice.id }), { successText: texts.updated });
  if (saved) sentNotices.change(notice, { website });
}

const websiteSwitch = (notice: Notice) => {
  const dateForScreenReaders = dateText(notice.date);
  return labelledSwitch('On website', notice.website, () => switchWebsite(notice), dateForScreenReaders);
};
const attachmentsOf = (notice: Notice) => {
  const files = readRowList(notice.files);
  return files.length ? showAttachments(files) : '';
};
const toggleText = ({ id }: Notice) => {
  unfolded[id] = !unfolded[id];
};
/** A phone shows the first line of a notice, and a wide window the first lines, until the notice is unfolded. */
const foldedText = (notice: Notice) =>
  html`<div class=${unfolded[notice.id] ? '' : 'clipped'} @click=${() => toggleText(notice)}>
    ${richText(notice.text, { markup: true })}</div>`;
const foldButton = (notice: Notice) =>
  html`<button class="tool" aria-label="Whole text" aria-expanded=${!!unfolded[notice.id]}
    @click=${() => toggleText(notice)}>${icon('down')}</button>`;
const columns = {
  Date: ({ date }: Notice) => dayCell(date),
  Notice: (notice: Notice) => html`${foldedText(notice)}${attachmentsOf(notice)}<small>- ${notice.author}</small>`,
  '': (notice: Notice) => html`${websiteSwitch(notice)}${foldButton(notice)}`,
};
const noticeRow = (notice: Notice) => html`<li class="notice">
    ${dateBlock(notice.date)}
    <div class="text">
      ${foldedText(notice)}
      ${attachmentsOf(notice)}
      <footer><small>- ${notice.author}</small>${websiteSwitch(notice)}</footer>
    </div>
    ${foldButton(notice)}
  </li>`;
const listScreen: Screen = {
  title: 'Notice',
  cssClass: 'notices',
  // On phones, notices are written from the home.
  actions: () => (WEB && may('addNotice') ? [{ label: '+ Notice', run: writeNotice }] : []),
  view: () => sentNotices.view(noticeRow, { label: 'Notices', table: WEB && { columns } }),
};
export async function showNotices() {
  if (await sentNotices.open()) go(listScreen);
}
