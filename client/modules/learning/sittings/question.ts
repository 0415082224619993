/** Two screens of an exam: one question with its answer, and the navigator, which lists all questions by number. */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { letter, limits, marksText, readOptions } from '../../../../contract/paper.ts';
import type { SittingQuestion } from '../../../../contract/services/exams.ts';
import { drawn } from '../../../kit/draw.ts';
import { closeScreen, go, goBack, type HeadingAction, type Screen } from '../../../kit/screens.ts';
import { ticked, typed } from '../../../kit/typed.ts';
import { choiceList, legend, questionButtons } from '../answering/views.ts';
import { questionContent } from '../paper-view.ts';
import {
  answerableRows,
  answerTo,
  changeAnswer,
  changeTag,
  currentRow,
  isAnswered,
  paper,
  progressView,
  type Row,
} from './paper.ts';

const stateOf = ({ question }: Row) => {
  if (answerTo(question).review) return 'review';
  return isAnswered(question) ? 'answered' : 'open';
};
const stateText = { review: 'marked for review', answered: 'answered', open: 'not answered' } as const;
/** Whether the student has tapped "Prev" or "Next" since a question or the navigator was opened. */
let hasMoved = false;
export const navigatorAction = (): HeadingAction => ({
  label: 'Navigator',
  run() {
    hasMoved = false;
    go(navigator);
  },
});
const navigator: Screen = {
  title: 'Navigator',
  // Runs when the student comes back from a question. After "Prev" or "Next", the navigator then closes too, and the
  // student sees the whole paper with all answers.
  refresh: () => hasMoved && closeScreen(navigator),
  actions: () => [{ label: 'Full View', run: () => goBack() }],
  view: () => html`${progressView()}
    ${questionButtons(
      answerableRows().map((row, index) => ({
        label: row.label,
        status: stateOf(row),
        statusText: stateText[stateOf(row)],
        current: index === paper.current,
        open: () => openQuestion(row.question),
      })),
    )}
    ${legend(stateText)}`,
};

/* One question at a time */

export function openQuestion(question: SittingQuestion) {
  hasMoved = false;
  paper.current = answerableRows().findIndex(row => row.question === question);
  go(oneQuestion);
}
async function move(by: 1 | -1) {
  if (!mayLeave('on')) return;
  hasMoved = true;
  paper.current += by;
  await drawn();
  document.querySelector('.one-question > .body')?.scrollTo(0, 0);
  // A screen reader then reads the new question.
  document.querySelector<HTMLElement>('.one-question h2')?.focus();
}
const mayLeave = (way: 'on' | 'back') => paper.settings.mayLeaveQuestion?.(currentRow()!.question, way) ?? true;

/** Students can't copy, cut or paste the text of an answer. */
const preventCopying = (event: Event) => event.preventDefault();
function answerField(question: SittingQuestion) {
  const { answer } = answerTo(question);
  const write = (event: Event) => {
    const isTyping = true;
    changeAnswer(question, { answer: typed(event) }, isTyping);
  };
  if (question.type === 'words') {
    return html`<div class="field"><textarea rows="6" aria-label="Answer" placeholder="Type your answer here" maxlength=${limits.answer}
        .value=${live(answer)} @cut=${preventCopying} @copy=${preventCopying} @paste=${preventCopying} @drop=${preventCopying}
        @input=${write}
      ></textarea></div>${paper.settings.photosView?.(question) ?? ''}`;
  }
  return choiceList(
    readOptions(question.options).map((text, index) => ({
      label: letter(index),
      text,
      chosen: answer === String(index),
      choose: () => changeAnswer(question, { answer: String(index) }),
    })),
  );
}
const oneQuestion: Screen = {
  title: () => paper.settings.heading,
  cssClass: 'one-question',
  hidesMenu: true,
  mayLeave: () => mayLeave('back'),
  actions() {
    const isLast = paper.current === answerableRows().length - 1;
    const { endExam } = paper.settings;
    return [
      ...(paper.current > 0 ? [{ label: 'Prev', run: () => move(-1) }] : []),
      ...(isLast ? [] : [{ label: 'Next', run: () => move(1) }]),
      ...(isLast && endExam ? [{ label: 'Exit', run: endExam }] : []),
    ];
  },
  view() {
    const { question, label, stem } = currentRow()!;
    const marksLabel = paper.settings.marksHidden ? '' : marksText(question.marks);
    return html`${progressView()}
      <article class="card" aria-label=${label}>
        <h2 tabindex="-1">${label}<span class="spoken">, </span>
          ${marksLabel ? html`<span class="tag">${marksLabel}</span><span class="spoken">, </span>` : ''} ${changeTag(question)}</h2>
        ${stem ? html`<div class="stem">${questionContent(stem)}</div>` : ''}${questionContent(question)}
        ${answerField(question)}
        <label class="field check"><span>Mark for review</span><input type="checkbox"
          .checked=${live(answerTo(question).review)}
          @change=${(event: Event) => changeAnswer(question, { review: ticked(event) })}></label>
      </article>`;
  },
};
