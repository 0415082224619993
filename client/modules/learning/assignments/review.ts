/** An assignment with the answers of its students, and the screen on which the teacher reviews an answer. */
import { html } from 'lit-html';
import { text } from '../../../../contract/rules.ts';
import {
  type AssignmentRow,
  isAwaited,
  limits,
  type SubmissionRow,
} from '../../../../contract/services/assignments.ts';
import { ask } from '../../../kit/ask.ts';
import { readDraft, writeDraft } from '../../../kit/drafts.ts';
import { store } from '../../../kit/draw.ts';
import { checkRule } from '../../../kit/rules.ts';
import { askSure, closeScreen, go, type Screen } from '../../../kit/screens.ts';
import { typed } from '../../../kit/typed.ts';
import { answerView, factsView, headView, service, shortDay, starButtons, starsView, titleOf } from './assignment.ts';

interface AssignmentDetails {
  assignment: AssignmentRow;
  files: Awaited<ReturnType<typeof service.assignment>>['files'];
  submissions: readonly SubmissionRow[];
}
async function readDetails({ key }: AssignmentRow): Promise<AssignmentDetails | undefined> {
  const reply = await ask(service.assignment({ assignment: key }), { coversPage: true });
  const [assignment] = reply?.assignments ?? [];
  if (!reply || !assignment) return undefined;
  return { assignment, files: reply.files, submissions: reply.submissions };
}

/** Shows the stars of a student's answer and whether it was given back, or that there is no answer yet. */
function progressView(submission: SubmissionRow) {
  const { text, files, rating } = submission;
  if (!isAwaited(submission)) return starsView(rating);
  // An answer that the teacher gave back keeps its text and files.
  const wasGivenBack = !!text || !!files;
  return wasGivenBack
    ? html`${starsView(rating)}<small>Given back</small>`
    : html`<small>Nothing submitted yet</small>`;
}
const studentRow = (submission: SubmissionRow, review: () => unknown) => html`<li class="record">
  <div class="row"><span class="text"><b>${submission.student}</b>${progressView(submission)}</span></div>
  ${
    isAwaited(submission)
      ? ''
      : html`<button class="chip" aria-label="Review ${submission.student}" @click=${review}>Review</button>`
  }</li>`;
/** Opens an assignment with its students' answers. `afterReview` is called after each answer that was reviewed. */
export async function openReviews(row: AssignmentRow, afterReview: () => unknown) {
  const details = await readDetails(row);
  if (!details) return;
  const shown = store(details);
  async function refresh() {
    void afterReview();
    const newDetails = await readDetails(row);
    if (newDetails) Object.assign(shown, newDetails);
  }
  go({
    title: 'Assign Assignment',
    cssClass: 'assignment',
    hidesMenu: true,
    view: () => html`
      ${headView(shown.assignment, html`<span>Submit by : ${shortDay(shown.assignment.due)}</span>`, shown.files)}
      ${factsView(shown.assignment)}
      <ul class="list" aria-label="Students">${shown.submissions.map(submission =>
        studentRow(submission, () => openReview(submission, titleOf(shown.assignment), refresh)),
      )}</ul>`,
  });
}

interface Decision {
  rating: number;
  comment: string;
}
/** Opens the review of an answer. Stars and comment are kept as a draft until the review is saved. */
function openReview(submission: SubmissionRow, title: string, afterReview: () => unknown) {
  const draftName = `review ${submission.key}`;
  const savedDraft: Partial<Decision> = JSON.parse(readDraft(draftName) || '{}');
  const decision = store<Decision>({ rating: submission.rating, comment: submission.comment, ...savedDraft });
  const problem = () => checkRule(decision.comment.trim(), text(0, limits.text));
  function write(change: Partial<Decision>) {
    Object.assign(decision, change);
    writeDraft(draftName, JSON.stringify({ rating: decision.rating, comment: decision.comment }));
  }
  async function decide({ accepted }: { accepted: boolean }) {
    const comment = decision.comment.trim();
    if (problem() || !(await askSure(`${accepted ? 'Accept' : 'Reassign'}: ${submission.student}`))) return;
    const call = service.reviewSubmission({ accepted, rating: decision.rating, comment, submission: submission.key });
    if (!(await ask(call))) return;
    writeDraft(draftName, '');
    await closeScreen(screen);
    await afterReview();
  }
  const screen: Screen = {
    title: 'Review Assignment',
    cssClass: 'assignment',
    hidesMenu: true,
    actions: () => [
      { label: 'Reassign', run: () => decide({ accepted: false }) },
      { label: 'Accept', run: () => decide({ accepted: true }) },
    ],
    view: () => html`
      <section class="card"><h2>${title}</h2><p>${submission.student}</p>
        ${answerView(submission.text, submission.files)}</section>
      <div class="form">
        ${starButtons(decision.rating, rating => write({ rating }))}
        <textarea class="input" rows="4" aria-label="Type your comment" placeholder="Type your comment" .value=${decision.comment}
          @input=${(event: Event) => write({ comment: typed(event) })}></textarea>
        ${problem() ? html`<p class="problem" role="alert">${problem()}</p>` : ''}</div>`,
  };
  go(screen);
}
