/** The list of questions, for a lesson and for the screen of open questions. */
import './questions.css';
import { html, nothing } from 'lit-html';
import {
  isDuplicate,
  type QuestionRow,
  questionService,
  readAccepted,
} from '../../../../contract/services/questions.ts';
import { readTopics } from '../../../../contract/tags.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isStudent } from '../../../frame/session.ts';
import { type ListLooks, listOf } from '../../../kit/list.ts';
import { richText } from '../../../kit/richtext.ts';
import { optionsButton } from '../../../kit/screens.ts';
import { shortCount, todayOrAgo } from './words.ts';

export const service = serviceOf(questionService);

export const answersAndViews = ({ answers, views }: QuestionRow) =>
  html`<span><b>${answers}</b> answers</span><span>${shortCount(views)} views</span>`;

/** "asked 3 days ago - Meera Das (7-B)". Students don't see who has asked. Servers may leave out the time. */
export function askedLine({ time, author, place }: QuestionRow) {
  if (!time) return 'asked few days ago';
  const asked = `asked ${todayOrAgo(time)}`;
  if (isStudent) return asked;
  return place ? `${asked} - ${author} (${place})` : `${asked} - ${author}`;
}
export const topicTags = ({ topics }: QuestionRow) =>
  readTopics(topics).map(({ name }) => html`<span class="tag">${name}</span>`);

export const stateTags = (question: QuestionRow) => [
  question.closed ? html`<span class="tag">Closed</span>` : '',
  isDuplicate(question) ? html`<span class="tag warn">Duplicate</span>` : '',
];

function answerLine(question: QuestionRow) {
  const accepted = readAccepted(question.accepted);
  return accepted
    ? html`<p class="told"><b>Answer - </b>${richText(accepted.text)}</p>
        <p class="by"> - ${accepted.author} <time>${todayOrAgo(accepted.time)}</time></p>`
    : html`<p class="told unanswered">No answer yet</p>`;
}

interface ListSettings {
  open(question: QuestionRow): unknown;
  /** The question that is open beside the list in a wide window. */
  current?: QuestionRow | undefined;
  /** Opens the menu of a question. Undefined for people who may not manage questions. */
  options?: ((question: QuestionRow) => unknown) | undefined;
}
export const questionList = (
  questions: readonly QuestionRow[],
  { open, options, current }: ListSettings,
  looks: ListLooks<QuestionRow>,
) =>
  listOf(
    questions,
    question => html`<li class="card" aria-current=${question.id === current?.id ? 'true' : nothing}>
      <header><p>${askedLine(question)}</p>
        ${stateTags(question)}
        ${options ? optionsButton(question.text, () => options(question)) : ''}</header>
      <button class="ques" @click=${() => open(question)}>${question.text}</button>
      ${answerLine(question)}
      <footer>${topicTags(question)}<p class="counts"><span><b>${question.likes}</b> votes</span>${answersAndViews(question)}</p></footer>
    </li>`,
    { cssClass: 'questions', label: 'Questions', ...looks },
  );
