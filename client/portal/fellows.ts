/**
 * The portal's lists of colleagues, teachers and classmates, and the card of each person. Colleagues can print a card,
 * and write to the person of a card.
 */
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

const fellowRow = (one: Fellow) =>
  recordRow({
    title: one.name,
    note: one.teaches ?? undefined,
    beforeTitle: avatar(one.name, one.photo && previewAddress(one.photo)),
    open: () => showCard(one),
  });

export async function showFellows(title: string, read: () => ReturnType<typeof server.staff>) {
  state.search = '';
  if (!(await fellows.load(async () => (await ask(read(), { coversPage: true }))?.people))) return;
  go({
    title,
    hidesMenu: true,
    view: () => html`
      ${searchBox(`Search ${title}`, state.search, text => {
        state.search = text;
      })}
      ${fellows.view(one => (nameContains(one.name, state.search) ? fellowRow(one) : html``), { label: title, icon: 'people' })}`,
  });
}

const messageForm = createForm([{ name: 'text', label: 'Message', kind: 'area', rule: text(1, 1000) }]);
const maySendSms = holds({ role: account.role, access: account.access }, fellowSms.methods.send.right);

/** Sends the typed message with `call`, as SMS or in the chat. What people type meanwhile stays in the field. */
async function send(call: (text: string) => Promise<unknown>) {
  if (!messageForm.isValid()) return;
  const sent = { ...messageForm.values };
  if (await ask(call(messageForm.read().text), { coversPage: true, successText: 'Sent Successfully' }))
    messageForm.reset(sent);
}

/**
 * Staff read a colleague's whole record. Students read only the class of a classmate, and of a teacher only the role.
 */
function factsOf(reply: CardReply): Record<string, string | null> {
  const card = reply.cards[0];
  if (card) return { ...personFacts(card), ...townFacts(card, reply) };
  return reply.place ? { 'Class - Section': reply.place } : { Role: 'Teacher' };
}
async function showCard(one: Fellow) {
  const reply = await ask(server.card({ key: one.key }), { coversPage: true });
  if (!reply) return;
  const card = reply.cards[0];
  messageForm.reset();
  go({
    title: one.name,
    cssClass: 'fellow',
    hidesMenu: true,
    hasUnsaved: messageForm.isChanged,
    mayLeave: () => leaveUnsaved(messageForm.isChanged, 'Leave without sending ?', `Not sent: Message to ${one.name}`),
    view: () => html`
      <section class="card">
        <h2>${account.organisationName}</h2>
        <header>${avatar(one.name, one.photo && previewAddress(one.photo))}<b>${one.name}</b>
          <button class="quiet" @click=${() => print()}>Print</button>${dial(one.name, card?.phone)}${dial(`${one.name}, Alt No.`, card?.other ?? undefined)}</header>
        ${facts({ 'User id': one.id, ...factsOf(reply) })}
      </section>
      ${isStudent ? '' : messageSection(one)}`,
  });
}
/** The form with which staff write to the person of a card. Students can't write to single people. */
const messageSection = (one: Fellow) => html`
  <div class="form">${messageForm.fields()}
    <div class="answers">
      ${maySendSms ? html`<button class="main soft" @click=${() => send(text => sms.send({ key: one.key, text }, messageForm))}>SMS</button>` : ''}
      <button class="main" @click=${() => send(text => writeTo(one, text, messageForm))}>Chat</button></div></div>`;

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
  // Students of a coaching institute have no registration number.
  ...(more.registration && { 'Registration ID': more.registration }),
  Gender: genderName(more.gender),
  'Blood Group': more.bloodGroup,
  'Date of Birth': dateText(more.birth),
  'Father Name': more.father,
  'Mother Name': more.mother,
});
