/** Answers that the server did not take: they don't count, but stay on this phone, where a teacher can be shown them. */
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
import { inTest, outbox, type Refusal, readAllKept, refusedName } from './answers.ts';
import { type KeptPaper, paperName } from './papers.ts';

interface Asked {
  title: string;
  text: string;
  /** What is written of an answer. */
  words(answer: string): string;
}
const reasons: Record<number, string> = {
  [learningCodes.otherDevice]: 'It was given after another phone had taken the exam over.',
  [learningCodes.examOver]: 'It came too late.',
};
const plain = (answer: string) => answer;
const state = store({ rows: [] as readonly (Refusal & Partial<Asked>)[] });

const inExam = ({ title, reply }: KeptPaper) =>
  replyFromBefore(sittingService.methods.openPaper.reply, reply).questions.map(
    ({ id, text, type, options }): [string, Asked] => {
      const chosen = (answer: string) => answer && `${letter(Number(answer))}. ${readOptions(options)[Number(answer)]}`;
      return [id, { title, text, words: type === 'options' ? chosen : plain }];
    },
  );
const inOneTest = ({ title, reply }: KeptPaper) =>
  replyFromBefore(testService.methods.start.reply, reply).questions.map((question, at): [string, Asked] => {
    const { key, text, option1, option2, option3, option4, option5 } = question;
    const chosen = (answer: string) =>
      (text ? [option1, option2, option3, option4, option5][Number(answer) - 1] : answer) ?? answer;
    return [inTest(key), { title, text: text || `Question ${at + 1}`, words: chosen }];
  });
async function open() {
  // The choices of a test come beside its questions; earlier versions kept them as `res`.
  const isTest = ({ reply }: KeptPaper) => 'choices' in reply || 'res' in reply;
  const papers = await readAllKept<KeptPaper>(paperName);
  const asked = new Map(papers.flatMap(paper => (isTest(paper) ? inOneTest(paper) : inExam(paper))));
  state.rows = (await readAllKept<Refusal>(refusedName)).map(row => ({ ...row, ...asked.get(row.question) }));
  go(screen);
}
const row = ({ title, text, words = plain, answer = '', files = '', given, code }: (typeof state.rows)[number]) => {
  const time = serverText(given);
  return html`<li class="card"><small>${title ?? 'Answer'} · ${dateText(time, 'dd-Mmm')} ${hourText(time)}</small>
    ${text ? html`<b class="words">${text}</b>` : ''}<p class="words">${words(answer)}</p>
    ${filesOf(files)}<small>${reasons[code] ?? message(code)}</small></li>`;
};
const screen: Screen = {
  title: 'Not taken',
  look: 'refused-answers',
  full: true,
  view: () => html`<p class="hint">These answers don't count. They stay on this phone, so that you can show them to your
      teacher.</p><ul class="list" aria-label="Answers that were not taken">${state.rows.map(row)}</ul>`,
};
/** The way there, where there are any. */
export const refusedLink = () =>
  outbox.refused
    ? html`<button class="quiet" @click=${open}>${
        outbox.refused === 1 ? '1 answer was' : `${outbox.refused} answers were`
      } not taken</button>`
    : '';
