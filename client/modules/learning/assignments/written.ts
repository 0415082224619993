/** The assignments that teachers have handed out: the running ones, and those of a month that are over. */
import { html } from 'lit-html';
import { commonCodes } from '../../../../contract/codes.ts';
import type { AssignmentRow } from '../../../../contract/services/assignments.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { filterSelect, namesToFilter } from '../../../kit/filter.ts';
import { icon } from '../../../kit/icons.ts';
import { monthOf, periodBar } from '../../../kit/period.ts';
import { oneLine } from '../../../kit/record-table.ts';
import { createRecords } from '../../../kit/records.ts';
import { go, optionsButton, type Screen, showConfirm, showMenu } from '../../../kit/screens.ts';
import { tabBar } from '../../../kit/tabs.ts';
import { loadStats, stats } from '../home/stats.ts';
import { staffMonths } from '../months.ts';
import { managesCourses } from '../rights.ts';
import { factsView, service, shortDay, titleOf } from './assignment.ts';
import { changeAssignment, handOut } from './form.ts';
import { openReviews } from './review.ts';

const tabs = ['Active', 'Inactive'] as const;
type Tab = (typeof tabs)[number];
/** The list can be filtered by a section, batch or class, such as "7-B", or by the day of handing out, not by both. */
const noFilters = { place: '', givenOn: '' };
const state = store({ tab: 'Active' as Tab, month: monthOf(schoolDay()), ...noFilters });
const records = createRecords<AssignmentRow>();

function load(change: Partial<Pick<typeof state, 'tab' | 'month'>>) {
  Object.assign(state, noFilters, change);
  const { tab } = state;
  const month = tab === 'Active' ? '' : state.month.from;
  const listName = `${tab} ${month}`;
  return records.load(async () => {
    const call = service.assignments({ kind: tab === 'Active' ? 'running' : 'over', month });
    return (await ask(call, { coversPage: true }))?.assignments;
  }, listName);
}
/**
 * Loads the same assignments again after one may have been added, which a filter could hide. If that fails, the old ones
 * stay on view.
 */
function refresh() {
  Object.assign(state, noFilters);
  return records.refresh();
}
/** Opens the tab and month that list the assignments due on a day. */
const showDue = (due: string) => load(due < schoolDay() ? { tab: 'Inactive', month: monthOf(due) } : { tab: 'Active' });

const dayGiven = ({ created }: AssignmentRow) => created.slice(0, 10);
const isShown = (row: AssignmentRow) =>
  (!state.place || row.place === state.place) && (!state.givenOn || dayGiven(row) === state.givenOn);

/** Warns when students have already submitted answers: those are deleted with the assignment. */
function deletionQuestion({ submitted }: AssignmentRow) {
  // `submitted` is "3/12": three of twelve students.
  const answers = Number.parseInt(submitted, 10);
  return answers ? `Are you sure ? What was handed in is lost: ${submitted}.` : 'Are you sure ?';
}
/** Deletes an assignment. If answers have come in since the person was asked, the person is asked once more. */
async function remove(row: AssignmentRow) {
  const askAgain = async () => {
    await records.refresh();
    const newer = records.rows.find(({ id }) => id === row.id);
    if (newer && (await showConfirm(deletionQuestion(newer), { about: `Delete: ${titleOf(newer)}`, danger: true })))
      await remove(newer);
  };
  const call = service.deleteAssignment({ assignment: row.key, seen: row.submitted });
  if (!(await ask(call, { onErrorCode: { [commonCodes.changedMeanwhile]: askAgain } }))) return;
  records.remove(row);
  // That may have been the last assignment of the chosen class or day.
  if (!records.rows.some(isShown)) Object.assign(state, noFilters);
}
const showOptions = (row: AssignmentRow) =>
  showMenu(
    [
      { label: 'Edit', run: () => changeAssignment(row, showDue) },
      {
        label: 'Delete',
        danger: true,
        confirm: deletionQuestion(row),
        run: () => remove(row),
      },
    ],
    titleOf(row),
  );
/** The heading with the day, above the first assignment of each day. A filtered list has no such headings. */
function dayLine(assignment: AssignmentRow) {
  if (state.place || state.givenOn) return '';
  const rows = records.rows;
  const previous = rows[rows.indexOf(assignment) - 1];
  const isFirstOfDay = !previous || dayGiven(previous) !== dayGiven(assignment);
  return isFirstOfDay ? html`<li class="day">${shortDay(assignment.created)}</li>` : '';
}
const open = (assignment: AssignmentRow) => openReviews(assignment, newest => records.change(newest, newest));
const optionsOf = (assignment: AssignmentRow) =>
  assignment.mayChange ? optionsButton(assignment.title, () => showOptions(assignment)) : '';
const assignmentRow = (assignment: AssignmentRow) => html`${dayLine(assignment)}
  <li class="record">
    <button class="row" @click=${() => open(assignment)}><span class="text">
      <b>${titleOf(assignment)}</b>
      <small class="dates"><span>Created : ${shortDay(assignment.created)}</span>
        <span>Submit by : ${shortDay(assignment.due)}</span></small>
      ${factsView(assignment)}</span>${icon('next')}</button>
    ${optionsOf(assignment)}</li>`;
const columns = {
  Assignment: titleOf,
  Class: ({ place }: AssignmentRow) => place,
  Created: ({ created }: AssignmentRow) => oneLine(shortDay(created)),
  'Submit by': ({ due }: AssignmentRow) => oneLine(shortDay(due)),
  Submitted: ({ submitted }: AssignmentRow) => submitted,
  Reviewed: ({ reviewed }: AssignmentRow) => reviewed,
  // Staff who don't manage all courses see only their own assignments.
  By: ({ author }: AssignmentRow) => (managesCourses() ? author : ''),
  '': optionsOf,
};

function filters() {
  const rows = records.rows;
  const places = namesToFilter(rows.map(({ place }) => place));
  const days = new Map(rows.map(row => [dayGiven(row), dateText(row.created)]));
  // Each filter offers the classes or days of the whole list, so a choice in one filter clears the other.
  return html`<div class="narrows">
    ${filterSelect('Class', places, state.place, place => Object.assign(state, { place, givenOn: '' }))}
    ${filterSelect('Date', days, state.givenOn, givenOn => Object.assign(state, { place: '', givenOn }))}</div>`;
}
/** The text of an empty list, as on the first day of a month. It says how many assignments other months have. */
function noneInMonth() {
  const [counts] = stats.reply?.assignments ?? [];
  // This month has none, so all assignments that are over are in other months.
  const inOtherMonths = counts ? counts.total - counts.active : 0;
  const text = 'No assignments ended in this month';
  return { text: inOtherMonths ? `${text}, ${inOtherMonths} in others` : text };
}
const handOutAction = { label: 'Assign Assignment', run: () => handOut(refresh, showDue) };
const noneRunning = { text: 'No assignments are running', action: handOutAction };
const list: Screen = {
  title: 'Assignment',
  cssClass: 'assignments',
  actions: () => [{ ...handOutAction, icon: 'plus' }],
  view: () => html`
    ${tabBar(tabs, state.tab, tab => load({ tab, month: monthOf(schoolDay()) }))}
    ${state.tab === 'Active' ? '' : periodBar(state.month, month => load({ month }), staffMonths())}
    ${filters()}
    ${records.view(assignmentRow, {
      label: 'Assignments',
      icon: 'pen',
      only: isShown,
      table: WEB && { columns, open },
      whenEmpty: state.tab === 'Active' ? noneRunning : noneInMonth(),
    })}`,
  afterLeaving: () => {
    void loadStats();
  },
};
export function showWritten() {
  go(list);
  return load({ tab: 'Active' });
}
