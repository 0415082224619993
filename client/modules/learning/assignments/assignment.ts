/** What the screens of teachers and students share: an assignment's head and worksheet, its dates, its stars. */
import './assignments.css';
import { html } from 'lit-html';
import { type Attachment, readStoredList } from '../../../../contract/attachments.ts';
import { type AssignmentRow, assignmentService } from '../../../../contract/services/assignments.ts';
import { serviceOf } from '../../../frame/server.ts';
import { showAttachments } from '../../../kit/attachments.ts';
import { clockText, dateText, dayHere, serverTime } from '../../../kit/dates.ts';
import { icon } from '../../../kit/icons.ts';
import { richText } from '../../../kit/richtext.ts';
import { managesCourses } from '../rights.ts';

export const service = serviceOf(assignmentService);

/** The device's day of a server's time, "yyyy-mm-dd". */
export const dayOf = (time: string) => clockText(serverTime(time).getTime()).slice(0, 10);
export const shortDay = (time: string) => dateText(dayOf(time), 'dd-Mmm');
export const daysLeft = (due: string) => Math.round((Date.parse(dayOf(due)) - Date.parse(dayHere())) / 86_400_000);
const inWords = new Intl.RelativeTimeFormat('en', { numeric: 'auto' });
export const dueText = (due: string) => `Submit ${inWords.format(daysLeft(due), 'day')}`;

interface Named {
  title: string;
  subject: string;
}
export const titleOf = ({ title, subject }: Named) => `${title} (${subject})`;

interface Given extends Named {
  created: string;
  instructions: string;
}
type Worksheet = { file: string; name: string; size: number; duration: string | null };
/** What was handed out. `more` stands beside the day on which it was given. */
export const headView = (assignment: Given, more: unknown, [file]: readonly Worksheet[]) => html`
  <article class="card">
    <p class="dates"><span>Created : ${shortDay(assignment.created)}</span>${more}</p>
    <h2>${titleOf(assignment)}</h2>
    ${assignment.instructions ? html`<p class="words"><b>Instructions - </b>${richText(assignment.instructions)}</p>` : ''}
    ${file ? showAttachments([{ id: file.file, name: file.name, size: file.size, duration: file.duration ?? '' }]) : ''}
  </article>`;
/** What was answered. */
export const answerView = (text: string, list: string) => {
  const files: Attachment[] = readStoredList(list);
  return html`<p class="words"><b>Answer - </b>${richText(text)}</p>${files.length ? showAttachments(files) : ''}`;
};

export const factsView = ({ submitted, reviewed, place, author }: AssignmentRow) => html`
  <small class="facts"><span>${submitted} Submitted</span><span>${reviewed} Reviewed</span><span>${place}</span>${
    managesCourses() ? html`<span>by ${author}</span>` : ''
  }</small>`;

const five = [1, 2, 3, 4, 5];
export const starsView = (rating: number) =>
  html`<span class="stars" role="img" aria-label="${rating} of 5 stars">${five.map(
    star => html`<i class=${star <= rating ? 'lit' : ''}>${icon('star')}</i>`,
  )}</span>`;
export const starButtons = (rating: number, rate: (rating: number) => unknown) =>
  html`<span class="stars" role="radiogroup" aria-label="Rating">${five.map(
    star => html`<button role="radio" aria-label="${star} of 5 stars" aria-checked=${star === rating}
      class=${star <= rating ? 'lit' : ''} @click=${() => rate(star)}>${icon('star')}</button>`,
  )}</span>`;
