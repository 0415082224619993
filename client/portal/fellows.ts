/**
 * The portal's lists of colleagues, teachers and classmates, and the card of each person, which can be printed. Staff
 * can also write to the person from the card.
 */
import { html } from 'lit-html';
import { holds } from '../../contract/rights.ts';
import { text } from '../../contract/rules.ts';
import type { ReplyOf } from '../../contract/service.ts';
import { type Fellow, type FellowCard, fellowSms, portalPeopleService } from '../../contract/services/portal.ts';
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
import type { Call } from '../remote/client.ts';

const server = serviceOf(portalPeopleService);
const sms = serviceOf(fellowSms);

type CardReply = ReplyOf<typeof portalPeopleService, 'card'>;
/** The town that belongs to the postcode of a card. */
type Town = Record<'city' | 'state' | 'country', string>;

const fellows = createRecords<Fellow>();
const state = store({ search: '' });

const fellowRow = (fellow: Fellow) =>
  recordRow({
    title: fellow.name,
    note: fellow.teaches ?? undefined,
    beforeTitle: avatar(fellow.name, fellow.photo && previewAddress(fellow.photo)),
    open: () => showCard(fellow),
  });

export async function showFellows(title: string, read: () => ReturnType<typeof server.staff>) {
  state.search = '';
  const readPeople = async () => (await ask(read(), { coversPage: true }))?.people;
  const hasLoaded = await fellows.load(readPeople);
  if (!hasLoaded) return;
  go({
    title,
    hidesMenu: true,
    view: () => html`
      ${searchBox(`Search ${title}`, state.search, text => {
        state.search = text;
      })}
      ${fellows.view(fellowRow, {
        label: title,
        icon: 'people',
        only: ({ name }) => nameContains(name, state.search),
      })}`,
  });
}

const messageForm = createForm([{ name: 'text', label: 'Message', kind: 'area', rule: text(1, 1000) }]);
const maySendSms = holds(account, fellowSms.methods.send.right);

/** Sends the typed message. `sendText` makes the call that sends it, as SMS or in the chat. */
async function sendMessage(sendText: (text: string) => Call<unknown>) {
  if (!messageForm.isValid()) return;
  const sentValues = { ...messageForm.values };
  const reply = await ask(sendText(messageForm.read().text), { coversPage: true, successText: 'Sent Successfully' });
  // Empties the field, unless the person has typed something else since then.
  if (reply) messageForm.reset(sentValues);
}

/**
 * Staff read a colleague's whole record. Students read only the class of a classmate, and of a teacher only the role.
 */
function factsOf(reply: CardReply): Record<string, string | null> {
  const card = reply.cards[0];
  if (card) return { ...personFacts(card), ...townFacts(card, reply) };
  return reply.place ? { 'Class - Section': reply.place } : { Role: 'Teacher' };
}
async function showCard(fellow: Fellow) {
  const reply = await ask(server.card({ fellow: fellow.key }), { coversPage: true });
  if (!reply) return;
  /** Undefined for students, see `factsOf`. */
  const card = reply.cards[0];
  const dialButtons = [dial(fellow.name, card?.phone), dial(`${fellow.name}, Alt No.`, card?.other ?? undefined)];
  messageForm.reset();
  go({
    title: fellow.name,
    cssClass: 'fellow',
    hidesMenu: true,
    hasUnsaved: messageForm.isChanged,
    mayLeave: () =>
      leaveUnsaved(messageForm.isChanged, 'Leave without sending ?', `Not sent: Message to ${fellow.name}`),
    view: () => html`
      <section class="card">
        <h2>${account.organisationName}</h2>
        <header>${avatar(fellow.name, fellow.photo && previewAddress(fellow.photo))}<b>${fellow.name}</b>
          <button class="quiet" @click=${() => print()}>Print</button>${dialButtons}</header>
        ${facts({ 'User id': fellow.id, ...factsOf(reply) })}
      </section>
      ${isStudent ? '' : messageSection(fellow)}`,
  });
}
/** The form with which staff write to the person of a card. Students can't write to single people. */
function messageSection(fellow: Fellow) {
  const sendSms = () => sendMessage(text => sms.send({ colleague: fellow.key, text }, messageForm));
  const sendInChat = () => sendMessage(text => writeTo(fellow, text, messageForm));
  return html`
  <div class="form">${messageForm.fields()}
    <div class="answers">
      ${maySendSms ? html`<button class="main soft" @click=${sendSms}>SMS</button>` : ''}
      <button class="main" @click=${sendInChat}>Chat</button></div></div>`;
}

export const townFacts = ({ postcode }: Pick<FellowCard, 'postcode'>, { city, state, country }: Town) => ({
  'Pin code': postcode,
  City: city,
  State: state,
  Country: country,
});
export const personFacts = (person: FellowCard) => ({
  'Ph No.': person.phone,
  'Alt No.': person.other,
  Email: person.mail,
  Address: person.address,
  // Students of a coaching institute have no registration number.
  ...(person.registration ? { 'Registration ID': person.registration } : {}),
  Gender: genderName(person.gender),
  'Blood Group': person.bloodGroup,
  'Date of Birth': dateText(person.birth),
  'Father Name': person.father,
  'Mother Name': person.mother,
});
