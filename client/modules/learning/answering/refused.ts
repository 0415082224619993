/**
 * The screen of answers that the server refused. They don't count, but students can show them to a teacher on this
 * phone, and delete them afterwards.
 */
import './answering.css';
import { html } from 'lit-html';
import { learningCodes } from '../../../../contract/codes.ts';
import { letter, readOptions } from '../../../../contract/paper.ts';
import { readKeptReply } from '../../../../contract/replies.ts';
import { sittingService } from '../../../../contract/services/exams.ts';
import { testService } from '../../../../contract/services/tests.ts';
import { dateText, hourText, serverText } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { message } from '../../../kit/messages.ts';
import { askSure, closeScreen, go, type Screen } from '../../../kit/screens.ts';
import { filesOf } from '../paper-view.ts';
import { outbox, type Refusal, updateRefusedCount } from './answers.ts';
import { paperPrefix, readAllKept, refusedPrefix, removeKept } from './kept.ts';
import type { KeptPaper } from './papers.ts';
import { testQuestionId } from './stored-answers.ts';

/** The question of an answer. */
interface Question {
  /** The title of the exam or test. */
  title: string;
  text: string;
  /** Turns a stored answer into what the screen shows: the number of an option becomes the option's text. */
  wordsOf(answer: string): string;
}
const reasons: Record<number, string> = {
  [learningCodes.otherDevice]: 'It was given after another phone had taken the exam over.',
  [learningCodes.examOver]: 'It came too late.',
};
const asTyped = (answer: string) => answer;
/** A refused answer with its question. The question is missing if its paper is no longer stored on this phone. */
type RefusedAnswer = Refusal & Partial<Question>;
const state = store({ rows: [] as readonly RefusedAnswer[] });

/** The questions of a stored paper, each with the id that its answer has in the field `question`. */
type Questions = [id: string, Question][];
function questionsOfExam({ title, reply }: KeptPaper): Questions {
  const { questions } = readKeptReply(sittingService.methods.openPaper.reply, reply);
  return questions.map(({ id, text, type, options }) => {
    const optionText = (answer: string) =>
      answer && `${letter(Number(answer))}. ${readOptions(options)[Number(answer)]}`;
    return [id, { title, text, wordsOf: type === 'options' ? optionText : asTyped }];
  });
}
function questionsOfTest({ title, reply }: KeptPaper): Questions {
  const { questions } = readKeptReply(testService.methods.start.reply, reply);
  return questions.map(({ key, text, option1, option2, option3, option4, option5 }, index) => {
    const texts = [option1, option2, option3, option4, option5];
    // A test numbers its options from 1, an exam from 0.
    const optionText = (answer: string) => texts[Number(answer) - 1] ?? answer;
    // The questions of an answer sheet are on printed paper, so the app has only their numbers.
    const words = text ? { text, wordsOf: optionText } : { text: `Question ${index + 1}`, wordsOf: asTyped };
    return [testQuestionId(key), { title, ...words }];
  });
}
function questionsOf(paper: KeptPaper) {
  // Only the reply of a test has `choices`. Earlier versions of the app stored them as `res`.
  const isTest = 'choices' in paper.reply || 'res' in paper.reply;
  return isTest ? questionsOfTest(paper) : questionsOfExam(paper);
}
async function open() {
  const papers = await readAllKept<KeptPaper>(paperPrefix);
  const questions = new Map(papers.flatMap(questionsOf));
  const refusals = await readAllKept<Refusal>(refusedPrefix);
  state.rows = refusals.map(refusal => ({ ...refusal, ...questions.get(refusal.question) }));
  go(screen);
}
async function remove() {
  if (!(await askSure('Delete: answers that were not taken', { danger: true }))) return;
  await removeKept(state.rows.map(({ question }) => refusedPrefix + question));
  await updateRefusedCount();
  await closeScreen(screen);
}
const row = ({ title, text, wordsOf = asTyped, answer = '', files = '', given, code }: RefusedAnswer) => {
  const time = serverText(given);
  return html`<li class="card"><small>${title ?? 'Answer'} · ${dateText(time, 'dd-Mmm')} ${hourText(time)}</small>
    ${text ? html`<b class="words">${text}</b>` : ''}<p class="words">${wordsOf(answer)}</p>
    ${filesOf(files)}<small>${reasons[code] ?? message(code)}</small></li>`;
};
const screen: Screen = {
  title: 'Not taken',
  cssClass: 'refused-answers',
  hidesMenu: true,
  actions: () => [{ label: 'Delete', danger: true, run: remove }],
  view: () => html`<p class="hint">These answers don't count. They stay on this phone until you delete them, so that you can
      show them to your teacher.</p><ul class="list" aria-label="Answers that were not taken">${state.rows.map(row)}</ul>`,
};
/** A button that opens the refused answers. Empty if there are none. */
export const refusedAnswersLink = () =>
  outbox.refusedCount
    ? html`<button class="quiet refused-link" @click=${open}>${
        outbox.refusedCount === 1 ? '1 answer was' : `${outbox.refusedCount} answers were`
      } not taken</button>`
    : '';
