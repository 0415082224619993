/**
 * The screen of a test, while a student takes it and afterwards. A quiz shows one question at a time, an answer sheet
 * all its rows.
 */
import './sheet.css';
import { html } from 'lit-html';
import { type GivenTest, type TestQuestion, unusedOption } from '../../../../contract/services/tests.ts';
import { drawn } from '../../../kit/draw.ts';
import { closeScreen, go, type Screen, showOverlay } from '../../../kit/screens.ts';
import { countdown, savedText } from '../answering/countdown.ts';
import { choiceList, legend, progressLine, type QuestionButton, questionButtons } from '../answering/views.ts';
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
/** Whether the test is over for this student, but the right answers are not shown yet. */
const areAnswersWithheld = () => !paper.isOpen && paper.questions.every(({ answer }) => answer === null);
const progress = () => {
  const count = answeredCount();
  const total = paper.questions.length;
  const { isOpen } = paper;
  // The clock of a chapter's test counts up, because such a test has no end.
  const clockLabel = countsUp(paper.test) ? 'Time' : 'Time left';
  const duration = !isOpen && countsUp(paper.test) ? ` in ${timeText(takenMs())}` : '';
  const noteAfterTest = areAnswersWithheld() ? 'The right answers come later' : undefined;
  return html`${progressLine({
    attempted: `${count}/${total}${duration}`,
    time: isOpen ? { label: clockLabel, text: countdown.text } : undefined,
    note: isOpen ? savedText() : noteAfterTest,
  })}<progress aria-label="Answered" value=${count} max=${total}></progress>`;
};

/* A quiz */

/** Shows the question with this index. The first question comes after the last one. */
async function showQuestion(index: number) {
  paper.current = (index + paper.questions.length) % paper.questions.length;
  await drawn();
  document.querySelector('.test-paper > .body')?.scrollTo(0, 0);
  // A screen reader then reads the new question.
  document.querySelector<HTMLElement>('.test-paper h2')?.focus();
}
const statusText = {
  open: 'not answered',
  answered: 'answered',
  right: 'right',
  wrong: 'wrong',
} as const;
const statusOf = (question: TestQuestion) => resultOf(question) ?? (choiceOf(question) ? 'answered' : 'open');
/** Opens the numbers of all questions. Their colours show each question's status, and a tap leads to the question. */
function showNavigator() {
  const buttonOf = (question: TestQuestion, index: number): QuestionButton => {
    const status = statusOf(question);
    return {
      label: String(index + 1),
      status,
      statusText: statusText[status],
      current: index === paper.current,
      open() {
        close();
        void showQuestion(index);
      },
    };
  };
  const { open, answered, right, wrong } = statusText;
  const close = showOverlay(
    'Questions',
    () => html`${questionButtons(paper.questions.map(buttonOf))}
      ${legend(paper.questions.some(resultOf) ? { right, wrong } : { answered, open })}`,
    { kind: 'sheet' },
  );
}

/** The word beside an option. Once the answers are shown, the student's choice and the right option have one. */
function noteBeside(question: TestQuestion, option: number) {
  if (!optionResult(question, option)) return undefined;
  return choiceOf(question) === option ? 'Your Answer' : 'Correct';
}
function questionView() {
  const question = currentQuestion();
  const { text: asked, option1, option2, option3, option4, option5 } = question;
  // Only the last options can be unused, so the others keep their numbers.
  const options = [option1, option2, option3, option4, option5].filter(text => text !== unusedOption);
  return html`<article class="card"><small>${paper.current + 1} of ${paper.questions.length}</small>
    <h2 class="words" tabindex="-1">${asked}</h2>
    ${choiceList(
      options.map((text, index) => {
        const option = index + 1;
        return {
          label: String(option),
          text,
          result: optionResult(question, option),
          note: noteBeside(question, option),
          chosen: choiceOf(question) === option,
          choose: paper.isOpen ? () => choose(question, option) : undefined,
        };
      }),
    )}</article>`;
}

/* An answer sheet */

const rowsView = () =>
  answerRows(paper.questions, {
    optionCount: paper.test.options,
    chosen: choiceOf,
    choose: paper.isOpen ? choose : undefined,
    result: optionResult,
  });

/* The screens */

/** Opens a screen that says what a test is about and how long or when it can be taken. Its button starts the test. */
export function showDescription({ title, text }: GivenTest, times: unknown, start: () => unknown) {
  const description: Screen = {
    title,
    cssClass: 'test-description',
    hidesMenu: true,
    actions: () => [{ label: 'Start', run: begin }],
    view: () => html`<section class="card"><h2>Description</h2><p class="words">${text}</p>${times}</section>`,
  };
  async function begin() {
    await closeScreen(description);
    await start();
  }
  go(description);
}

const submitAction = { label: 'Submit', run: submit, staysInHeading: true };
const paperScreen = (reloadList: () => void): Screen => ({
  title: () => paper.test.title,
  cssClass: 'test-paper',
  hidesMenu: true,
  actions() {
    if (!isQuiz()) return paper.isOpen ? [submitAction, { label: 'Save', run: saveNow }] : [];
    return [
      ...(paper.isOpen ? [submitAction] : []),
      { label: 'Questions', icon: 'menu', run: showNavigator },
      { label: 'Previous', run: () => showQuestion(paper.current - 1) },
      { label: 'Next', run: () => showQuestion(paper.current + 1) },
    ];
  },
  afterLeaving() {
    countdown.stop();
    reloadList();
  },
  view: () => html`${progress()}${isQuiz() ? questionView() : rowsView()}`,
});
/** Opens the screen for the test that was loaded into `paper`. `reloadList` is called when the student leaves it. */
export const showSheet = (reloadList: () => void) => go(paperScreen(reloadList));
