/** The routes of the school buses: each with its bus, its driver and its travellers. */
import { html } from 'lit-html';
import { mobile, personName, text } from '../../../../contract/rules.ts';
import { type Route, routeService } from '../../../../contract/services/routes.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { icon } from '../../../kit/icons.ts';
import { texts } from '../../../kit/messages.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { go, optionsButton, type Screen, showMenu } from '../../../kit/screens.ts';
import { chooseTravellers, showTravellers } from './travellers.ts';

const server = serviceOf(routeService);

const routes = createRecords<Route>();
const loadRoutes = async () => (await ask(server.routes(), { coversPage: true }))?.routes;

const createRouteForm = () =>
  createForm([
    { name: 'name', label: 'Route Name', rule: text(1, 200) },
    { name: 'bus', label: 'Bus no.', kind: 'number', rule: text(1, 50) },
    { name: 'registration', label: 'Bus Reg. no.', rule: text(1, 50) },
    { name: 'busPhone', label: 'Bus Ph. Number', kind: 'phone', rule: mobile(10, 10) },
    { name: 'driver', label: 'Driver Name', kind: 'name', rule: personName(1, 50) },
    { name: 'driverPhone', label: 'Driver Number', kind: 'phone', rule: mobile(10, 10) },
  ]);
const title = 'Add / Edit Route';
const newRoute = createRouteForm();
newRoute.openDraft('route new');
const addScreen = formScreen({
  title,
  form: newRoute,
  async save(route, form) {
    const added = await ask(server.addRoute(route, form), { successText: texts.saved });
    if (added) routes.add({ ...route, id: String(added.id), travellers: 0 });
    return added;
  },
});
function editRoute(route: Route) {
  const { id, travellers: _, ...storedValues } = route;
  const form = createRouteForm();
  form.openDraft(`route ${id} details`, storedValues);
  go(
    formScreen({
      title,
      form,
      closesAfterSave: true,
      save: values => routes.save(route, values, server.changeRoute({ ...values, route: id, changed: form.changed() })),
    }),
  );
}
async function deleteRoute({ id }: Route) {
  if (await ask(server.deleteRoute({ route: id }), { successText: texts.deleted })) routes.remove({ id });
}
/** "Track" shows the driver, whom people can call to ask where the bus is. */
const showDriver = ({ name, driver, registration, driverPhone }: Route) =>
  go({
    title: name,
    hidesMenu: true,
    view: () => html`<div class="nothing">${icon('phone')}<b>${driver}</b><p>${registration}</p>
      <a class="main soft" href="tel:${driverPhone}">Call Now</a></div>`,
  });

const routeButtons = (route: Route) =>
  html`<button class="quiet" aria-label="Track ${route.name}" @click=${() => showDriver(route)}>Track</button>
    ${optionsButton(route.name, () =>
      showMenu(
        [
          { label: 'Edit', run: () => editRoute(route) },
          { label: 'Add Student', run: () => chooseTravellers(route) },
          { label: 'Delete', danger: true, confirm: 'Are you sure ?', run: () => deleteRoute(route) },
        ],
        route.name,
      ),
    )}`;
const columns = {
  Route: ({ name }: Route) => name,
  Travellers: ({ travellers }: Route) => travellers,
  Bus: ({ bus }: Route) => bus,
  Driver: ({ driver }: Route) => driver,
  Phone: ({ driverPhone }: Route) => driverPhone,
  '': routeButtons,
};
const routeRow = (route: Route) =>
  recordRow({
    title: route.name,
    note: `${route.travellers} Travellers`,
    open: () => showTravellers(route),
    afterTitle: routeButtons(route),
  });
const screen: Screen = {
  title: 'Vehicle Tracking',
  hidesMenu: true,
  actions: () => [{ label: 'Add Route', icon: 'plus', run: () => go(addScreen) }],
  /** The numbers of travellers change when students are added to a route or removed from it. */
  refresh: () => routes.refresh(),
  view: () =>
    routes.view(routeRow, {
      label: 'Routes',
      icon: 'place',
      table: WEB && { columns, open: showTravellers },
      whenEmpty: { text: 'No route yet', action: { label: 'Add the first', run: () => go(addScreen) } },
    }),
};
export async function showRoutes() {
  if (await routes.load(loadRoutes)) go(screen);
}
