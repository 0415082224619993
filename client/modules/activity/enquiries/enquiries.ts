/** Following up those who asked about a place: whom to call when, what was said, and closing an enquiry. */
import './enquiries.css';
import { html } from 'lit-html';
import { text } from '../../../../contract/rules.ts';
import { type Enquiry, enquiryService, levels, sources } from '../../../../contract/services/enquiries.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, daysAway } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { icon } from '../../../kit/icons.ts';
import { texts } from '../../../kit/messages.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { askSure, closeScreen, go, type Screen } from '../../../kit/screens.ts';
import { type Class, chooseClass } from '../classes/choosing.ts';
import { refreshInstitute } from '../institute.ts';
import { writeSms } from '../messages/sms.ts';
import { reminder, who } from './adding.ts';

const server = serviceOf(enquiryService);

const enquiries = createRecords<Enquiry>();
const isOpen = ({ state }: Enquiry) => state === 'open';
const tabs = { Open: isOpen, Closed: (one: Enquiry) => !isOpen(one) };
/** Whose enquiries are on view. */
let chosen = '';
function writeToListed() {
  const tab = enquiries.state.tab === 'Closed' ? 'Closed' : 'Open';
  writeSms(`enquiries ${chosen} ${tab}`, enquiries.rows.filter(tabs[tab]));
}

/** Red once the day is over. */
function due({ reminder }: Enquiry) {
  const text = daysAway(reminder);
  return html`<span class="tag ${text.includes('ago') ? 'bad' : 'good'}">${text}</span>`;
}
const columns = {
  Name: ({ name }: Enquiry) => name,
  Phone: ({ phone }: Enquiry) => phone,
  Interest: ({ level }: Enquiry) => levels[level as keyof typeof levels],
  Reminder: due,
};
const list: Screen = {
  title: 'Enquiry',
  stays: true,
  actions: () => [{ label: 'Send SMS', run: writeToListed }],
  view: () =>
    enquiries.view(
      one =>
        recordRow({
          title: one.name,
          note: `${one.phone}, ${levels[one.level as keyof typeof levels]}`,
          current: one.id === enquiries.current()?.id,
          end: due(one),
          open: () => open(one),
        }),
      { label: 'Enquiries', icon: 'question', tabs, table: WEB && { columns, open } },
    ),
};
export const showEnquiries = () => chooseClass({ title: isSchool ? 'Classs' : 'Courses', list: '3' }, showThose);
async function showThose({ id }: Class) {
  const read = async () => (await ask(server.enquiries({ class: id }), { cover: true }))?.enquiries;
  if (!(await enquiries.load(read))) return;
  chosen = id;
  go(list);
}

const state = store({ remarks: [] as { text: string; day: string }[] });
/** What is closed can only be read. */
const locked = () => enquiries.current()?.state !== 'open';
const form = createForm([
  ...who.map(field => ({ ...field, locked })),
  { name: 'level', label: 'Interest', kind: 'fixed' },
  { name: 'source', label: 'Source', kind: 'fixed' },
  { ...reminder, locked },
]);
const remark = createForm([{ name: 'text', label: 'Add Remark', rule: text(1, 50), placeholder: 'Add Remark' }]);

async function open(enquiry: Enquiry) {
  const reply = await ask(server.remarks({ id: enquiry.id }), { cover: true });
  if (!reply) return;
  enquiries.open(enquiry);
  const { name, phone, other, address, level, source, reminder } = enquiry;
  form.fill({
    ...{ name, phone, address, other: other ?? '', reminder: reminder.slice(0, 10) },
    level: levels[level as keyof typeof levels],
    source: sources[source as unknown as keyof typeof sources],
  });
  remark.reset();
  state.remarks = reply.remarks;
  go(details);
}
async function close() {
  const enquiry = enquiries.current()!;
  if (!(await askSure(`Close: ${enquiry.name}`))) return;
  const call = server.changeEnquiry({ id: enquiry.id, name: '', phones: '', address: '', reminder: '', change: '2' });
  if (!(await ask(call))) return;
  // It goes to the end of the closed ones.
  enquiries.remove(enquiry);
  enquiries.add({ ...enquiry, state: 'closed' });
  void refreshInstitute();
  await closeScreen(details);
  enquiries.state.current = undefined;
}
async function addRemark() {
  if (!remark.isValid()) return;
  const { text } = remark.read();
  const { id } = enquiries.current()!;
  const call = server.addRemark({ id, text }, remark);
  if (!(await ask(call, { done: 'Remark Added Successfully' }))) return;
  remark.reset({ text });
  state.remarks = [...state.remarks, { text, day: '' }];
}

const editing = formScreen({
  title: 'Enquiry Details',
  look: 'enquiry',
  form,
  beside: [remark],
  edits: true,
  save({ name, phone, other, address, reminder }) {
    const enquiry = enquiries.current()!;
    const phones = `${phone},${other}`;
    // The server has another name for the second number.
    const changed = form.changed().replace('other', 'alternate');
    const call = server.changeEnquiry({ id: enquiry.id, name, phones, address, reminder, change: '1', changed });
    return enquiries.save(enquiry, { name, phone, other, address, reminder }, call, texts.updated);
  },
});
const details: Screen = {
  ...editing,
  actions: () => (isOpen(enquiries.current()!) ? [{ label: 'Close', run: close }, ...editing.actions!()] : []),
  view: () => html`${editing.view()}
    <section class="form remarks"><header><h2>Remarks</h2>
      <button class="quiet" @click=${() => writeSms(`enquiry ${enquiries.current()!.id}`, [enquiries.current()!])}>Send SMS</button></header>
      <ul aria-label="Remarks">${state.remarks.map(
        ({ text, day }) => html`<li><time>${dateText(day, 'dd Mmm yyyy') || 'Now'}</time> ${text}</li>`,
      )}</ul>
      <div class="add">${remark.fields()}
        <button class="tool" aria-label="Send remark" @click=${addRemark}>${icon('send')}</button></div>
    </section>`,
};
