/** Shows how many students of each section use the app, and sends reminders to students who don't use it. */
import { html } from 'lit-html';
import { text } from '../../../../contract/rules.ts';
import type { RowOf } from '../../../../contract/service.ts';
import { allPlaces, loginService, periods } from '../../../../contract/services/logins.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { icon } from '../../../kit/icons.ts';
import { listOf } from '../../../kit/list.ts';
import { figure } from '../../../kit/record-table.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { optionsFromLabels } from '../../../kit/select.ts';
import { tabBar } from '../../../kit/tabs.ts';
import { noClasses } from '../classes/choosing.ts';

const server = serviceOf(loginService);
type Student = RowOf<typeof loginService, 'logins', 'rows'>;
interface Section {
  key: string;
  name: string;
  students: number;
  /** How many of the students have signed in during the period. */
  active: number;
}

type Period = keyof typeof periods;
/** The screen opens with the last 15 days. */
const firstPeriod: Period = '15';
const state = store({
  period: firstPeriod as Period,
  sections: [] as Section[],
});

/**
 * With `allPlaces` as `place` there is a row for each section. With the key of a section there is a row for each of its
 * students who has not signed in during the period, with the day of the last visit in `idOrLastVisit`.
 */
const loadRows = async (place: string, period: Period) =>
  (await ask(server.logins({ place, period }), { coversPage: true }))?.rows;
async function loadPeriod(period: Period) {
  const rows = await loadRows(allPlaces, period);
  if (!rows) return false;
  state.period = period;
  state.sections = rows.map(({ class: className, name, key, students, active }) => ({
    key: key!,
    name: [className, name].filter(Boolean).join(' - '),
    students: students ?? 0,
    active: active ?? 0,
  }));
  return true;
}
const total = (sections: readonly Section[], field: 'students' | 'active') =>
  sections.reduce((sum, section) => sum + section[field], 0);
function loginShare(active: number, students: number) {
  const percentage = students ? (100 * active) / students : 0;
  return html`<p class="section ${percentage < 50 ? 'is-bad' : ''}">Login Percentage - ${
    students ? percentage.toFixed(2) : 0
  }% (${active}/${students})</p>`;
}

const form = createForm([
  { name: 'text', label: 'Message', kind: 'area', placeholder: 'Type your message here ...', rule: text(1, 1000) },
  {
    name: 'channel',
    label: 'Send as',
    kind: 'choice',
    initialValue: 'smsAndMail',
    keptAfterSave: true,
    options: optionsFromLabels({ smsAndMail: 'SMS + Mail', mail: 'Mail' }),
    oldDraftValues: { Y: 'smsAndMail', N: 'mail' },
  },
]);
function remind(sections: readonly Section[]) {
  const { period } = state;
  form.openDraft('login reminder');
  go(
    formScreen({
      title: 'Compose Notification',
      form,
      buttonLabel: 'Send',
      // Like the values of a stored record, the message stays in the form after it was sent.
      editsRecord: true,
      belowFields: () => html`
        <p role="status">${form.values.text ? `${form.values.text.length} Character(s)` : '0 character'}</p>
        <p>Only students who have not signed in get it:</p>
        <ul class="choices" aria-label="To">${sections.map(({ name }) => html`<li class="tag">${name}</li>`)}</ul>`,
      save({ text, channel }) {
        const places = sections.map(({ key }) => key);
        const call = server.remind({ places, period, text, sms: channel === 'smsAndMail' }, form);
        return ask(call, { successText: 'Notified Successfully' });
      },
    }),
  );
}
const notifyButton = (sections: readonly Section[]) => ({
  label: 'Notify',
  icon: 'bell' as const,
  run: () => remind(sections),
});

function studentRow({ name, idOrLastVisit: lastVisit }: Student) {
  const visitText = lastVisit ? `Last Login ${dateText(lastVisit)}` : 'Never signed in';
  return html`<li class="row"><span class="text"><b>${name}</b> <small>${visitText}</small></span></li>`;
}
/** Opens the list of a section's students who have not signed in during the period. */
async function openSection(section: Section) {
  const { key, name, students } = section;
  const notSignedIn = await loadRows(key, state.period);
  if (!notSignedIn) return;
  const emptyText = students ? 'They have all signed in' : 'No students yet';
  go({
    title: name,
    actions: () => [notifyButton([section])],
    view: () => html`${loginShare(students - notSignedIn.length, students)}
      ${listOf(notSignedIn, studentRow, { label: 'Students', icon: 'present', whenEmpty: { text: emptyText } })}`,
  });
}

const sectionRow = (section: Section) => html`<li><button class="row" @click=${() => openSection(section)}>
  <span class="text"><b>${section.name}</b><small>${section.active} of ${section.students} logged in</small></span>
  ${icon('next')}</button></li>`;
const columns = {
  Class: ({ name }: Section) => name,
  Students: ({ students }: Section) => figure(students),
  'Logged in': ({ active }: Section) => figure(active),
};
const screen: Screen = {
  title: 'Class',
  actions: () => [notifyButton(state.sections)],
  view() {
    const { period, sections } = state;
    return html`${tabBar(Object.keys(periods) as Period[], period, loadPeriod, tab => periods[tab])}
      ${loginShare(total(sections, 'active'), total(sections, 'students'))}
      ${listOf(sections, sectionRow, {
        label: 'Sections',
        icon: 'people',
        table: WEB && { columns, open: openSection },
        whenEmpty: noClasses(),
      })}`;
  },
};
export async function showLogins() {
  if (await loadPeriod(firstPeriod)) go(screen);
}
