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
import { accountIfSeveral, isStudent } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { noRows } from '../../../kit/no-rows.ts';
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
function showPanels(title: string, panels: readonly Panel[], emptyText: string) {
  const state = store({ open: undefined as Panel | undefined });
  const row = (panel: Panel) => {
    const isOpen = panel === state.open;
    return panelRow(panel, isOpen, () => {
      state.open = isOpen ? undefined : panel;
    });
  };
  go({
    title,
    // The results of two children look alike.
    subtitle: isStudent ? accountIfSeveral() : undefined,
    cssClass: 'results',
    view: () =>
      panels.length
        ? html`<ul class="list" aria-label=${title}>${panels.map(row)}</ul>`
        : noRows('ledger', { text: emptyText }),
  });
}

const showExams = (results: Results, { isOwn }: { isOwn: boolean }) =>
  showPanels(
    'Exam',
    results.exams.map(exam => panelOf(exam, results, isOwn)),
    'No Published Results',
  );
export async function showOwnResults() {
  const reply = await ask(serviceOf(resultService).results(), { coversPage: true });
  if (reply) showExams(reply, { isOwn: true });
}
export async function showResults({ key, place, classId }: Student) {
  const reply = await ask(serviceOf(memberResultService).results({ student: key, place, classId }), {
    coversPage: true,
  });
  if (reply) showExams(reply, { isOwn: false });
}

/** Shows a table for each meeting with parents (PTM): the subjects, with the student's ratings in four areas. */
function showMeetings({ areaNames, reports }: Reports) {
  const panels = reports.flatMap(({ title, subjects }): Panel[] => {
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
  showPanels('PTM', panels, 'No Published PTM Report');
}
export async function showOwnMeetings() {
  const reply = await ask(serviceOf(reportService).reports(), { coversPage: true });
  if (reply) showMeetings(reply);
}
export async function showStudentMeetings({ key, classId }: Student) {
  const reply = await ask(serviceOf(memberReportService).reports({ student: key, classId }), { coversPage: true });
  if (reply) showMeetings(reply);
}
