/** The screen of a whole exam paper: first the cover, then the instructions, then all questions by section. */
import './exams.css';
import { html } from 'lit-html';
import { answerText, isStem } from '../../../../contract/paper.ts';
import type { SittingQuestion } from '../../../../contract/services/exams.ts';
import { account } from '../../../frame/session.ts';
import { avatar } from '../../../kit/avatar.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { focusHeading, type Screen } from '../../../kit/screens.ts';
import { filesOf, optionList, paperView } from '../paper-view.ts';
import { answerTo, changeTag, isAnswered, maximumMarks, paper, progressView, type Row } from './paper.ts';
import { navigatorAction, openQuestion } from './question.ts';

const isResult = () => paper.settings.mode === 'result';
/** How an option looks in the result: the right one, and a wrong one that the student chose, are marked. */
function optionResult({ correct }: SittingQuestion, optionIndex: string, isChosen: boolean) {
  if (optionIndex === correct) return { cssClass: 'right', note: isChosen ? 'Your Answer' : 'Correct' };
  return isChosen ? { cssClass: 'wrong', note: 'Your Answer' } : {};
}
const optionsView = (question: SittingQuestion) => {
  const options = optionList(question.options, optionIndex => {
    const isChosen = answerTo(question).answer === optionIndex;
    if (isResult()) return optionResult(question, optionIndex, isChosen);
    return isChosen ? { cssClass: 'own' } : {};
  });
  // A tap on the options opens the question, where one can be chosen. Screen readers use the button below them instead.
  return isResult() ? options : html`<div class="opens" @click=${() => openQuestion(question)}>${options}</div>`;
};
const recheckButton = (question: SittingQuestion) =>
  html`<button class="quiet" @click=${() => paper.settings.askForRecheck?.(question)}>Recheck</button>`;
function answerView(question: SittingQuestion) {
  const { answer, files } = answerTo(question);
  const { mode, askForRecheck } = paper.settings;
  if (!isAnswered(question) || mode === 'preview') return '';
  const canAskForRecheck = askForRecheck && !question.recheck;
  const text = answerText(question, answer);
  return html`<div class="answer"><small>Answer</small>${text ? html`<p class="words">${text}</p>` : ''}${filesOf(files)}
    ${canAskForRecheck ? recheckButton(question) : ''}</div>`;
}
function resultView({ marked, score, marks, remark }: SittingQuestion) {
  const showsScore = marked && !paper.settings.marksHidden;
  return html`${showsScore ? html`<p class="score">Scored : ${score}/${marks}</p>` : ''}
    ${remark ? html`<p class="words"><b>Remark :</b> ${remark}</p>` : ''}`;
}
function answerButton({ question, label }: Row) {
  const action = isAnswered(question) ? 'Edit Answer' : 'Add Answer';
  return html`<button class="main soft" aria-label="${action}, ${label}"
    @click=${() => openQuestion(question)}>${action}</button>`;
}
function answerBelow(row: Row) {
  const { question } = row;
  // A stem is a text that the sub questions below it share. It has no answer of its own.
  if (isStem(question)) return '';
  return html`${answerView(question)}${isResult() ? resultView(question) : answerButton(row)}`;
}

/** "Greenfield School - Main", also for a branch that is called "Greenfield School Main". */
const branchText = () => {
  const branch = (account.branchName ?? '').replace(account.organisationName, '').trim();
  return [account.organisationName, branch].filter(Boolean).join(' - ');
};
const continueButton = (step: typeof paper.step) =>
  html`<button class="main" @click=${() => {
    paper.step = step;
    void focusHeading();
  }}>Continue</button>`;
const logo = `${window.OVConfig.bx_school}downloadOrg/${account.organisation}.jpeg`;
const steps = {
  cover: () => html`<article class="card cover">
    ${avatar(account.organisationName, logo)}<b>${branchText()}</b><h2>${paper.settings.heading}</h2>
    <dl>${paper.settings.facts.map(([label, value]) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`)}</dl>
    ${paper.settings.marksHidden ? '' : html`<p class="score">M. M. : ${maximumMarks()}</p>`}
    ${continueButton(paper.settings.instructions ? 'instructions' : 'questions')}</article>`,
  instructions: () => html`<article class="card cover"><h2>Instructions</h2>
    <p class="words">${paper.settings.instructions}</p>${continueButton('questions')}</article>`,
  questions: () => html`${isResult() ? '' : progressView()}
    ${
      paper.rows.length
        ? paperView(paper.sections, paper.rows, {
            questionTools: ({ question }) => changeTag(question),
            options: optionsView,
            belowQuestion: answerBelow,
            marksHidden: paper.settings.marksHidden,
          })
        : noRows('worksheet', { text: 'This paper has no questions' })
    }`,
};
export const sheet: Screen = {
  title: () => paper.settings.heading,
  cssClass: 'exam-sheet',
  hidesMenu: true,
  actions: () => (paper.step === 'questions' && !isResult() ? [{ ...navigatorAction(), icon: 'menu' }] : []),
  mayLeave: () => paper.settings.mayLeave?.() ?? true,
  afterLeaving: () => paper.settings.afterLeaving?.(),
  view: () => steps[paper.step](),
};
