/** One assignment with what each student made of it, and the teacher's word on that. */
import { html } from 'lit-html';
import { text } from '../../../../contract/rules.ts';
import { type AssignmentRow, limits, type SubmissionRow } from '../../../../contract/services/assignments.ts';
import { ask } from '../../../kit/ask.ts';
import { readDraft, writeDraft } from '../../../kit/drafts.ts';
import { store } from '../../../kit/draw.ts';
import { checkRule } from '../../../kit/rules.ts';
import { askSure, closeScreen, go, type Screen } from '../../../kit/screens.ts';
import { typed } from '../../../kit/typed.ts';
import { answerOf, factsOf, headOf, service, shortDay, starButtons, stars, titleOf } from './parts.ts';

type Files = Awaited<ReturnType<typeof service.assignment>>['files'];
const state = store({
  assignment: {} as AssignmentRow,
  files: [] as Files,
  submissions: [] as SubmissionRow[],
});
let changed: () => unknown = () => {};

async function load(key: string) {
  const reply = await ask(service.assignment({ assignment: key }), { cover: true });
  const [assignment] = reply?.assignments ?? [];
  if (reply && assignment) Object.assign(state, { assignment, files: reply.files, submissions: reply.submissions });
  return !!assignment;
}
export async function openReviews({ key }: AssignmentRow, done: () => unknown) {
  changed = done;
  if (await load(key)) go(details);
}

/** One that was given back still has what was sent before. */
const isNew = ({ state: at, text, files }: SubmissionRow) => at === 'N' && !text && !files;
const student = (
  one: SubmissionRow,
) => html`<li class="record"><div class="row"><span class="text"><b>${one.student}</b>
  ${isNew(one) ? html`<small>Nothing submitted yet</small>` : stars(Number(one.rating))}
  ${one.state === 'N' && !isNew(one) ? html`<small>Given back</small>` : ''}</span></div>
  ${
    one.state === 'N'
      ? ''
      : html`<button class="chip" aria-label="Review ${one.student}" @click=${() => review(one)}>Review</button>`
  }</li>`;
const details: Screen = {
  title: 'Assign Assignment',
  look: 'assignment',
  full: true,
  view: () => html`
    ${headOf(state.assignment, html`<span>Submit by : ${shortDay(state.assignment.due)}</span>`, state.files)}
    ${factsOf(state.assignment)}
    <ul class="list" aria-label="Students">${state.submissions.map(student)}</ul>`,
};

const open = store({ submission: {} as SubmissionRow, rating: 0, comment: '' });
const problem = () => checkRule(open.comment.trim(), text(0, limits.text));
const draftOf = ({ key }: SubmissionRow) => `review ${key}`;
/** What was begun is still there when the teacher, or the page, comes back. */
function review(submission: SubmissionRow) {
  const { rating, comment } = submission;
  const begun = JSON.parse(readDraft(draftOf(submission)) || '{}');
  Object.assign(open, { submission, rating: Number(rating), comment, ...begun });
  go(reviewing);
}
function write(change: Partial<Pick<typeof open, 'rating' | 'comment'>>) {
  Object.assign(open, change);
  writeDraft(draftOf(open.submission), JSON.stringify({ rating: open.rating, comment: open.comment }));
}
const decide = (answer: 'Y' | 'N') => async () => {
  const { submission, rating, comment } = open;
  if (problem()) return;
  if (!(await askSure(`${answer === 'Y' ? 'Accept' : 'Reassign'}: ${submission.student}`))) return;
  const call = service.reviewSubmission({ state: answer, rating, comment: comment.trim(), submission: submission.key });
  if (!(await ask(call))) return;
  writeDraft(draftOf(submission), '');
  await closeScreen(reviewing);
  void changed();
  await load(state.assignment.key);
};
const reviewing: Screen = {
  title: 'Review Assignment',
  look: 'assignment',
  full: true,
  actions: () => [
    { label: 'Reassign', run: decide('N') },
    { label: 'Accept', run: decide('Y') },
  ],
  view: () => html`
    <section class="card"><h2>${titleOf(state.assignment)}</h2><p>${open.submission.student}</p>
      ${answerOf(open.submission.text, open.submission.files)}</section>
    <div class="form">
      ${starButtons(open.rating, rating => write({ rating }))}
      <textarea class="input" rows="4" aria-label="Type your comment" placeholder="Type your comment" .value=${open.comment}
        @input=${(event: Event) => write({ comment: typed(event) })}></textarea>
      ${problem() ? html`<p class="problem" role="alert">${problem()}</p>` : ''}</div>`,
};
