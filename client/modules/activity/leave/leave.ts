/** Leave: students apply for it and see what they applied for; staff see that of a student. */
import './leave.css';
import { html } from 'lit-html';
import { required, text } from '../../../../contract/rules.ts';
import { leaveService, readLeaveDays, studentLeaveService } from '../../../../contract/services/leave.ts';
import { serviceOf } from '../../../frame/server.ts';
import { nameAndClass } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText } from '../../../kit/dates.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { listOf } from '../../../kit/list.ts';
import { createReading } from '../../../kit/reading.ts';
import { go, type Screen } from '../../../kit/screens.ts';

const own = serviceOf(leaveService);
const students = serviceOf(studentLeaveService);

interface Application {
  /** As `readLeaveDays` takes them. */
  days: string;
  reason: string;
}
const applications = createReading<readonly Application[]>();

const period = ({ days }: Application) =>
  readLeaveDays(days)
    .map(day => dateText(day, 'dd Mmm yyyy'))
    .join(' to ');
const columns = {
  Days: period,
  Reason: ({ reason }: Application) => reason,
};
const applicationRow = (one: Application) => html`<li class="card"><b>${period(one)}</b><p>${one.reason}</p></li>`;
const list = () =>
  applications.view(all =>
    listOf(all, applicationRow, {
      label: 'Previous Applications',
      look: 'applications',
      icon: 'calendar',
      table: WEB && { columns },
      none: { text: 'No applications yet' },
    }),
  );

const form = createForm([
  { name: 'from', label: 'From', kind: 'date', rule: required },
  {
    name: 'to',
    label: 'To',
    kind: 'date',
    rule: required,
    check: (to, { from = '' }) => (to < from ? 'To date must be greater' : undefined),
  },
  { name: 'reason', label: 'Reason', kind: 'area', rule: text(1, 200), placeholder: 'Type your reason here...' },
]);
form.begin('leave');
const ownScreen = formScreen({
  title: 'Leave Application',
  purpose: nameAndClass,
  form,
  buttonLabel: 'Apply',
  keepsDraft: true,
  save: ({ from, to, reason }) => ask(own.addLeave({ from, to, reason }, form), { done: 'Sent Successfully' }),
  earlierEntries: () => html`<h2>Previous Applications</h2>${list()}`,
});
export async function showOwnLeave() {
  if (await applications.open(async () => (await ask(own.leaves(), { cover: true }))?.leaves)) go(ownScreen);
}

const studentScreen: Screen = { title: 'Leave Application', full: true, view: list };
export async function showLeave({ key }: { key: string }) {
  const read = async () => (await ask(students.leaves({ student: key }), { cover: true }))?.leaves;
  if (await applications.open(read)) go(studentScreen);
}
