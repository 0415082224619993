/** A test on the screen, while it is taken and afterwards: a quiz question by question, an answer sheet as a whole. */
import './sheet.css';
import { html } from 'lit-html';
import { type GivenTest, noOption, type TestQuestion } from '../../../../contract/services/tests.ts';
import { drawn } from '../../../kit/draw.ts';
import { closeScreen, go, type Screen, showOverlay } from '../../../kit/screens.ts';
import { countdown, savedText } from '../answering/countdown.ts';
import { type Cell, cellList, choiceList, legend, progressLine } from '../answering/views.ts';
import { countsUp, takenMs } from './elapsed.ts';
import {
  answeredCount,
  choiceOf,
  choose,
  currentQuestion,
  optionResult,
  paper,
  resultOf,
  saveNow,
  submit,
  timeText,
} from './paper.ts';
import { answerRows } from './rows.ts';

const isQuiz = () => paper.test.type === 'quiz';
const isWithheld = () => !paper.isOpen && paper.questions.every(({ answer }) => answer === null);
const progress = () => {
  const count = answeredCount();
  const all = paper.questions.length;
  const duration = !paper.isOpen && countsUp(paper.test) ? ` in ${timeText(takenMs())}` : '';
  return html`${progressLine({
    attempted: `${count}/${all}${duration}`,
    ...(paper.isOpen && {
      time: { label: countsUp(paper.test) ? 'Time' : 'Time left', text: countdown.text },
      state: savedText,
    }),
    ...(isWithheld() && { state: () => 'The right answers come later' }),
  })}<progress aria-label="Answered" value=${count} max=${all}></progress>`;
};

/* A quiz */

async function show(at: number) {
  paper.current = (at + paper.questions.length) % paper.questions.length;
  await drawn();
  document.querySelector('.test-paper > .body')?.scrollTo(0, 0);
}
const lookText = {
  open: 'not answered',
  answered: 'answered',
  right: 'right',
  wrong: 'wrong',
} as const;
const lookOf = (question: TestQuestion) => resultOf(question) ?? (choiceOf(question) ? 'answered' : 'open');
function showNavigator() {
  const open = (at: number) => () => {
    close();
    void show(at);
  };
  const cell = (question: TestQuestion, at: number): Cell => {
    const look = lookOf(question);
    return { label: String(at + 1), look, text: lookText[look], current: at === paper.current, open: open(at) };
  };
  const { open: notAnswered, answered, right, wrong } = lookText;
  const close = showOverlay(
    'Questions',
    () => html`${cellList(paper.questions.map(cell))}
      ${legend(paper.questions.some(resultOf) ? { right, wrong } : { answered, open: notAnswered })}`,
    { kind: 'sheet' },
  );
}

function questionView() {
  const question = currentQuestion();
  const { text: asked, option1, option2, option3, option4, option5 } = question;
  const options = [option1, option2, option3, option4, option5].filter(text => text !== noOption);
  return html`<article class="card"><small>${paper.current + 1} of ${paper.questions.length}</small>
    <h2 class="words">${asked}</h2>
    ${choiceList(
      options.map((text, at) => {
        const look = optionResult(question, at + 1);
        const isOwn = choiceOf(question) === at + 1;
        const note = isOwn ? 'Your Answer' : 'Correct';
        return {
          mark: String(at + 1),
          text,
          look,
          note: look && note,
          chosen: isOwn,
          choose: paper.isOpen ? () => choose(question, at + 1) : undefined,
        };
      }),
    )}</article>`;
}

/* An answer sheet */

const rowsView = () =>
  answerRows(paper.questions, {
    options: paper.test.options,
    chosen: choiceOf,
    choose: paper.isOpen ? choose : undefined,
    result: optionResult,
  });

/** What a test is about, before it is started. */
export function describe({ title, text }: GivenTest, when: unknown, start: () => unknown) {
  const description: Screen = {
    title,
    look: 'test-description',
    full: true,
    actions: () => [{ label: 'Start', run: begin }],
    view: () => html`<section class="card"><h2>Description</h2><p class="words">${text}</p>${when}</section>`,
  };
  async function begin() {
    await closeScreen(description);
    await start();
  }
  go(description);
}

const sheetOf = (afterLeaving: () => void): Screen => ({
  title: () => paper.test.title,
  look: 'test-paper',
  full: true,
  heading: () => html`<h1 tabindex="-1">${paper.test.title}</h1>
    ${paper.isOpen ? html`<button class="word" @click=${submit}>Submit</button>` : ''}`,
  actions() {
    if (!isQuiz()) return paper.isOpen ? [{ label: 'Save', run: saveNow }] : [];
    return [
      { label: 'Questions', icon: 'menu', run: showNavigator },
      { label: 'Previous', run: () => show(paper.current - 1) },
      { label: 'Next', run: () => show(paper.current + 1) },
    ];
  },
  afterLeaving() {
    countdown.stop();
    afterLeaving();
  },
  view: () => html`${progress()}${isQuiz() ? questionView() : rowsView()}`,
});
/** Shows the test that was loaded. */
export const showSheet = (afterLeaving: () => void) => go(sheetOf(afterLeaving));
