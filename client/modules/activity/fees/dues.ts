/** Who owes fees, for what, and reminding one of them or all. */
import './fees.css';
import { html } from 'lit-html';
import { duesService, type Owing } from '../../../../contract/services/fees.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { amount } from '../../../kit/amounts.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText } from '../../../kit/dates.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { kept, recordTable } from '../../../kit/record-table.ts';
import { createRecords, dial, recordRow } from '../../../kit/records.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { channel } from '../messages/channel.ts';

const server = serviceOf(duesService);
const owing = createRecords<Owing>();

const types: Record<string, string> = { C: 'Credit', D: 'Debit', N: 'Credit', P: 'Debit' };
async function showLines({ id, name }: Owing) {
  const reply = await ask(server.duesLines({ student: id }), { cover: true });
  if (!reply) return;
  go({
    title: name,
    view: () =>
      recordTable(reply.lines, {
        'Component Name': line => line.name,
        Date: ({ day }) => kept(dateText(day, 'dd-Mmm-yy') || '–'),
        Amount: line => amount(line.amount),
        Type: ({ type }) => types[type],
      }),
  });
}

let reminded: readonly Owing[] = [];
const form = createForm([channel]);
const reminder = formScreen({
  title: 'Notify',
  form,
  button: 'Send',
  closes: true,
  keeps: true,
  more: () => html`<p>${reminded.length === 1 ? `To ${reminded[0]!.name}` : `To ${reminded.length} students`}</p>`,
  save: values =>
    ask(
      server.remind({
        students: reminded.map(({ id }) => id),
        balances: reminded.map(({ balance }) => balance),
        names: reminded.map(({ name }) => name),
        sms: values.channel === 'S' ? 'Y' : 'N',
      }),
      { done: 'Notified Successfully' },
    ),
});
function remind(students: readonly Owing[]) {
  reminded = students;
  form.reset();
  go(reminder);
}

const tools = (student: Owing) =>
  html`${dial(student.name, student.phones.split(',')[0])}
    <button class="quiet" aria-label="Notify ${student.name}" @click=${() => remind([student])}>Notify</button>`;
const columns = {
  Name: ({ name }: Owing) => name,
  [isSchool ? 'Class' : 'Batch']: ({ place }: Owing) => place,
  Phone: ({ phones }: Owing) => phones.split(',').filter(Boolean).join(', '),
  Dues: ({ balance }: Owing) => html`<b class="figure">${amount(balance)}</b>`,
  '': tools,
};
const dues: Screen = {
  title: 'Dues',
  look: 'fees',
  stays: true,
  actions: () => [{ label: 'To All', run: () => remind(owing.rows) }],
  view: () =>
    owing.view(
      student =>
        recordRow({
          title: student.name,
          note: student.place,
          end: html`<b class="figure">${amount(student.balance)}</b>${tools(student)}`,
          // What makes up a coaching student's balance is shown where the fee is received.
          ...(isSchool && { open: () => showLines(student) }),
        }),
      {
        ...{ label: 'Dues', icon: 'money', none: { text: 'Nobody owes fees' } },
        table: WEB && { columns, open: isSchool ? showLines : undefined },
      },
    ),
};
export async function showDues() {
  if (await owing.load(async () => (await ask(server.dues(), { cover: true }))?.students)) go(dues);
}
