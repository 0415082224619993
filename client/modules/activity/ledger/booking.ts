/** Books earnings and expenses of the branch, apart from students' fees: those are booked in `fees/counter.ts`. */
import { html } from 'lit-html';
import { money, text } from '../../../../contract/rules.ts';
import { ledgerService } from '../../../../contract/services/ledger.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { keypad, quickTexts } from '../../../kit/keypad.ts';
import { texts } from '../../../kit/messages.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { tabBar } from '../../../kit/tabs.ts';
import { moneyDay, renewDay, sumProblem, wayOfPaying } from '../fees/way-of-paying.ts';
import { type BookingType, bookingTypes, nameOfType, typeNames } from './ledger.ts';

const server = serviceOf(ledgerService);

/** The remarks that can be filled in with one tap. */
const quickNotes = {
  // Offices know the remark "Comission" by this spelling.
  earning: ['Project', 'Consultation', 'Notes', 'Fee Dues', 'Comission', 'Books', 'Certificate'],
  expense: [
    'Food',
    'Stationery',
    'Printing',
    'Travel',
    'Electricity',
    'Internet',
    'Mobile Bill',
    'Rent',
    'Salary',
    'Online Services',
    'Marketing',
    'Repair',
  ],
};

function createTab(type: BookingType) {
  const form = createForm([
    wayOfPaying,
    moneyDay,
    { name: 'amount', label: 'Amount', kind: 'amount', rule: money(1, 12), check: sumProblem },
    { name: 'note', label: 'Remark', rule: text(1, 50) },
  ]);
  form.openDraft(`finance ${typeNames[type]}`);
  const screen = formScreen({
    title: 'Finance',
    form,
    keepsDraft: true,
    belowFields: () =>
      html`<div class="pad-and-texts">${keypad(form, 'amount')}${quickTexts(form, 'note', quickNotes[type])}</div>`,
    save: booking => ask(server.addBooking({ ...booking, type }, form), { successText: texts.added }),
  });
  return { form, screen };
}
const tabs = { earning: createTab('earning'), expense: createTab('expense') };
const state = store({ type: 'earning' as BookingType });
const currentScreen = () => tabs[state.type].screen;

function openTab(type: BookingType) {
  state.type = type;
}

/** One screen with two tabs. Each tab has a form of its own, which keeps its texts while the other tab is open. */
const finance: Screen = {
  ...tabs.earning.screen,
  actions: () => currentScreen().actions!(),
  refresh() {
    for (const { form } of Object.values(tabs)) renewDay(form);
  },
  view: () => html`${tabBar(bookingTypes, state.type, openTab, nameOfType)}${currentScreen().view()}`,
};
export function addBooking() {
  // The screen always opens with today's date, even if an unsaved booking had another one.
  for (const { form } of Object.values(tabs)) form.fill({ day: schoolDay() });
  go(finance);
}
