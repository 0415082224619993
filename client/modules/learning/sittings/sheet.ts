/** The screen of a whole exam paper: first the cover, then the instructions, then all questions by section. */
import './exams.css';
import { html } from 'lit-html';
import { answerText, isStem } from '../../../../contract/paper.ts';
import type { SatQuestion } from '../../../../contract/services/exams.ts';
import { account } from '../../../frame/session.ts';
import { avatar } from '../../../kit/avatar.ts';
import { noRows } from '../../../kit/no-rows.ts';
import type { Screen } from '../../../kit/screens.ts';
import { filesOf, optionList, paperView } from '../paper-view.ts';
import { givenTo, isAnswered, maximumMarks, paper, progress, type Row } from './paper.ts';
import { navigatorAction, openQuestion } from './question.ts';

const isResult = () => paper.around.mode === 'result';
/** How an option looks in the result: the right one, and a wrong one that the student chose, are marked. */
function optionResult({ correct }: SatQuestion, optionIndex: string, isChosen: boolean) {
  if (optionIndex === correct) return { look: 'right', note: isChosen ? 'Your Answer' : 'Correct' };
  return isChosen ? { look: 'wrong', note: 'Your Answer' } : {};
}
const optionsOf = (question: SatQuestion) => {
  const options = optionList(question.options, optionIndex => {
    const isChosen = givenTo(question).answer === optionIndex;
    if (isResult()) return optionResult(question, optionIndex, isChosen);
    return isChosen ? { look: 'own' } : {};
  });
  // A tap on the options opens the question, where one can be chosen. Screen readers use the button below them instead.
  return isResult() ? options : html`<div class="opens" @click=${() => openQuestion(question)}>${options}</div>`;
};
const recheckButton = (question: SatQuestion) =>
  html`<button class="quiet" @click=${() => paper.around.recheck?.(question)}>Recheck</button>`;
function answerOf(question: SatQuestion) {
  const { answer, files } = givenTo(question);
  const { mode, recheck } = paper.around;
  if (!isAnswered(question) || mode === 'preview') return '';
  const text = answerText(question, answer);
  return html`<div class="answer"><small>Answer</small>${text ? html`<p class="words">${text}</p>` : ''}${filesOf(files)}
    ${recheck && !question.recheck ? recheckButton(question) : ''}</div>`;
}
const resultOf = ({ marked, score, marks, remark }: SatQuestion) =>
  html`${marked && !paper.around.marksHidden ? html`<p class="score">Scored : ${score}/${marks}</p>` : ''}${remark ? html`<p class="words"><b>Remark :</b> ${remark}</p>` : ''}`;
function answerButton({ question, label }: Row) {
  const action = isAnswered(question) ? 'Edit Answer' : 'Add Answer';
  return html`<button class="main soft" aria-label="${action}, ${label}"
    @click=${() => openQuestion(question)}>${action}</button>`;
}
function answerBelow(row: Row) {
  const { question } = row;
  if (isStem(question)) return '';
  return html`${answerOf(question)}${isResult() ? resultOf(question) : answerButton(row)}`;
}

/** "Greenfield School - Main". If the branch's name also contains the institute's, that is left out. */
const placeText = () => {
  const branch = (account.branchName ?? '').replace(account.organisationName, '').trim();
  return [account.organisationName, branch].filter(Boolean).join(' - ');
};
const continueButton = (step: typeof paper.step) =>
  html`<button class="main" @click=${() => {
    paper.step = step;
  }}>Continue</button>`;
const logo = `${window.OVConfig.bx_school}downloadOrg/${account.organisation}.jpeg`;
const steps = {
  cover: () => html`<article class="card cover">
    ${avatar(account.organisationName, logo)}<b>${placeText()}</b><h2>${paper.around.heading}</h2>
    <dl>${paper.around.facts.map(([label, value]) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`)}</dl>
    ${paper.around.marksHidden ? '' : html`<p class="score">M. M. : ${maximumMarks()}</p>`}
    ${continueButton(paper.around.instructions ? 'instructions' : 'questions')}</article>`,
  instructions: () => html`<article class="card cover"><h2>Instructions</h2>
    <p class="words">${paper.around.instructions}</p>${continueButton('questions')}</article>`,
  questions: () => html`${isResult() ? '' : progress()}
    ${
      paper.rows.length
        ? paperView(paper.sections, paper.rows, {
            options: optionsOf,
            below: answerBelow,
            marksHidden: paper.around.marksHidden,
          })
        : noRows('worksheet', { text: 'This paper has no questions' })
    }`,
};
export const sheet: Screen = {
  title: () => paper.around.heading,
  look: 'exam-sheet',
  full: true,
  actions: () => (paper.step === 'questions' && !isResult() ? [{ ...navigatorAction(), icon: 'menu' }] : []),
  mayLeave: () => paper.around.mayLeave?.() ?? true,
  afterLeaving: () => paper.around.afterLeaving?.(),
  view: () => steps[paper.step](),
};
