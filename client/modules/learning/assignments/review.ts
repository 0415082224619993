/** One assignment with what each student made of it, and the teacher's word on that. */
import { html } from 'lit-html';
import { type AssignmentRow, limits, type SubmissionRow } from '../../../../contract/services/assignments.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { say } from '../../../kit/messages.ts';
import { checkRule } from '../../../kit/rules.ts';
import { go, goBack, type Screen, showConfirm } from '../../../kit/screens.ts';
import { answerOf, factsOf, headOf, service, shortDay, starButtons, stars, titleOf } from './parts.ts';

type Files = Awaited<ReturnType<typeof service.getAsmtDta>>['nts'];
const state = store({
  assignment: {} as AssignmentRow,
  files: [] as Files,
  submissions: [] as SubmissionRow[],
});
let changed: () => unknown = () => {};

async function load(key: string) {
  const reply = await ask(service.getAsmtDta({ assignment: key }), { cover: true });
  const [assignment] = reply?.schRes ?? [];
  if (reply && assignment) Object.assign(state, { assignment, files: reply.nts, submissions: reply.subLst });
  return !!assignment;
}
export async function openReviews({ key }: AssignmentRow, done: () => unknown) {
  changed = done;
  if (await load(key)) go(details);
}

const student = (
  one: SubmissionRow,
) => html`<li class="record"><div class="row"><span class="text"><b>${one.student}</b>
  ${one.state === 'N' && one.rating === '0' ? html`<small>Nothing submitted yet</small>` : stars(Number(one.rating))}</span></div>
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
function review(submission: SubmissionRow) {
  Object.assign(open, { submission, rating: Number(submission.rating), comment: submission.comment });
  go(reviewing);
}
const decide = (answer: 'Y' | 'N') => async () => {
  const { submission, rating, comment } = open;
  const problem = checkRule(comment.trim(), `O_X_X_0_${limits.text}`);
  if (problem) return say(problem);
  if (!(await showConfirm())) return;
  const call = service.rvwAsmt({ state: answer, rating, comment: comment.trim(), submission: submission.key });
  if (!(await ask(call, { cover: true }))) return;
  await goBack(true);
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
      ${starButtons(open.rating, rating => {
        open.rating = rating;
      })}
      <textarea class="input" rows="4" aria-label="Type your comment" placeholder="Type your comment" .value=${open.comment}
        @input=${(event: Event) => {
          open.comment = (event.target as HTMLTextAreaElement).value;
        }}></textarea></div>`,
};
