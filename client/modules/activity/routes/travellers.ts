/** The students who travel on a route, and messages to them. */
import { html } from 'lit-html';
import { text } from '../../../../contract/rules.ts';
import { type Route, routeService, type Traveller } from '../../../../contract/services/routes.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { icon } from '../../../kit/icons.ts';
import { texts } from '../../../kit/messages.ts';
import { createPeopleSheet } from '../../../kit/people-sheet.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { askSure, go } from '../../../kit/screens.ts';
import { channel } from '../messages/channel.ts';
import { recipientsText } from '../messages/sms.ts';

const server = serviceOf(routeService);

/** Opens the form for a message. A text that wasn't sent is shown again only for the same route. */
function writeMessage(route: string, recipients: readonly Traveller[]) {
  const form = createForm([
    channel,
    { name: 'text', label: 'Message', kind: 'area', placeholder: 'Type your message here ...', rule: text(1, 1000) },
  ]);
  form.openDraft(`route ${route}`);
  go(
    formScreen({
      title: 'SMS',
      subtitle: recipientsText(recipients),
      form,
      buttonLabel: 'Send',
      belowFields: () =>
        html`<p role="status">${form.values.text ? `${form.values.text.length} Character(s)` : '0 characters'}</p>`,
      save: values =>
        ask(server.send({ ...values, students: recipients.map(({ student }) => student) }, form), {
          successText: 'Sent Successfully',
        }),
    }),
  );
}

/** Lists the students who travel on a route. */
export async function showTravellers({ id: route }: Route) {
  const travellers = createRecords<Traveller>();
  async function remove(traveller: Traveller) {
    if (!(await askSure(`Remove: ${traveller.name}`))) return;
    // `traveller.id` is the id of the student's entry on the route. The id of the student is `traveller.student`.
    const call = server.removeTraveller({ traveller: traveller.id });
    if (await ask(call, { successText: texts.deleted })) travellers.remove(traveller);
  }
  const loadTravellers = async () => (await ask(server.travellers({ route }), { coversPage: true }))?.travellers;
  if (!(await travellers.load(loadTravellers))) return;
  go({
    title: 'Travellers',
    hidesMenu: true,
    actions: () =>
      travellers.rows.length ? [{ label: 'Send SMS', run: () => writeMessage(route, travellers.rows) }] : [],
    view: () =>
      travellers.view(
        traveller =>
          recordRow({
            title: `${traveller.name} (${traveller.place})`,
            afterTitle: html`<button class="tool" aria-label="Remove ${traveller.name}" @click=${() => remove(traveller)}>${icon('close')}</button>`,
          }),
        {
          label: 'Travellers',
          icon: 'people',
          whenEmpty: { text: 'No Participants', hint: 'Add students from the route’s options.' },
        },
      ),
  });
}

/** Lets somebody choose a class, and then the students of this class who travel on the route. */
export async function chooseTravellers({ id: route }: Route) {
  const reply = await ask(server.places(), { coversPage: true });
  if (!reply) return;
  const { places } = reply;
  go({
    // The server sends the heading with each place.
    title: places[0]?.title ?? 'Select Class',
    cssClass: 'choosing',
    hidesMenu: true,
    view: () =>
      html`<ul class="list" aria-label="Classes">${places.map(
        ({ id, name }) => html`<li><button class="row" @click=${() => chooseStudents(route, id)}>
        <span class="text"><b>${name}</b></span>${icon('next')}</button></li>`,
      )}</ul>`,
  });
}
async function chooseStudents(route: string, place: string) {
  const reply = await ask(server.students({ route, place }), { coversPage: true });
  if (!reply) return;
  // Each student has the box "Bus", which is ticked for those who travel on the route.
  const sheet = createPeopleSheet({ travels: 'Bus' });
  sheet.fill(reply.students.map(({ id, name, travellerId }) => ({ id, name, ticks: { travels: !!travellerId } })));
  const save = async () => {
    const { rows = [] } = sheet.state;
    const students = rows.filter(({ ticks }) => ticks.travels).map(({ id }) => id);
    const changedIds = sheet.changedRows().map(({ id }) => id);
    // If the reply is lost, the next save sends these students again.
    sheet.markUnconfirmed();
    // Without `changedIds`, the server would save the whole list and undo what a colleague has changed meanwhile.
    const call = server.chooseTravellers({ route, students, place, changedIds: changedIds.join() || 'none' });
    if (await ask(call, { successText: texts.saved })) sheet.markSaved(rows);
  };
  go({
    title: 'Select Students',
    hidesMenu: true,
    actions: () => [{ label: 'Save', run: save }],
    hasUnsaved: sheet.isChanged,
    view: () => sheet.view(),
  });
}
