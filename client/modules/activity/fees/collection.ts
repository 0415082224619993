/** Lists the students of a class or batch with their balances, so that the office can receive a fee. */
import './fees.css';
import { html } from 'lit-html';
import { type Balance, duesService } from '../../../../contract/services/fees.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { amount } from '../../../kit/amounts.ts';
import { ask } from '../../../kit/ask.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { go } from '../../../kit/screens.ts';
import { choosePlace, type Place, placeName } from '../people/places.ts';
import { openProfile } from '../people/profile.ts';
import { bookFee } from './booking.ts';

const server = serviceOf(duesService);
const students = createRecords<Balance>();
const columns = {
  Name: ({ name }: Balance) => name,
  Balance: ({ balance }: Balance) => html`<b class="figure">${amount(balance)}</b>`,
};

/** Offers all places, also last year's classes and batches that are over: their students may still owe a fee. */
export const collectFees = () =>
  choosePlace(showBalances, { withLastYear: true, list: 'all', purpose: 'to receive a fee' });
async function showBalances(place: Place) {
  const readStudents = async () => (await ask(server.balances({ place: place.id }), { coversPage: true }))?.students;
  if (!(await students.load(readStudents))) return;
  const openStudent = (student: Balance) => {
    students.markOpened(student);
    const { id, classId } = place;
    if (!isSchool) return bookFee(student, { id, classId, name: placeName(place) });
    // The profile of a school's student has a button for receiving a fee.
    const { name, key } = student;
    return openProfile({ name, key, place: id, classId, placeLabel: placeName(place) });
  };
  go({
    title: placeName(place),
    subtitle: 'Who pays, and what each owes',
    cssClass: 'fees',
    /** A student may have paid since the list was loaded. */
    refresh: () => students.refresh(),
    view: () =>
      students.view(
        student =>
          recordRow({
            title: student.name,
            isMarked: students.isOpenedLast(student),
            afterTitle: html`<b class="figure">${amount(student.balance)}</b>`,
            open: () => openStudent(student),
          }),
        {
          label: 'Students',
          icon: 'people',
          table: WEB && { columns, open: openStudent },
          whenEmpty: { text: 'No students yet' },
        },
      ),
  });
}
