/**
 * The list of the students who sit an exam, with their scores. Teachers check the answers from here. A student can
 * answer on one device only, until a teacher clears that device here.
 */
import { html } from 'lit-html';
import { commonCodes } from '../../../../contract/codes.ts';
import {
  allSections,
  type CheckingRow,
  type ExamRow,
  progressText,
  readSections,
} from '../../../../contract/services/exams.ts';
import { ask } from '../../../kit/ask.ts';
import { hourText } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { createReading } from '../../../kit/reading.ts';
import { recordTable } from '../../../kit/record-table.ts';
import { askSure, go, showConfirm } from '../../../kit/screens.ts';
import { optionsOf, select } from '../../../kit/select.ts';
import { labelledSwitch } from '../../../kit/tabs.ts';
import { endOf, toDeviceTime } from '../times.ts';
import { openSheet } from './marking.ts';
import { namesIn, statistics } from './reckoning.ts';
import { headingOf, serverClock, sittings } from './staff.ts';

/** The state of the screen. */
const createChecking = (exam: ExamRow) => ({
  exam,
  /** The students of the chosen section. The `key` of a row is that of the sitting: the student's part in the exam. */
  students: createReading<readonly CheckingRow[]>(),
  state: store({
    /** The id of the chosen section, or `allSections`; empty until one is chosen. */
    section: '',
    /** Whether the table shows times instead of scores. */
    showsTimes: false,
    /** The keys of the rows whose students' devices were freed after the list was loaded. */
    freed: new Set<string>(),
  }),
});
type Checking = ReturnType<typeof createChecking>;

function loadSection({ exam, students, state }: Checking, section: string) {
  state.section = section;
  return students.open(async () => {
    const reply = await ask(sittings.sheets({ exam: exam.key, section }), { coversPage: true });
    if (reply) state.freed = new Set();
    return reply?.students;
  });
}

async function askToFreeDevice(checking: Checking, { key, name }: CheckingRow) {
  const reply = await ask(sittings.device({ sitting: key }), { coversPage: true });
  if (!reply) return;
  const [openDevice] = reply.devices;
  const studentName = openDevice?.studentName || name;
  const question = openDevice
    ? `Name - ${studentName}
Device - ${openDevice.model}
Login Time - ${hourText(openDevice.opened)}
Proceed clearing this device?`
    : 'Are you sure?';
  if (!(await showConfirm(question))) return;
  // `seenProgress` is only needed for a reset, which is refused if the student has answered more since.
  await freeDevice(checking, key, { answers: 'keep', seenProgress: '' });
}
async function askToStartAnew(checking: Checking, row: CheckingRow) {
  const { key, name, attempted, appeared } = row;
  // The number of answers is a text such as "2/5".
  const warning = `${name.trim()} begins anew, and loses what was answered: ${attempted}.`;
  if (!(await askSure(appeared ? warning : `Start anew: ${name}`, { danger: true }))) return;
  const { isOutdated } = await freeDevice(checking, key, { answers: 'reset', seenProgress: progressText(row) });
  if (!isOutdated || !(await checking.students.refresh())) return;
  // The teacher is asked again, with the new number of answers.
  const newRow = checking.students.value?.find(student => student.key === key);
  if (newRow) await askToStartAnew(checking, newRow);
}
/**
 * Frees the device on which the exam is open. With `reset` it also deletes the answers, so that the exam starts anew. The
 * reply says whether the server refused that, because the student has answered more since the list was loaded.
 */
async function freeDevice(
  { state }: Checking,
  key: string,
  params: { answers: 'keep' | 'reset'; seenProgress: string },
) {
  let isOutdated = false;
  const noteOutdated = () => {
    isOutdated = true;
  };
  const call = sittings.freeDevice({ sitting: key, ...params });
  const reply = await ask(call, { onErrorCode: { [commonCodes.changedMeanwhile]: noteOutdated } });
  if (reply) state.freed = new Set([...state.freed, key]);
  return { isOutdated };
}

const timeOf = (time: string | null) => (time ? hourText(toDeviceTime(time)) : '');
/** "45minutes": the text has no blank, as people know it. */
const minutesText = ({ started, ended }: CheckingRow) =>
  started && ended ? `${Math.floor((Date.parse(ended) - Date.parse(started)) / 60_000)}minutes` : '';
/** "7.5/10", or "0" if the paper gives no marks at all. */
const scoreOf = ({ score }: CheckingRow) => score.replace(/\/0$/, '');

/** The button that frees the student's device, or starts the exam anew if it is not open on any device. */
function deviceButton(checking: Checking, row: CheckingRow) {
  if (checking.state.freed.has(row.key)) return '';
  if (row.hasDevice) {
    return html`<button class="quiet" aria-label="Clear Device of ${row.name}"
      @click=${() => askToFreeDevice(checking, row)}>Clear Device</button>`;
  }
  const isOver = serverClock.now() >= endOf(checking.exam);
  if (isOver) return '';
  return html`<button class="quiet" aria-label="Reset ${row.name}" @click=${() => askToStartAnew(checking, row)}>Reset</button>`;
}

function studentTable(checking: Checking, rows: readonly CheckingRow[]) {
  const { exam, state } = checking;
  const { appeared, average, highestScore, lowestScore, bestRow, lowestRow } = statistics(rows);
  const cssClassOf = (row: CheckingRow) => {
    if (row === bestRow) return 'is-good';
    if (row === lowestRow) return 'is-bad';
    return row.answered ? 'has-answered' : 'is-away';
  };
  /** "Check" is highlighted while the exam is open on the student's device. */
  const toolsCell = (row: CheckingRow) =>
    html`<button class="chip" aria-pressed=${row.hasDevice} aria-label="Check ${row.name}"
        @click=${() => openSheet(exam, row)}>Check</button>
      ${deviceButton(checking, row)}`;
  const timeColumns = {
    'Start Time': (row: CheckingRow) => timeOf(row.started),
    'End Time': (row: CheckingRow) => timeOf(row.ended),
    'Total Time': minutesText,
  };
  const scoreColumns = {
    'Adm. No': (row: CheckingRow) => row.admission,
    Checked: (row: CheckingRow) => row.checked,
    Scored: scoreOf,
  };
  const figures = { Appeared: appeared, 'Avg Score': average, Max: highestScore, Min: lowestScore };
  /** A tag beside the name says how many answers arrived only after the end of the exam. */
  const nameCell = (row: CheckingRow) =>
    html`<span class=${cssClassOf(row)}>${rows.indexOf(row) + 1}. ${row.name.trim()}</span>${
      row.late ? html` <small class="tag warn">${row.late} late</small>` : ''
    }`;
  return html`
    <ul class="figures" aria-label="Statistics">${Object.entries(figures).map(
      ([label, figure]) => html`<li><span><b>${figure}</b>${label}</span></li>`,
    )}</ul>
    ${
      rows.length
        ? recordTable(rows, {
            'Student Name': nameCell,
            ...(state.showsTimes ? timeColumns : scoreColumns),
            '': toolsCell,
          })
        : noRows('people', { text: 'No students in this section' })
    }`;
}
/** The sections that sit the exam, with names such as "7 - B". */
const sectionsOf = ({ sections, places }: ExamRow) => {
  // `places` lists the same sections in the same order, with the names of their classes.
  const labels = namesIn(places);
  return readSections(sections).map(({ id, name }, index) => ({ id, name: labels[index] ?? name }));
};
/** `afterLeaving` reloads the list of exams, which shows how many students' answers are checked. */
export function openChecking(exam: ExamRow, afterLeaving: () => unknown) {
  const checking = createChecking(exam);
  const { students, state } = checking;
  const refresh = () => state.section && students.refresh();
  go({
    title: headingOf(exam),
    cssClass: 'checking',
    hidesMenu: true,
    actions: () => [{ label: 'Refresh', icon: 'refresh', run: refresh }],
    view: () => html`
      <div class="narrows"><label><small>Class</small>${select({
        label: 'Class',
        options: [{ value: allSections, label: 'All' }, ...optionsOf(sectionsOf(exam))],
        chosen: state.section,
        choose: section => loadSection(checking, section),
        emptyLabel: state.section ? undefined : 'Select',
      })}</label>
        ${labelledSwitch('Check Time', state.showsTimes, () => {
          state.showsTimes = !state.showsTimes;
        })}</div>
      ${
        state.section
          ? students.view(rows => studentTable(checking, rows))
          : noRows('people', { text: 'Choose a class, or all', hint: 'Then the answers can be checked.' })
      }`,
    // The teacher may have saved marks on the screen of a student's answers, which opens over the list.
    refresh,
    afterLeaving: () => {
      void afterLeaving();
    },
  });
}
