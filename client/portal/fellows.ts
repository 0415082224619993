/** Colleagues, teachers and classmates; a colleague's card has what the office knows, to be printed or written to. */
import { html } from 'lit-html';
import { holds } from '../../contract/rights.ts';
import { text } from '../../contract/rules.ts';
import type { ReplyOf } from '../../contract/service.ts';
import { type Fellow, type FellowCard, fellowService, fellowSms } from '../../contract/services/portal.ts';
import { serviceOf } from '../frame/server.ts';
import { account, isStudent } from '../frame/session.ts';
import { ask } from '../kit/ask.ts';
import { avatar } from '../kit/avatar.ts';
import { dateText } from '../kit/dates.ts';
import { store } from '../kit/draw.ts';
import { previewAddress } from '../kit/files/addresses.ts';
import { createForm } from '../kit/form.ts';
import { createRecords, dial, recordRow } from '../kit/records.ts';
import { go, leaveUnsaved } from '../kit/screens.ts';
import { nameContains, searchBox } from '../kit/search.ts';
import { writeTo } from '../kit/write-to.ts';
import { genderName } from '../modules/activity/people/details.ts';
import { facts } from '../modules/activity/people/facts.ts';

const server = serviceOf(fellowService);
const sms = serviceOf(fellowSms);

type CardReply = ReplyOf<typeof fellowService, 'card'>;
type Town = Record<'city' | 'state' | 'country', string>;

const fellows = createRecords<Fellow>();
const state = store({ search: '' });

const row = (one: Fellow) =>
  recordRow({
    title: one.name,
    note: one.teaches ?? undefined,
    start: avatar(one.name, one.photo && previewAddress(one.photo)),
    open: () => showCard(one),
  });

export async function showFellows(title: string, read: () => ReturnType<typeof server.staff>) {
  state.search = '';
  if (!(await fellows.load(async () => (await ask(read(), { cover: true }))?.people))) return;
  go({
    title,
    full: true,
    view: () => html`
      ${searchBox(`Search ${title}`, state.search, text => {
        state.search = text;
      })}
      ${fellows.view(one => (nameContains(one.name, state.search) ? row(one) : html``), { label: title, icon: 'people' })}`,
  });
}

const message = createForm([{ name: 'text', label: 'Message', kind: 'area', rule: text(1, 1000) }]);
const mayText = holds({ role: account.role, access: account.access }, fellowSms.methods.send.right);

async function send(call: (text: string) => Promise<unknown>) {
  if (!message.isValid()) return;
  const sent = { ...message.values };
  if (await ask(call(message.read().text), { cover: true, done: 'Sent Successfully' })) message.reset(sent);
}

/** Colleagues read all that the office knows. Students read a classmate's class, and of a teacher no more than that. */
function factsOf(reply: CardReply): Record<string, string | null> {
  const card = reply.cards[0];
  if (card) return { ...personFacts(card), ...townFacts(card, reply) };
  return reply.place ? { 'Class - Section': reply.place } : { Role: 'Teacher' };
}
async function showCard(one: Fellow) {
  const reply = await ask(server.card({ key: one.key }), { cover: true });
  if (!reply) return;
  const card = reply.cards[0];
  message.reset();
  go({
    title: one.name,
    look: 'fellow',
    full: true,
    hasUnsaved: message.isChanged,
    mayLeave: () => leaveUnsaved(message.isChanged, 'Leave without sending ?', `Not sent: Message to ${one.name}`),
    view: () => html`
      <section class="card">
        <h2>${account.organisationName}</h2>
        <header>${avatar(one.name, one.photo && previewAddress(one.photo))}<b>${one.name}</b>
          <button class="quiet" @click=${() => print()}>Print</button>${dial(one.name, card?.phone)}${dial(`${one.name}, Alt No.`, card?.other ?? undefined)}</header>
        ${facts({ 'User id': one.id, ...factsOf(reply) })}
      </section>
      ${isStudent ? '' : writing(one)}`,
  });
}
/** Colleagues write to each other here; students don't write to single people. */
const writing = (one: Fellow) => html`
  <div class="form">${message.fields()}
    <div class="answers">
      ${mayText ? html`<button class="main soft" @click=${() => send(text => sms.send({ key: one.key, text }, message))}>SMS</button>` : ''}
      <button class="main" @click=${() => send(text => writeTo(one, text, message))}>Chat</button></div></div>`;

export const townFacts = ({ postcode }: Pick<FellowCard, 'postcode'>, { city, state, country }: Town) => ({
  'Pin code': postcode,
  City: city,
  State: state,
  Country: country,
});
export const personFacts = ({ phone, other, mail, address, ...more }: FellowCard) => ({
  'Ph No.': phone,
  'Alt No.': other,
  Email: mail,
  Address: address,
  // Students of a coaching institute have no such number.
  ...(more.number && { 'Registration ID': more.number }),
  Gender: genderName(more.gender),
  'Blood Group': more.bloodGroup,
  'Date of Birth': dateText(more.birth),
  'Father Name': more.father,
  'Mother Name': more.mother,
});
