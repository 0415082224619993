/** Students apply for leave here and see their earlier applications. Staff see the applications of a student. */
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
import { go } from '../../../kit/screens.ts';
import type { Student } from '../people/student.ts';

const ownLeave = serviceOf(leaveService);
const studentLeave = serviceOf(studentLeaveService);

interface Application {
  /** The first and the last day as one text, which `readLeaveDays` splits. */
  days: string;
  reason: string;
}
const applications = createReading<readonly Application[]>();

const periodText = ({ days }: Application) =>
  readLeaveDays(days)
    .map(day => dateText(day, 'dd Mmm yyyy'))
    .join(' to ');
const columns = {
  Days: periodText,
  Reason: ({ reason }: Application) => reason,
};
const applicationRow = (application: Application) =>
  html`<li class="card"><b>${periodText(application)}</b><p>${application.reason}</p></li>`;
const applicationList = () =>
  applications.view(rows =>
    listOf(rows, applicationRow, {
      label: 'Previous Applications',
      cssClass: 'applications',
      icon: 'calendar',
      table: WEB && { columns },
      whenEmpty: { text: 'No applications yet' },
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
form.openDraft('leave');
const ownScreen = formScreen({
  title: 'Leave Application',
  subtitle: nameAndClass,
  form,
  buttonLabel: 'Apply',
  keepsDraft: true,
  save: ({ from, to, reason }) =>
    ask(ownLeave.addLeave({ from, to, reason }, form), { successText: 'Sent Successfully' }),
  listBelow: () => html`<h2>Previous Applications</h2>${applicationList()}`,
});
export async function showOwnLeave() {
  if (await applications.open(async () => (await ask(ownLeave.leaves(), { coversPage: true }))?.leaves)) go(ownScreen);
}

/** Shows the applications of a student to the staff. */
export async function showLeave({ name, key }: Student) {
  const read = async () => (await ask(studentLeave.leaves({ student: key }), { coversPage: true }))?.leaves;
  if (!(await applications.open(read))) return;
  go({ title: 'Leave Application', subtitle: name, hidesMenu: true, view: applicationList });
}
