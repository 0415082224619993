/** What the assignment screens of teachers and of students share: title, worksheet, dates and stars. */
import './assignments.css';
import { html } from 'lit-html';
import { type Attachment, readStoredList } from '../../../../contract/attachments.ts';
import { dayLength } from '../../../../contract/dates.ts';
import { type AssignmentRow, assignmentService } from '../../../../contract/services/assignments.ts';
import { serviceOf } from '../../../frame/server.ts';
import { showAttachments } from '../../../kit/attachments.ts';
import { clockText, dateText, dayHere, serverTime } from '../../../kit/dates.ts';
import { icon } from '../../../kit/icons.ts';
import { richText } from '../../../kit/richtext.ts';
import { managesCourses } from '../rights.ts';

export const service = serviceOf(assignmentService);

/** The day of a server time in the device's time zone, "yyyy-mm-dd". */
const dayOf = (time: string) => clockText(serverTime(time).getTime()).slice(0, 10);
export const shortDay = (time: string) => dateText(dayOf(time), 'dd-Mmm');
/** Counted by the days of the device's time zone, in which the screen shows the last day too. */
export const daysLeft = (due: string) => Math.round((Date.parse(dayOf(due)) - Date.parse(dayHere())) / dayLength);
// Creating a format is slow, but this file is loaded only when somebody opens the assignments.
const dayFormat = new Intl.RelativeTimeFormat('en', { numeric: 'auto' });
/** "Submit today", "Submit in 3 days" */
export const dueText = (due: string) => `Submit ${dayFormat.format(daysLeft(due), 'day')}`;

/** The fields that an assignment has for teachers and for students. */
interface Assignment {
  title: string;
  subject: string;
  created: string;
  instructions: string;
}
export const titleOf = ({ title, subject }: Pick<Assignment, 'title' | 'subject'>) => `${title} (${subject})`;

interface Worksheet {
  /** Its id on the file server. */
  file: string;
  name: string;
  size: number;
  /** The length of a recording as "mm:ss". */
  duration: string | null;
}
const worksheetView = ({ file: id, name, size, duration }: Worksheet) =>
  showAttachments([{ id, name, size, duration: duration ?? '' }]);
/**
 * The card at the top of an assignment's screen. `secondDate` stands beside the date on which it was created. The server
 * sends the worksheet as a list of one.
 */
export const headView = (assignment: Assignment, secondDate: unknown, [worksheet]: readonly Worksheet[]) => html`
  <article class="card">
    <p class="dates"><span>Created : ${shortDay(assignment.created)}</span>${secondDate}</p>
    <h2>${titleOf(assignment)}</h2>
    ${assignment.instructions ? html`<p class="words"><b>Instructions - </b>${richText(assignment.instructions)}</p>` : ''}
    ${worksheet ? worksheetView(worksheet) : ''}
  </article>`;
/** The text and files that a student has submitted. */
export const answerView = (text: string, storedFiles: string) => {
  const files: Attachment[] = readStoredList(storedFiles);
  return html`<p class="words"><b>Answer - </b>${richText(text)}</p>${files.length ? showAttachments(files) : ''}`;
};

/** "3/12 Submitted", "1/12 Reviewed", the class, and for those who manage all courses the author. */
export const factsView = ({ submitted, reviewed, place, author }: AssignmentRow) => html`
  <small class="facts"><span>${submitted} Submitted</span><span>${reviewed} Reviewed</span><span>${place}</span>${
    managesCourses() ? html`<span>by ${author}</span>` : ''
  }</small>`;

const allStars = [1, 2, 3, 4, 5];
export const starsView = (rating: number) =>
  html`<span class="stars" role="img" aria-label="${rating} of 5 stars">${allStars.map(
    star => html`<i class=${star <= rating ? 'lit' : ''}>${icon('star')}</i>`,
  )}</span>`;
export const starButtons = (rating: number, rate: (rating: number) => unknown) =>
  html`<span class="stars" role="radiogroup" aria-label="Rating">${allStars.map(
    star => html`<button role="radio" aria-label="${star} of 5 stars" aria-checked=${star === rating}
      class=${star <= rating ? 'lit' : ''} @click=${() => rate(star)}>${icon('star')}</button>`,
  )}</span>`;
