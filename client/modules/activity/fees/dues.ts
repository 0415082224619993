/** Lists the students who owe fees. The office can receive their fees here, and remind one student or all. */
import './fees.css';
import { html } from 'lit-html';
import { duesService, type LineType, type Owing } from '../../../../contract/services/fees.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { amount } from '../../../kit/amounts.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText } from '../../../kit/dates.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { say } from '../../../kit/messages.ts';
import { studentCount } from '../../../kit/people.ts';
import { oneLine, recordTable, wideText } from '../../../kit/record-table.ts';
import { createRecords, dial, recordRow } from '../../../kit/records.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { may } from '../institute.ts';
import { channel } from '../messages/channel.ts';
import { bookFee } from './booking.ts';
import { receiveFee } from './counter.ts';

const server = serviceOf(duesService);
const debtors = createRecords<Owing>();

/**
 * The type of each charge or credit, as people read it. The last two are for the balance that earlier receipts left
 * open.
 */
const typeTexts: Record<LineType, string> = {
  credit: 'Credit',
  debit: 'Debit',
  paidBefore: 'Credit',
  owedBefore: 'Debit',
};
/** Lists the charges and credits that make up what a student owes. */
async function showLines({ id, name }: Owing) {
  const reply = await ask(server.duesLines({ student: id }), { coversPage: true });
  if (!reply) return;
  go({
    title: name,
    view: () =>
      recordTable(reply.lines, {
        'Component Name': line => line.name,
        Date: ({ day }) => oneLine(dateText(day, 'dd-Mmm-yy') || '–'),
        Amount: line => amount(line.amount),
        Type: ({ type }) => typeTexts[type],
      }),
  });
}

/** Opens the screen on which a fee is received. Colleagues who may not receive fees see what the student owes for. */
function openStudent(student: Owing) {
  debtors.markOpened(student);
  const { name, key, classId, place, placeName } = student;
  if (!may('addFee')) return showLines(student);
  if (isSchool) return receiveFee({ name, key, place, classId, placeLabel: placeName });
  // The screen for coaching students can also book charges and discounts.
  return bookFee(student, { id: place ?? '', classId: classId ?? '', name: placeName });
}

const notifiedText = (unreached: number | null) =>
  unreached
    ? `Notified, but ${studentCount(unreached)} can't open the app any more. Please send an SMS.`
    : 'Notified Successfully';
function remind(students: readonly Owing[]) {
  const form = createForm([channel]);
  debtors.markOpened(students.length === 1 ? students[0] : undefined);
  go(
    formScreen({
      title: 'Notify',
      form,
      buttonLabel: 'Send',
      closesAfterSave: true,
      keepsDraft: true,
      belowFields: () =>
        html`<p>${students.length === 1 ? `To ${students[0]!.name}` : `To ${students.length} students`}</p>`,
      async save(values) {
        const reply = await ask(
          // The server ignores the balances and names, and reads its own.
          server.remind({
            students: students.map(({ id }) => id),
            balances: students.map(({ balance }) => balance),
            names: students.map(({ name }) => name),
            sms: values.channel === 'sms',
          }),
        );
        if (reply) say(notifiedText(reply.unreached), 'good');
        return reply;
      },
    }),
  );
}

const rowButtons = (student: Owing) =>
  html`${dial(student.name, student.phones.split(',')[0])}
    <button class="quiet" aria-label="Notify ${student.name}" @click=${() => remind([student])}>Notify</button>`;
const columns = {
  Name: ({ name }: Owing) => name,
  [isSchool ? 'Class' : 'Batch']: ({ placeName }: Owing) => wideText(placeName),
  Phone: ({ phones }: Owing) => phones.split(',').filter(Boolean).join(', '),
  Dues: ({ balance }: Owing) => html`<b class="figure">${amount(balance)}</b>`,
  '': rowButtons,
};
const dues: Screen = {
  title: 'Dues',
  cssClass: 'fees',
  staysBeside: true,
  actions: () => [{ label: 'To All', run: () => remind(debtors.rows) }],
  /** A student may have paid since the list was loaded. */
  refresh: () => debtors.refresh(),
  view: () =>
    debtors.view(
      student =>
        recordRow({
          title: student.name,
          note: student.placeName,
          // A row is marked only in a wide window, while the student's screen is open beside the list.
          isMarked: debtors.isOpenBeside(student),
          afterTitle: html`<b class="figure">${amount(student.balance)}</b>${rowButtons(student)}`,
          open: () => openStudent(student),
        }),
      {
        label: 'Dues',
        icon: 'money',
        whenEmpty: { text: 'Nobody owes fees' },
        table: WEB && { columns, open: openStudent },
      },
    ),
};
export async function showDues() {
  if (await debtors.load(async () => (await ask(server.dues(), { coversPage: true }))?.students)) go(dues);
}
