/** What teachers have handed out: those that run and those of a month that are over. */
import { html } from 'lit-html';
import { commonCodes } from '../../../../contract/codes.ts';
import type { AssignmentRow } from '../../../../contract/services/assignments.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { filter } from '../../../kit/filter.ts';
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
import { change, handOut } from './form.ts';
import { openReviews } from './review.ts';

const tabs = ['Active', 'Inactive'] as const;
type Tab = (typeof tabs)[number];
const state = store({ tab: 'Active' as Tab, month: monthOf(schoolDay()), class: '', date: '' });
const records = createRecords<AssignmentRow>();

function load(next: Partial<typeof state> = {}) {
  Object.assign(state, { class: '', date: '', ...next });
  const { tab, month } = state;
  return records.load(async () => {
    const call = service.assignments(
      tab === 'Active' ? { kind: 'running', month: '' } : { kind: 'over', month: month.from },
    );
    return (await ask(call, { cover: true }))?.assignments;
  });
}
const refresh = () => load();
/** Where an assignment stands that is due on a day. */
const show = (due: string) => load(due < schoolDay() ? { tab: 'Inactive', month: monthOf(due) } : { tab: 'Active' });

const givenOn = ({ created }: AssignmentRow) => created.slice(0, 10);
const isShown = (row: AssignmentRow) =>
  (!state.class || row.classId === state.class) && (!state.date || givenOn(row) === state.date);

/** What was handed in goes with it. */
function whatGoes({ submitted }: AssignmentRow) {
  const count = Number.parseInt(submitted, 10);
  return count ? `Are you sure ? What was handed in is lost: ${submitted}.` : 'Are you sure ?';
}
async function remove(row: AssignmentRow) {
  const askAgain = async () => {
    await records.refresh();
    const newer = records.rows.find(({ id }) => id === row.id);
    if (newer && (await showConfirm(whatGoes(newer), true, `Delete: ${titleOf(newer)}`))) await remove(newer);
  };
  const call = service.deleteAssignment({ assignment: row.key, seen: row.submitted });
  if (await ask(call, { codes: { [commonCodes.changedMeanwhile]: askAgain } })) records.remove(row);
}
const options = (row: AssignmentRow) =>
  showMenu(
    [
      { label: 'Edit', run: () => change(row, show) },
      {
        label: 'Delete',
        danger: true,
        confirm: whatGoes(row),
        run: () => remove(row),
      },
    ],
    titleOf(row),
  );
/** A line with the day over what was given on it. */
function dayOver(one: AssignmentRow) {
  const rows = records.rows;
  const before = rows[rows.indexOf(one) - 1];
  if (state.class || state.date || (before && givenOn(before) === givenOn(one))) return '';
  return html`<li class="day">${shortDay(one.created)}</li>`;
}
const open = (one: AssignmentRow) => openReviews(one, refresh);
const tools = (one: AssignmentRow) => (one.mayChange ? optionsButton(one.title, () => options(one)) : '');
const row = (one: AssignmentRow) => html`${dayOver(one)}
  <li class="record">
    <button class="row" @click=${() => open(one)}><span class="text">
      <b>${titleOf(one)}</b>
      <small class="dates"><span>Created : ${shortDay(one.created)}</span><span>Submit by : ${shortDay(one.due)}</span></small>
      ${factsView(one)}</span>${icon('next')}</button>
    ${tools(one)}</li>`;
const columns = {
  Assignment: titleOf,
  Class: ({ place }: AssignmentRow) => place,
  Created: ({ created }: AssignmentRow) => oneLine(shortDay(created)),
  'Submit by': ({ due }: AssignmentRow) => oneLine(shortDay(due)),
  Submitted: ({ submitted }: AssignmentRow) => submitted,
  Reviewed: ({ reviewed }: AssignmentRow) => reviewed,
  By: ({ author }: AssignmentRow) => (managesCourses() ? author : ''),
  '': tools,
};

function filters() {
  const rows = records.rows;
  const dates = new Map(rows.map(one => [givenOn(one), dateText(one.created)]));
  // Each shows its rows among all: choosing one ends the other.
  return html`<div class="narrows">
    ${filter('Class', new Map(rows.map(one => [one.classId, one.place])), state.class, key =>
      Object.assign(state, { class: key, date: '' }),
    )}
    ${filter('Date', dates, state.date, date => Object.assign(state, { class: '', date }))}</div>`;
}
/** On a month's first day all that are over ended before. */
function noneOver() {
  const [count] = stats.reply?.assignments ?? [];
  const others = count ? count.total - count.active : 0;
  return `No assignments ended in this month${others ? `, ${others} in others` : ''}`;
}
const list: Screen = {
  title: 'Assignment',
  look: 'assignments',
  actions: () => [{ label: 'Assign Assignment', icon: 'plus', run: () => handOut(refresh, show) }],
  view: () => html`
    ${tabBar(tabs, state.tab, tab => load({ tab, month: monthOf(schoolDay()) }))}
    ${state.tab === 'Active' ? '' : periodBar(state.month, month => load({ month }), staffMonths())}
    ${filters()}
    ${records.view(row, {
      label: 'Assignments',
      icon: 'pen',
      only: isShown,
      table: WEB && { columns, open },
      none: {
        text: state.tab === 'Active' ? 'No assignments are running' : noneOver(),
        ...(state.tab === 'Active'
          ? { action: { label: 'Assign Assignment', run: () => handOut(refresh, show) } }
          : {}),
      },
    })}`,
  afterLeaving: () => {
    void loadStats();
  },
};
export function showWritten() {
  go(list);
  return load({ tab: 'Active' });
}
