/** The enquiries about a class: whom to call and when, what was said, and closing an enquiry. */
import './enquiries.css';
import { html } from 'lit-html';
import { commonCodes } from '../../../../contract/codes.ts';
import { text } from '../../../../contract/rules.ts';
import {
  type Enquiry,
  enquiryService,
  levels,
  mostClosedEnquiries,
  sources,
} from '../../../../contract/services/enquiries.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, daysAway, schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { icon } from '../../../kit/icons.ts';
import { say, texts } from '../../../kit/messages.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { rowOpener } from '../../../kit/reopen.ts';
import { askSure, closeScreen, go, leaveUnsaved, type Screen } from '../../../kit/screens.ts';
import { type Class, chooseClass, classesTitle } from '../classes/choosing.ts';
import { may } from '../institute.ts';
import { writeSms } from '../messages/sms.ts';
import { addEnquiry, personFields, phonesText, reminderField } from './adding.ts';

const server = serviceOf(enquiryService);

const isOpen = ({ state }: Enquiry) => state === 'open';
const tabs = { Open: isOpen, Closed: (one: Enquiry) => !isOpen(one) };
const levelOf = ({ level }: Enquiry) => levels[level];
/** The server sends the day with a time: "2026-07-15 00:00:00". */
const reminderDay = ({ reminder }: Enquiry) => reminder.slice(0, 10);

/** The day on which to call the person, "in 3 days". A day that has passed is red. */
function reminderTag(enquiry: Enquiry) {
  const isLate = reminderDay(enquiry) < schoolDay();
  return html`<span class="tag ${isLate ? 'bad' : 'good'}">${daysAway(enquiry.reminder)}</span>`;
}
const columns = {
  Name: ({ name }: Enquiry) => name,
  Phone: ({ phone }: Enquiry) => phone,
  Interest: levelOf,
  Reminder: reminderTag,
};

const enquiries = createRecords<Enquiry>();
export const showEnquiries = () => chooseClass({ title: classesTitle, list: 'withEnquiries' }, showEnquiriesAbout);
async function showEnquiriesAbout({ id }: Class) {
  const read = async () => (await ask(server.enquiries({ classId: id }), { coversPage: true }))?.enquiries;
  if (!(await enquiries.load(read))) return;
  const lacksOldest = () =>
    enquiries.state.tab === 'Closed' && enquiries.rows.filter(tabs.Closed).length >= mostClosedEnquiries;
  /** Writes an SMS to the people in the tab on view. */
  function writeToTab() {
    // On phones, the enquiry that was opened last stays marked: there the list is covered meanwhile.
    if (WEB) enquiries.markOpened();
    // `state.tab` is empty until somebody has chosen a tab. Until then the list shows "Open".
    const tab = enquiries.state.tab === 'Closed' ? 'Closed' : 'Open';
    writeSms(`enquiries ${id} ${tab}`, enquiries.rows.filter(tabs[tab]));
  }
  function addToList() {
    enquiries.markOpened();
    return addEnquiry();
  }
  const list: Screen = {
    title: 'Enquiry',
    staysBeside: true,
    actions: () => [
      // On phones, enquiries are added from the home.
      ...(WEB && may('addEnquiry') ? [{ label: '+ Enquiry', run: addToList }] : []),
      { label: 'Send SMS', run: writeToTab },
    ],
    view: () =>
      html`${enquiries.view(
        one =>
          recordRow({
            title: one.name,
            note: `${one.phone}, ${levelOf(one)}`,
            isMarked: enquiries.isOpenedLast(one),
            afterTitle: reminderTag(one),
            open: () => openEnquiry(one),
          }),
        { label: 'Enquiries', icon: 'question', tabs, table: WEB && { columns, open: openEnquiry } },
      )}${lacksOldest() ? html`<p class="none">These are the newest ${mostClosedEnquiries}.</p>` : ''}`,
    ...(WEB && { reopen: rowOpener(() => enquiries.rows, openEnquiry) }),
  };
  go(list, id);
}

/** The remarks on an enquiry, with a field to add one. `recipient` is the person to whom "Send SMS" writes. */
function createRemarks(
  { id }: Enquiry,
  storedRemarks: readonly { text: string; time: string }[],
  recipient: () => Pick<Enquiry, 'name' | 'phone'>,
) {
  const state = store({ remarks: storedRemarks });
  const form = createForm([{ name: 'text', label: 'Add Remark', rule: text(1, 50), placeholder: 'Add Remark' }]);
  form.openDraft(`remark on enquiry ${id}`);
  /**
   * Called when the remark was saved before, with other words, and only the reply was lost. The list doesn't have it yet,
   * and the person is told to look there.
   */
  async function showSaved({ reason }: Record<string, unknown>) {
    say(String(reason));
    const reply = await ask(server.remarks({ enquiry: id }));
    if (reply) state.remarks = reply.remarks;
  }
  async function add() {
    if (!form.isValid()) return;
    const typed = { ...form.values };
    const { text } = form.read();
    const call = server.addRemark({ enquiry: id, text }, form);
    const onErrorCode = { [commonCodes.withReason]: showSaved };
    if (!(await ask(call, { successText: 'Remark Added Successfully', onErrorCode }))) return;
    form.reset(typed);
    // A remark without a time is shown with "Now".
    state.remarks = [...state.remarks, { text, time: '' }];
  }
  function handleSubmit(event: Event) {
    event.preventDefault();
    void add();
  }
  const view = () => html`<section class="form remarks"><header><h2>Remarks</h2>
      <button class="quiet" @click=${() => writeSms(`enquiry ${id}`, [recipient()])}>Send SMS</button></header>
      <ul aria-label="Remarks">${state.remarks.map(
        ({ text, time }) => html`<li><time>${dateText(time, 'dd Mmm yyyy') || 'Now'}</time> ${text}</li>`,
      )}</ul>
      <form class="add" @submit=${handleSubmit}>${form.fields()}
        <button class="tool" aria-label="Send remark">${icon('send')}</button></form>
    </section>`;
  return { form, add, view };
}

/** The form with the details of an enquiry. Those of a closed one can't be changed. */
function createDetailsForm(enquiry: Enquiry) {
  const isReadOnly = () => !isOpen(enquiry);
  const form = createForm([
    ...personFields.map(field => ({ ...field, isReadOnly })),
    { name: 'level', label: 'Interest', kind: 'fixed' },
    { name: 'source', label: 'Source', kind: 'fixed' },
    { ...reminderField, isReadOnly },
  ]);
  const { id, name, phone, other, address, source } = enquiry;
  form.openDraft(`enquiry ${id}`, {
    name,
    phone,
    address,
    other: other ?? '',
    reminder: reminderDay(enquiry),
    level: levelOf(enquiry),
    source: sources[source],
  });
  return form;
}
/** Closes an enquiry, which then moves to the end of the tab "Closed". Returns false when the call has failed. */
async function markClosed(enquiry: Enquiry) {
  // Closing an enquiry changes none of its details, so they are left empty.
  const noChanges = { name: '', phones: '', address: '', reminder: '' };
  if (!(await ask(server.changeEnquiry({ enquiry: enquiry.id, ...noChanges, change: 'close' })))) return false;
  enquiries.remove(enquiry);
  enquiries.add({ ...enquiry, state: 'closed' });
  return true;
}

async function openEnquiry(enquiry: Enquiry) {
  const { id } = enquiry;
  const reply = await ask(server.remarks({ enquiry: id }), { coversPage: true });
  if (!reply) return;
  enquiries.markOpened(enquiry);
  /** Returns the enquiry with what was saved since it was opened. */
  const currentRow = enquiries.follow(enquiry);
  const form = createDetailsForm(enquiry);
  // The SMS goes to the number in the form, which may just have been corrected.
  const remarks = createRemarks(enquiry, reply.remarks, () => form.read());
  const editing = formScreen({
    title: 'Enquiry Details',
    cssClass: 'enquiry',
    form,
    otherForms: [remarks],
    editsRecord: true,
    save({ name, phone, other, address, reminder }) {
      // The field `other` has the alternate number, which the server calls `alternate`.
      const changed = form.changed().replace('other', 'alternate');
      const phones = phonesText(phone, other);
      const call = server.changeEnquiry({ enquiry: id, name, phones, address, reminder, change: 'save', changed });
      return enquiries.save(enquiry, { name, phone, other, address, reminder }, call, texts.updated);
    },
  });
  async function closeEnquiry() {
    const saved = currentRow();
    if (!(await askSure(`Close: ${saved.name}`))) return;
    // A remark that was typed but not sent would be lost with the screen.
    if (!(await leaveUnsaved(() => form.isChanged() || remarks.form.isChanged()))) return;
    if (!(await markClosed(saved))) return;
    await closeScreen(details);
    // Otherwise the enquiry would be marked in its new tab as the one that was opened last.
    enquiries.state.openedId = undefined;
  }
  const details: Screen = {
    ...editing,
    actions: () => (isOpen(enquiry) ? [{ label: 'Close', run: closeEnquiry }, ...editing.actions!()] : []),
    view: () => html`${editing.view()}${remarks.view()}`,
  };
  go(details, id);
}
