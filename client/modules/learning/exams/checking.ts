/** Who sat an exam, how far the answers are checked, and the figures of a class. */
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
import { serverClock, sittings, titleOf } from './staff.ts';

/** The screen's state: an exam, and the students of a section who sit it. */
const openList = (exam: ExamRow) => ({
  exam,
  answers: createReading<readonly CheckingRow[]>(),
  state: store({
    section: '',
    times: false,
    /** Whose device was freed since the list came. */
    freed: new Set<string>(),
  }),
});
type Open = ReturnType<typeof openList>;

function choose({ exam, answers, state }: Open, section: string) {
  state.section = section;
  return answers.open(async () => {
    const reply = await ask(sittings.sheets({ exam: exam.key, section }), { cover: true });
    if (reply) state.freed = new Set();
    return reply?.students;
  });
}

async function free(open: Open, { key, name }: CheckingRow) {
  const reply = await ask(sittings.device({ sitting: key }), { cover: true });
  if (!reply) return;
  const [held] = reply.devices;
  const facts = held && [
    `Name - ${held.name || name}`,
    `Device - ${held.device}`,
    `Login Time - ${hourText(held.login)}`,
  ];
  const question = facts ? [...facts, 'Proceed clearing this device?'].join('\n') : 'Are you sure?';
  if (await showConfirm(question)) await clear(open, key, 'keep');
}
async function startAnew(open: Open, row: CheckingRow) {
  const { key, name, attempted, appeared } = row;
  const lost = `${name.trim()} begins anew, and loses what was answered: ${attempted}.`;
  if (!(await askSure(appeared ? lost : `Start anew: ${name}`, true))) return;
  let isOutdated = false;
  await clear(open, key, 'reset', progressText(row), () => {
    isOutdated = true;
  });
  // The student has answered since the list came: the teacher is asked again, with what would be lost now.
  const newer = isOutdated && (await open.answers.refresh()) && open.answers.value?.find(one => one.key === key);
  if (newer) await startAnew(open, newer);
}
async function clear({ state }: Open, key: string, answers: 'keep' | 'reset', seen = '', outdated = () => {}) {
  const call = sittings.freeDevice({ sitting: key, answers, seen });
  if (await ask(call, { codes: { [commonCodes.changedMeanwhile]: outdated } }))
    state.freed = new Set([...state.freed, key]);
}

const timeOf = (time: string | null) => (time ? hourText(toDeviceTime(time)) : '');
const minutesText = ({ started, ended }: CheckingRow) =>
  started && ended ? `${Math.floor((Date.parse(ended) - Date.parse(started)) / 60_000)}minutes` : '';
/** "7.5/10"; the total of a paper without marks is left out. */
const scoreOf = ({ score }: CheckingRow) => score.replace(/\/0$/, '');

/** Frees the device that holds the exam, or starts the exam anew for a student whom no device holds. */
function deviceButton(open: Open, row: CheckingRow) {
  if (open.state.freed.has(row.key)) return '';
  if (row.holds) {
    return html`<button class="quiet" aria-label="Clear Device of ${row.name}"
      @click=${() => free(open, row)}>Clear Device</button>`;
  }
  const isOver = serverClock.now() >= endOf(open.exam);
  if (isOver) return '';
  return html`<button class="quiet" aria-label="Reset ${row.name}" @click=${() => startAnew(open, row)}>Reset</button>`;
}

function table(open: Open, rows: readonly CheckingRow[]) {
  const { exam, state } = open;
  const { appeared, average, most, least, best, lowest } = statistics(rows);
  const look = (row: CheckingRow) => {
    if (row === best) return 'is-good';
    if (row === lowest) return 'is-bad';
    return row.answered ? 'has-answered' : 'is-away';
  };
  const tools = (row: CheckingRow) =>
    html`<button class="chip" aria-pressed=${row.holds} aria-label="Check ${row.name}"
        @click=${() => openSheet(exam, row)}>Check</button>
      ${deviceButton(open, row)}`;
  const figures = { Appeared: appeared, 'Avg Score': average, Max: most, Min: least };
  const who = (row: CheckingRow) =>
    html`<span class=${look(row)}>${rows.indexOf(row) + 1}. ${row.name.trim()}</span>${
      row.late ? html` <small class="tag warn">${row.late} late</small>` : ''
    }`;
  return html`
    <ul class="figures" aria-label="Statistics">${Object.entries(figures).map(
      ([label, figure]) => html`<li><span><b>${figure}</b>${label}</span></li>`,
    )}</ul>
    ${
      rows.length
        ? recordTable(rows, {
            'Student Name': who,
            ...(state.times
              ? {
                  'Start Time': row => timeOf(row.started),
                  'End Time': row => timeOf(row.ended),
                  'Total Time': minutesText,
                }
              : { 'Adm. No': row => row.admission, Checked: row => row.checked, Scored: scoreOf }),
            '': tools,
          })
        : noRows('people', { text: 'No students in this section' })
    }`;
}
/** The sections of the exam, each with the label of its class. */
const sectionsOf = ({ sections, places }: ExamRow) => {
  const labels = namesIn(places);
  return readSections(sections).map(({ id, name }, index) => ({ id, name: labels[index] ?? name }));
};
/** `afterLeaving` reads the list of exams anew: marks may have been given. */
export function openChecking(exam: ExamRow, afterLeaving: () => unknown) {
  const open = openList(exam);
  const { answers, state } = open;
  const refresh = () => state.section && answers.refresh();
  go({
    title: titleOf(exam),
    look: 'checking',
    full: true,
    actions: () => [{ label: 'Refresh', icon: 'refresh', run: refresh }],
    view: () => html`
      <div class="narrows"><label><small>Class</small>${select({
        label: 'Class',
        options: [{ value: allSections, label: 'All' }, ...optionsOf(sectionsOf(exam))],
        chosen: state.section,
        choose: section => choose(open, section),
        empty: state.section ? undefined : 'Select',
      })}</label>
        ${labelledSwitch('Check Time', state.times, () => {
          state.times = !state.times;
        })}</div>
      ${
        state.section
          ? answers.view(rows => table(open, rows))
          : noRows('people', { text: 'Choose a class, or all', hint: 'Then the answers can be checked.' })
      }`,
    // Marks may have been saved on the screen above.
    refresh,
    afterLeaving: () => {
      void afterLeaving();
    },
  });
}
