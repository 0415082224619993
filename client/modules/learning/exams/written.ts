/** The staff's list of the exams of a month. A draft opens its paper, a published exam the students' answers. */
import { html } from 'lit-html';
import type { ExamRow } from '../../../../contract/services/exams.ts';
import { ask } from '../../../kit/ask.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { filterSelect, namesToFilter } from '../../../kit/filter.ts';
import { icon } from '../../../kit/icons.ts';
import { monthOf, periodBar } from '../../../kit/period.ts';
import { createRecords } from '../../../kit/records.ts';
import { go, optionsButton, type Screen } from '../../../kit/screens.ts';
import { tabBar } from '../../../kit/tabs.ts';
import { examCount, loadStats, stats } from '../home/stats.ts';
import { staffMonths } from '../months.ts';
import { dayLine, whenText } from '../times.ts';
import { openOptions } from './actions.ts';
import { openChecking } from './checking.ts';
import { openPaper } from './editor.ts';
import { addExam } from './form.ts';
import { classLine, namesIn, placesOf } from './reckoning.ts';
import { exams, serverClock, titleOf } from './staff.ts';

const tabs = ['Draft', 'Published'] as const;
type Tab = (typeof tabs)[number];
/** The empty filters. Only one of the three can be set at a time. */
const noFilters = { className: '', subject: '', kind: '' };
const state = store({
  tab: 'Draft' as Tab,
  month: monthOf(schoolDay()),
  /** Whether this account may write exams. */
  mayWrite: false,
  /** Whether this account may publish exams. */
  mayPublish: false,
  ...noFilters,
});
const records = createRecords<ExamRow>();
const showsDrafts = () => state.tab === 'Draft';

/** Loads the exams of another tab or month. This also clears the filters. */
function load(change: Partial<Pick<typeof state, 'tab' | 'month'>>) {
  Object.assign(state, noFilters, change);
  const { tab, month } = state;
  const read = async () => {
    const call = exams.exams({ published: tab === 'Published', month: month.from });
    const reply = await ask(call, { coversPage: true });
    if (reply) {
      serverClock.sync(reply.time);
      Object.assign(state, { mayWrite: reply.mayWrite, mayPublish: reply.mayPublish });
      void loadStats();
    }
    return reply?.exams;
  };
  // The name lets people without a connection go back to the tabs and months that they have seen.
  return records.load(read, `${tab} ${month.from}`);
}
/** Loads the same exams again, for example when somebody comes back from one. If that fails, the rows on view stay. */
async function reload() {
  await records.refresh();
  // The filter stays, unless the last exam that it showed was published or deleted.
  if (!records.rows.some(isShown)) Object.assign(state, noFilters);
}
/** Loads the exams again after one may have been added, which the filter could hide. */
function reloadAll() {
  Object.assign(state, noFilters);
  return records.refresh();
}
/** Loads the list again, and opens the paper of one of its exams. */
async function showPaper(examKey: string) {
  await reload();
  const exam = records.rows.find(({ key }) => key === examKey);
  if (exam) await openPaper(exam);
}
/** Shows the drafts of the month in which a day lies. */
const showDraftsOfMonth = (day: string) => load({ tab: 'Draft', month: monthOf(day) });
const openTab = (tab: Tab) => load({ tab, month: monthOf(schoolDay()) });

const classesOf = (exam: ExamRow) => placesOf(exam).map(({ className }) => className);
const subjectsOf = ({ subjects }: ExamRow) => namesIn(subjects).filter(Boolean);
/** Whether a filter lets an exam pass that has these `names`. An empty filter has no `chosen` name. */
const passes = (names: readonly string[], chosen: string) => !chosen || names.includes(chosen);
const isShown = (exam: ExamRow) =>
  passes(classesOf(exam), state.className) &&
  passes(subjectsOf(exam), state.subject) &&
  passes([exam.kind], state.kind);

const openExam = (exam: ExamRow) => (showsDrafts() ? openPaper(exam) : openChecking(exam, reload));
const optionsFor = (exam: ExamRow) =>
  optionsButton(exam.title, () => {
    const { mayWrite, mayPublish } = state;
    return openOptions(exam, { isDraft: showsDrafts(), mayWrite, mayPublish, reload, showPaper, showDraftsOfMonth });
  });
const nameOf = (exam: ExamRow) =>
  html`${titleOf(exam)} ${exam.kind === 'practice' ? html`<span class="tag warn">Practice</span>` : ''}`;
const row = (exam: ExamRow) => {
  const studentsText = showsDrafts()
    ? `Applicable for - ${exam.students} Students`
    : `Appeared - ${exam.appeared} · Checked - ${exam.checked}`;
  return html`${dayLine(exam, records.shown)}
    <li class="record">
      <button class="row" @click=${() => openExam(exam)}><span class="text">
        <b>${nameOf(exam)}</b>
        <small>${whenText(exam)}</small>
        <small>${classLine(exam) || 'No participants yet'}</small>
        <small>${studentsText}</small></span>${icon('next')}</button>
      ${optionsFor(exam)}</li>`;
};
const columns = () => ({
  Assessment: nameOf,
  When: whenText,
  Class: classLine,
  ...(showsDrafts()
    ? { Students: ({ students }: ExamRow) => students }
    : { Appeared: ({ appeared }: ExamRow) => appeared, Checked: ({ checked }: ExamRow) => checked }),
  '': optionsFor,
});

function filters() {
  const rows = records.rows;
  const classes = namesToFilter(rows.flatMap(classesOf));
  const subjects = namesToFilter(rows.flatMap(subjectsOf));
  const kinds = new Map([
    ['practice', 'Practice'],
    ['exam', 'Exam'],
  ]);
  const setFilter = (filter: Partial<typeof noFilters>) => {
    Object.assign(state, noFilters, filter);
  };
  return html`<div class="narrows">
    ${filterSelect('Class', classes, state.className, className => setFilter({ className }))}
    ${filterSelect('Subject', subjects, state.subject, subject => setFilter({ subject }))}
    ${filterSelect('Type', kinds, state.kind, kind => setFilter({ kind }))}</div>`;
}

/**
 * Tells authors who may not publish exams why they find no "Publish" in the menu. The hint is below the list: above it,
 * the arrows between the months would move whenever a month has exams, and a second tap would hit a tab.
 */
function publisherHint() {
  if (!showsDrafts() || state.mayPublish) return '';
  const hasExams = records.rows.some(({ kind }) => kind === 'exam');
  return hasExams ? html`<p class="none">The office publishes exams.</p>` : '';
}

/**
 * The text of an empty month. It also says how many exams there are in other months. Otherwise a teacher might write an
 * exam again that is planned for a later month, or think on the first day of a month that all exams are lost.
 */
function noExamsText() {
  // The statistics count the exams of all months. This month has none, so all of them are in others.
  const inOtherMonths = stats.reply ? examCount(stats.reply, showsDrafts() ? 'draft' : 'published') : 0;
  const text = `${showsDrafts() ? 'No drafts' : 'None published'} in this month`;
  return inOtherMonths ? `${text}, ${inOtherMonths} in others` : text;
}

const openNewExam = () => addExam(reloadAll, showDraftsOfMonth, showPaper);
const list: Screen = {
  title: 'Assessment',
  cssClass: 'exams',
  actions: () => (state.mayWrite ? [{ label: 'Add Assessment', icon: 'plus', run: openNewExam }] : []),
  view: () => html`
    ${tabBar(tabs, state.tab, openTab)}
    ${periodBar(state.month, month => load({ month }), staffMonths())}
    ${records.rows.length ? filters() : ''}
    ${records.view(row, {
      label: 'Assessments',
      icon: 'worksheet',
      only: isShown,
      table: WEB && { columns: columns(), open: openExam },
      whenEmpty: {
        text: noExamsText(),
        ...(showsDrafts() && state.mayWrite ? { action: { label: 'Add Assessment', run: openNewExam } } : {}),
      },
    })}${publisherHint()}`,
  afterLeaving: () => {
    void loadStats();
  },
};
export function showWritten() {
  go(list);
  return openTab('Draft');
}
