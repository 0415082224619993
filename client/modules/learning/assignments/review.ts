/** An assignment with the answers of its students, and the screen on which the teacher reviews an answer. */
import { html } from 'lit-html';
import { commonCodes } from '../../../../contract/codes.ts';
import { text } from '../../../../contract/rules.ts';
import {
  type AssignmentRow,
  isAwaited,
  limits,
  reviewedText,
  type SubmissionRow,
} from '../../../../contract/services/assignments.ts';
import { ask } from '../../../kit/ask.ts';
import { readDraft, writeDraft } from '../../../kit/drafts.ts';
import { store } from '../../../kit/draw.ts';
import { say } from '../../../kit/messages.ts';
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
/**
 * Opens an assignment with its students' answers. Students may have answered since the list of assignments was loaded, so
 * `showInList` gets the assignment each time it was read.
 */
export async function openReviews(row: AssignmentRow, showInList: (newest: AssignmentRow) => unknown) {
  async function read() {
    const details = await readDetails(row);
    if (details) showInList(details.assignment);
    return details;
  }
  const details = await read();
  if (!details) return;
  const shown = store(details);
  async function refresh() {
    const newDetails = await read();
    if (newDetails) Object.assign(shown, newDetails);
    return newDetails?.submissions;
  }
  go({
    title: 'Assign Assignment',
    cssClass: 'assignment',
    hidesMenu: true,
    refresh,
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
  /** The answer's `reviewedText` when the teacher began. Drafts of earlier versions have none. */
  seen?: string;
}
/**
 * Opens the review of an answer. Stars and comment are kept as a draft until the review is saved. `refresh` reads the
 * answers again.
 */
function openReview(
  opened: SubmissionRow,
  title: string,
  refresh: () => Promise<readonly SubmissionRow[] | undefined>,
) {
  const { key, student } = opened;
  const draftName = `review ${key}`;
  const savedDraft = readDraft(draftName);
  const decision = store<Decision>(
    savedDraft
      ? JSON.parse(savedDraft)
      : { rating: opened.rating, comment: opened.comment, seen: reviewedText(opened) },
  );
  const shown = store({ submission: opened, newerReview: '' });
  const problem = () => checkRule(decision.comment.trim(), text(0, limits.text));
  function write(change: Partial<Decision>) {
    Object.assign(decision, change);
    writeDraft(draftName, JSON.stringify({ ...decision }));
  }
  /** Shows how a colleague has reviewed the answer since the teacher began. Deciding once more replaces that. */
  async function showNewerReview() {
    const newer = (await refresh())?.find(submission => submission.key === key);
    if (!newer) return;
    if (isAwaited(newer)) {
      say('Somebody else has given this answer back meanwhile.');
      await closeScreen(screen);
      return;
    }
    const review = [`${newer.rating} of 5 stars`, newer.comment].filter(Boolean).join(', ');
    Object.assign(shown, {
      submission: newer,
      newerReview: `Reviewed meanwhile: ${review}. Decide again to replace this.`,
    });
    write({ seen: reviewedText(newer) });
  }
  async function decide({ accepted }: { accepted: boolean }) {
    const { rating, seen } = decision;
    const comment = decision.comment.trim();
    if (problem() || !(await askSure(`${accepted ? 'Accept' : 'Reassign'}: ${student}`))) return;
    const call = service.reviewSubmission({ accepted, rating, comment, submission: key, seen });
    const showNewer = () => {
      void showNewerReview();
    };
    if (!(await ask(call, { onErrorCode: { [commonCodes.changedMeanwhile]: showNewer } }))) return;
    writeDraft(draftName, '');
    await closeScreen(screen);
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
      <section class="card"><h2>${title}</h2><p>${student}</p>
        ${answerView(shown.submission.text, shown.submission.files)}</section>
      <div class="form">
        ${starButtons(decision.rating, rating => write({ rating }))}
        <textarea class="input" rows="4" aria-label="Type your comment" placeholder="Type your comment" .value=${decision.comment}
          @input=${(event: Event) => write({ comment: typed(event) })}></textarea>
        ${[problem(), shown.newerReview].map(line => (line ? html`<p class="problem" role="alert">${line}</p>` : ''))}</div>`,
  };
  go(screen);
}
