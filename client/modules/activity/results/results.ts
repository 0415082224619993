/**
 * The published results of a student's exams, and the teachers' ratings for the meetings with parents. Students open
 * their own, staff those of any student.
 */
import './results.css';
import { html } from 'lit-html';
import { memberResultService, type Results, resultService } from '../../../../contract/services/marks.ts';
import {
  memberReportService,
  type Reports,
  readReportText,
  reportService,
} from '../../../../contract/services/ratings.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ownName } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { createReading } from '../../../kit/reading.ts';
import { go } from '../../../kit/screens.ts';
import type { Student } from '../people/student.ts';
import { type Panel, panelOf } from './grading.ts';

/** Lets a narrow phone break "1520/2000" after the "/", and not within one of the numbers. */
const breakable = (cell: string) => cell.split('/').map((part, index) => (index ? html`/<wbr>${part}` : part));
function table({ columns, rows, hasTotalRow, textsBelow = [] }: Panel) {
  return html`<div class="details">
    <table class="panel-table ${hasTotalRow ? 'summed' : ''}">
      <thead><tr>${columns.map(column => html`<th scope="col">${column}</th>`)}</tr></thead>
      <tbody>${rows.map(
        ([first, ...cells]) =>
          html`<tr><th scope="row">${first}</th>${cells.map(cell => html`<td>${breakable(cell)}</td>`)}</tr>`,
      )}</tbody></table>
    ${textsBelow.filter(Boolean).map(text => html`<p>${text}</p>`)}</div>`;
}
function panelRow(panel: Panel, isOpen: boolean, toggle: () => unknown) {
  const note = panel.note ? html`<span class="tag">${panel.note}</span>` : '';
  return html`<li>
    <button class="row" aria-expanded=${isOpen} @click=${toggle}><span class="text"><b>${panel.title}</b></span>${note}
      ${icon('down')}</button>
    ${isOpen ? table(panel) : ''}</li>`;
}
/**
 * Reads the panels and shows them, with the name of the student: the results of two children look alike. The class is not
 * named, because after a promotion these are still the results of the old one.
 */
async function showPanels(
  { title, student }: { title: string; student: string },
  emptyText: string,
  read: () => Promise<readonly Panel[] | undefined>,
) {
  // While teachers enter marks, parents come back to this screen to see what is new: the panels are then read again.
  const panels = createReading<readonly Panel[]>();
  if (!(await panels.open(read))) return;
  const state = store({ openTitle: '' });
  const row = (panel: Panel) => {
    const isOpen = panel.title === state.openTitle;
    return panelRow(panel, isOpen, () => {
      state.openTitle = isOpen ? '' : panel.title;
    });
  };
  go({
    title,
    subtitle: student,
    cssClass: 'results',
    view: () =>
      panels.view(list =>
        list.length
          ? html`<ul class="list" aria-label=${title}>${list.map(row)}</ul>`
          : noRows('ledger', { text: emptyText }),
      ),
  });
}

function showExams(student: string, read: () => Promise<Results | undefined>, isOwn: boolean) {
  return showPanels({ title: 'Exam', student }, 'No Published Results', async () => {
    const results = await read();
    return results?.exams.map(exam => panelOf(exam, results, isOwn));
  });
}
export function showOwnResults() {
  const read = () => ask(serviceOf(resultService).results(), { coversPage: true });
  return showExams(ownName, read, true);
}
export function showResults({ name, key, place, classId }: Student) {
  const read = () =>
    ask(serviceOf(memberResultService).results({ student: key, place, classId }), { coversPage: true });
  return showExams(name, read, false);
}

/** A table for each meeting with parents (PTM): the subjects, with the student's ratings in four areas. */
const meetingPanels = ({ areaNames, reports }: Reports) =>
  reports.flatMap(({ title, subjects }): Panel[] => {
    // A table needs the names of the areas as headings, and the meeting's name as its title.
    if (!areaNames || title === null) return [];
    const [first = '', second = '', third = '', fourth = ''] = areaNames.split(',');
    return [
      {
        title,
        columns: ['Subject', first, second, third, fourth],
        rows: readReportText(subjects).map(({ name, ratings }) => [name, ...ratings]),
      },
    ];
  });
function showMeetings(student: string, read: () => Promise<Reports | undefined>) {
  return showPanels({ title: 'PTM', student }, 'No Published PTM Report', async () => {
    const reply = await read();
    return reply && meetingPanels(reply);
  });
}
export const showOwnMeetings = () =>
  showMeetings(ownName, () => ask(serviceOf(reportService).reports(), { coversPage: true }));
export const showStudentMeetings = ({ name, key, classId }: Student) =>
  showMeetings(name, () =>
    ask(serviceOf(memberReportService).reports({ student: key, classId }), { coversPage: true }),
  );
