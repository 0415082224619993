/**
 * Answers that the server did not take: they don't count, but stay on this phone, where a teacher can be shown them.
 */
import './answering.css';
import { html } from 'lit-html';
import { learningCodes } from '../../../../contract/codes.ts';
import { letter, readOptions } from '../../../../contract/paper.ts';
import { replyFromBefore } from '../../../../contract/replies.ts';
import { sittingService } from '../../../../contract/services/exams.ts';
import { testService } from '../../../../contract/services/tests.ts';
import { dateText, hourText, serverText } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { message } from '../../../kit/messages.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { filesOf } from '../paper-view.ts';
import { outbox, type Refusal } from './answers.ts';
import { paperName, readAllKept, refusedName } from './kept.ts';
import type { KeptPaper } from './papers.ts';
import { inTest } from './stored-answers.ts';

/** The question of an answer. */
interface Question {
  /** Of its exam or test. */
  title: string;
  text: string;
  /** What a person reads of an answer: of an option its text. */
  wordsOf(answer: string): string;
}
const reasons: Record<number, string> = {
  [learningCodes.otherDevice]: 'It was given after another phone had taken the exam over.',
  [learningCodes.examOver]: 'It came too late.',
};
const asTyped = (answer: string) => answer;
const state = store({ rows: [] as readonly (Refusal & Partial<Question>)[] });

/** The questions of kept papers, by the names that answers have for them. */
type Questions = [question: string, Question][];
function questionsOfExam({ title, reply }: KeptPaper): Questions {
  const { questions } = replyFromBefore(sittingService.methods.openPaper.reply, reply);
  return questions.map(({ id, text, type, options }) => {
    const optionText = (answer: string) =>
      answer && `${letter(Number(answer))}. ${readOptions(options)[Number(answer)]}`;
    return [id, { title, text, wordsOf: type === 'options' ? optionText : asTyped }];
  });
}
function questionsOfTest({ title, reply }: KeptPaper): Questions {
  const { questions } = replyFromBefore(testService.methods.start.reply, reply);
  return questions.map(({ key, text, option1, option2, option3, option4, option5 }, index) => {
    const texts = [option1, option2, option3, option4, option5];
    const optionText = (answer: string) => texts[Number(answer) - 1] ?? answer;
    // The rows of an answer sheet have no texts.
    const words = text ? { text, wordsOf: optionText } : { text: `Question ${index + 1}`, wordsOf: asTyped };
    return [inTest(key), { title, ...words }];
  });
}
async function open() {
  // The choices of a test come beside its questions; earlier versions kept them as `res`.
  const isTest = ({ reply }: KeptPaper) => 'choices' in reply || 'res' in reply;
  const papers = await readAllKept<KeptPaper>(paperName);
  const questions = new Map(papers.flatMap(paper => (isTest(paper) ? questionsOfTest : questionsOfExam)(paper)));
  const refusals = await readAllKept<Refusal>(refusedName);
  state.rows = refusals.map(refusal => ({ ...refusal, ...questions.get(refusal.question) }));
  go(screen);
}
const row = ({ title, text, wordsOf = asTyped, answer = '', files = '', given, code }: (typeof state.rows)[number]) => {
  const time = serverText(given);
  return html`<li class="card"><small>${title ?? 'Answer'} · ${dateText(time, 'dd-Mmm')} ${hourText(time)}</small>
    ${text ? html`<b class="words">${text}</b>` : ''}<p class="words">${wordsOf(answer)}</p>
    ${filesOf(files)}<small>${reasons[code] ?? message(code)}</small></li>`;
};
const screen: Screen = {
  title: 'Not taken',
  look: 'refused-answers',
  full: true,
  view: () => html`<p class="hint">These answers don't count. They stay on this phone, so that you can show them to your
      teacher.</p><ul class="list" aria-label="Answers that were not taken">${state.rows.map(row)}</ul>`,
};
/** Opens the refused answers, where there are any. */
export const refusedLink = () =>
  outbox.refused
    ? html`<button class="quiet" @click=${open}>${
        outbox.refused === 1 ? '1 answer was' : `${outbox.refused} answers were`
      } not taken</button>`
    : '';
