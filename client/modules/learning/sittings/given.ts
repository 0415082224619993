/** The list of a student's exams. One tab has the coming and the open ones, the other those that are over. */
import './exams.css';
import { html } from 'lit-html';
import { readKeptReply } from '../../../../contract/replies.ts';
import { readStudentExams } from '../../../../contract/services/courses.ts';
import { allMonths, type GivenExam, sittingService } from '../../../../contract/services/exams.ts';
import { ask, inBackground } from '../../../kit/ask.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { redraw, store } from '../../../kit/draw.ts';
import { filterSelect, namesToFilter } from '../../../kit/filter.ts';
import { say } from '../../../kit/messages.ts';
import { monthOf, periodText } from '../../../kit/period.ts';
import { createRecords } from '../../../kit/records.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { tabBar } from '../../../kit/tabs.ts';
import { examServer } from '../answering/answers.ts';
import { clock } from '../answering/clock.ts';
import { keep, readKept } from '../answering/kept.ts';
import { refusedAnswersLink } from '../answering/refused.ts';
import { loadStats, stats } from '../home/stats.ts';
import { sessionMonths } from '../months.ts';
import { dayLine, endOf, startOf, whenText } from '../times.ts';

const tabs = ['Active', 'Inactive'] as const;
/** `month` is the first day of the chosen month, "2027-04-01", and `subject` a name. Empty texts stand for all. */
const state = store({ tab: 'Active' as (typeof tabs)[number], month: '', subject: '' });
const records = createRecords<GivenExam>();

/**
 * The name under which the device stores a list of exams: "list I2027-04-01" for the past ones of a month, and "list
 * A-1" for the coming ones, whose month is `allMonths`.
 */
export const listName = (over: boolean, month: string) => `list ${over ? 'I' : 'A'}${month}`;
function load(change: Partial<typeof state> = {}) {
  // All subjects are shown again, because the new list may have no exams in the chosen one.
  Object.assign(state, { subject: '', ...change });
  const over = state.tab === 'Inactive';
  const month = over && state.month ? state.month : allMonths;
  const name = listName(over, month);
  return records.load(async () => {
    const began = performance.now();
    const reply = await ask(examServer.givenExams({ over, month }), { coversPage: true });
    if (reply) {
      clock.sync(reply.time, performance.now() - began);
      void keep(name, reply.exams);
      return reply.exams;
    }
    // Without a connection, students see the list as it was stored after the last reply.
    // An earlier version of the app may have stored it, with the wire's names for the columns.
    const exams = await readKept<object[]>(name);
    return exams && readKeptReply(sittingService.methods.givenExams.reply, { exams }).exams;
  });
}
async function open(exam: GivenExam, mode: 'sit' | 'read') {
  const { openExam } = await import('./sitting.ts');
  const reloadList = () => {
    void load();
  };
  return openExam(exam, mode, reloadList);
}
async function openResult(exam: GivenExam) {
  if (!exam.results) return say('Result not Published');
  await open(exam, 'read');
  // A teacher may have changed marks since the list was loaded. It must not name others than the result.
  void inBackground(records.refresh);
}

const isShown = (exam: GivenExam) => !state.subject || state.subject === exam.subject;
const isOpen = (exam: GivenExam) => startOf(exam) <= clock.now() && clock.now() < endOf(exam);
/** The exam that ends soonest of those that can be taken now. Its "Start" button stands out. */
function mostUrgent() {
  const openExams = records.rows.filter(exam => isShown(exam) && isOpen(exam));
  return openExams.sort((one, other) => endOf(one) - endOf(other))[0];
}
// The list is drawn again every 10 seconds, so that a student who waits here sees when an exam begins.
setInterval(redraw, 10_000);

const nameOf = ({ title, subject }: GivenExam) => `${title} - ${subject}`;
const practiceTag = ({ kind }: GivenExam) => (kind === 'practice' ? html`<small class="tag">Practice</small>` : '');
const showsMarks = ({ results, marksHidden }: GivenExam) => results && !marksHidden;
const startButton = (exam: GivenExam) =>
  html`<button class="main ${exam === mostUrgent() ? '' : 'soft'}" aria-label="Start, ${nameOf(exam)}"
    @click=${() => open(exam, 'sit')}>Start</button>`;
const buttons = (exam: GivenExam) => html`<p class="ways">
    ${state.tab === 'Active' ? startButton(exam) : ''}
    <button class="main soft" aria-label="View Result, ${nameOf(exam)}" @click=${() => openResult(exam)}>View Result</button></p>`;
/** An exam of the list. Above the first exam of each day stands the day. */
const row = (exam: GivenExam) => {
  const { remark, attempted, score } = exam;
  return html`${dayLine(exam, records.shown)}<li class="exam">
    <h2>${nameOf(exam)}</h2>
    <p class="when"><small>${whenText(exam)}</small>${practiceTag(exam)}</p>
    ${remark ? html`<small>Remark - ${remark}</small>` : ''}
    ${
      showsMarks(exam)
        ? html`<p class="facts"><span>Attempted : ${attempted}</span><span>Scored : ${score}</span></p>`
        : ''
    }
    ${buttons(exam)}</li>`;
};
const columns = {
  Assessment: (exam: GivenExam) => html`${nameOf(exam)} ${practiceTag(exam)}`,
  When: whenText,
  Remark: ({ remark }: GivenExam) => remark,
  Attempted: (exam: GivenExam) => (showsMarks(exam) ? exam.attempted : ''),
  Scored: (exam: GivenExam) => (showsMarks(exam) ? exam.score : ''),
  '': buttons,
};
/**
 * The text of an empty list. On the first day of a month, students look here for the result of an exam that was the day
 * before, so it also says how many exams there are in other months.
 */
function emptyText() {
  if (state.tab === 'Active') return 'No exams wait for you';
  if (!state.month) return 'No exams yet';
  const { active, total } = readStudentExams(stats.reply?.exams ?? []);
  // These are the past exams of all months. The chosen month has none, so all of them are in others.
  const inOtherMonths = total - active;
  return inOtherMonths ? `No exams in this month, ${inOtherMonths} in others` : 'No exams in this month';
}
const months = () => new Map(sessionMonths().map(month => [month.from, periodText(month)]));
const list: Screen = {
  title: 'Assessment',
  cssClass: 'exams',
  view: () => html`
    ${tabBar(tabs, state.tab, tab => load({ tab, month: monthOf(schoolDay()).from }))}
    <div class="narrows">
      ${filterSelect('Subject', namesToFilter(records.rows.map(({ subject }) => subject)), state.subject, subject => {
        state.subject = subject;
      })}
      ${state.tab === 'Inactive' ? filterSelect('Month', months(), state.month, month => load({ month })) : ''}
    </div>
    ${refusedAnswersLink()}
    ${records.view(row, {
      label: 'Exams',
      icon: 'pen',
      only: isShown,
      table: WEB && { columns },
      whenEmpty: { text: emptyText() },
    })}`,
  afterLeaving: () => {
    // The home counts the exams that can be taken.
    void loadStats();
  },
};
export function showGivenExams() {
  go(list);
  return load({ tab: 'Active' });
}
