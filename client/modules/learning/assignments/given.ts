/** A student's assignments: those that wait for an answer, the submitted ones, and the teacher's reviews. */
import { html } from 'lit-html';
import { readStoredList } from '../../../../contract/attachments.ts';
import { commonCodes } from '../../../../contract/codes.ts';
import {
  everySection,
  type GivenRow,
  isReviewed,
  limits,
  type SubmissionRow,
} from '../../../../contract/services/assignments.ts';
import { connection } from '../../../frame/server.ts';
import { account } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { type ComposerSettings, composerFor } from '../../../kit/composer.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { filterSelect } from '../../../kit/filter.ts';
import { icon } from '../../../kit/icons.ts';
import { say, texts } from '../../../kit/messages.ts';
import { monthOf, periodBar } from '../../../kit/period.ts';
import { oneLine } from '../../../kit/record-table.ts';
import { createRecords } from '../../../kit/records.ts';
import { askSure, closeScreen, go, type Screen } from '../../../kit/screens.ts';
import { tabBar } from '../../../kit/tabs.ts';
import { loadStats, stats } from '../home/stats.ts';
import { sessionMonths } from '../months.ts';
import { answerView, daysLeft, dueText, headView, service, shortDay, starsView, titleOf } from './assignment.ts';

/** The `kind` of assignments that each tab asks the server for. */
const kindsByTab = { Pending: 'open', Submitted: 'submitted', All: 'all' } as const;
type Tab = keyof typeof kindsByTab;
const tabs = Object.keys(kindsByTab) as Tab[];

const state = store({
  tab: 'Pending' as Tab,
  month: monthOf(schoolDay()),
  /** The `subjectKey` of the subject that the list is filtered by. Empty: all subjects. */
  subject: '',
});
const records = createRecords<GivenRow>();

function load(change: Partial<typeof state> = {}) {
  Object.assign(state, { subject: '', ...change });
  const { tab } = state;
  const month = tab === 'Pending' ? '' : state.month.from;
  return records.load(async () => {
    const call = service.givenAssignments({ kind: kindsByTab[tab], section: everySection, month });
    return (await ask(call, { coversPage: true }))?.assignments;
  }, `${tab} ${month}`);
}

/** A subject's letters and digits. "Maths-I" of one class and "Maths I" of another are one subject in the filter. */
const subjectKey = ({ subject }: GivenRow) => subject.replace(/[^\p{L}\p{M}\p{N}]/gu, '');
/** Whether the student still has to send an answer. */
const isPending = (given: GivenRow) => given.state === 'open';
const dateLine = (given: GivenRow) =>
  isPending(given) ? dueText(given.due) : `Submitted on : ${shortDay(given.submitted!)}`;
/** An assignment is shown in red when it is due within this number of days. */
const urgentDays = 3;
const isUrgent = (given: GivenRow) => isPending(given) && daysLeft(given.due) <= urgentDays;
const titleView = (given: GivenRow) => html`<span class=${isUrgent(given) ? 'is-bad' : ''}>${titleOf(given)}</span>`;
const row = (given: GivenRow) => {
  const { created, rating, remark } = given;
  return html`<li><button class="row" @click=${() => open(given)}>
    <span class="text">
      <b>${titleView(given)}</b>
      <small class="dates"><span>Created : ${shortDay(created)}</span>
        <span>${dateLine(given)}</span></small>
      ${isPending(given) ? '' : starsView(rating)}${remark ? html`<small>${remark}</small>` : ''}
    </span>${icon('next')}</button></li>`;
};
const columns = {
  Assignment: titleView,
  Created: ({ created }: GivenRow) => oneLine(shortDay(created)),
  Status: dateLine,
  Rating: (given: GivenRow) => (isPending(given) ? '' : starsView(given.rating)),
  Remark: ({ remark }: GivenRow) => remark,
};
/**
 * The text of an empty list. It says how many assignments are in other months. Otherwise students would think on the
 * first day of a month that all are gone.
 */
function emptyText() {
  if (state.tab === 'Pending') return 'Nothing waits for you';
  const { active = 0, total = 0 } = stats.reply?.assignments[0] ?? {};
  // For a student, those that still need an answer are active.
  const inOtherMonths = state.tab === 'Submitted' ? total - active : total;
  const text = 'No assignments in this month';
  return inOtherMonths ? `${text}, ${inOtherMonths} in others` : text;
}
const list: Screen = {
  title: 'Assignment',
  cssClass: 'assignments',
  view: () => html`
    ${tabBar(tabs, state.tab, tab => load({ tab, month: monthOf(schoolDay()) }))}
    ${state.tab === 'Pending' ? '' : periodBar(state.month, month => load({ month }), sessionMonths())}
    <div class="narrows">${filterSelect(
      'Subject',
      new Map(records.rows.map(given => [subjectKey(given), given.subject])),
      state.subject,
      subject => {
        state.subject = subject;
      },
    )}</div>
    ${records.view(row, {
      label: 'Assignments',
      icon: 'pen',
      only: given => !state.subject || state.subject === subjectKey(given),
      table: WEB && { columns, open },
      whenEmpty: { text: emptyText() },
    })}`,
  afterLeaving: () => {
    void loadStats();
  },
};
export function showGiven() {
  go(list);
  return load({ tab: 'Pending' });
}

async function open(given: GivenRow) {
  const sayDeleted = ({ reason }: Record<string, unknown>) => {
    say(String(reason));
    void load();
  };
  const reply = await ask(service.assignment({ assignment: given.key }), {
    coversPage: true,
    onErrorCode: { [commonCodes.withReason]: sayDeleted },
  });
  if (!reply) return;
  const ownSubmission = reply.submissions.find(submission => submission.account === account.member);
  // Without an answer the card below says "NA".
  const hasAnswer = !!ownSubmission?.text || !!ownSubmission?.files;
  const afterSubmitting = async () => {
    await closeScreen(details);
    await load({ tab: 'Pending' });
  };
  const details: Screen = {
    title: 'Assignment',
    cssClass: 'assignment',
    hidesMenu: true,
    actions: () =>
      isPending(given)
        ? [{ label: 'Upload Assignment', run: () => writeAnswer(given, ownSubmission, afterSubmitting) }]
        : [],
    view: () => html`${headView(given, html`<span>${dateLine(given)}</span>`, reply.files)}
      <section class="card">
        ${hasAnswer ? answerView(ownSubmission.text, ownSubmission.files) : answerView('NA', '')}
        ${ownSubmission && isReviewed(ownSubmission) ? starsView(ownSubmission.rating) : ''}
        ${given.remark ? html`<p class="words"><b>Remark - </b>${given.remark}</p>` : ''}
      </section>`,
  };
  go(details);
}

const settings: ComposerSettings = {
  module: 'LMSASGNTA',
  placeholder: 'Type Your Answer Here',
  nothingToSend: 'Please Submit Answer',
  maxText: limits.text,
  tooLong: 'Maximum 500 characters allowed',
  maxFiles: limits.files,
  tooMany: 'Maximum 5 files allowed',
};
/**
 * Opens the screen on which a student answers. It starts with the answer that the teacher gave back, if there is one,
 * or with what the student has typed since and not submitted.
 */
function writeAnswer(given: GivenRow, ownSubmission: SubmissionRow | undefined, afterSubmitting: () => unknown) {
  const submissionKey = given.submission;
  const composer = composerFor(`assignment ${submissionKey}`, settings);
  composer.edit(ownSubmission?.text ?? '', readStoredList(ownSubmission?.files));
  async function submit() {
    if (!(await composer.isReady()) || !(await askSure(`Submit: ${titleOf(given)}`))) return;
    const answer = { text: composer.text.trim(), files: composer.filesText(), submission: submissionKey };
    const call = service.submitAssignment(answer, composer);
    if (!(await ask(call, { successText: texts.submitted }))) {
      // The answer may have been sent from another phone.
      if (connection.online) void load();
      return;
    }
    composer.reset();
    await afterSubmitting();
  }
  go({
    title: 'Answer Assignment',
    hidesMenu: true,
    actions: () => [{ label: 'Save', run: submit }],
    view: () => html`<div class="form">${composer.view()}</div>`,
  });
}
