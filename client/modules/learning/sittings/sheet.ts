/** A paper as a whole: its cover, the instructions, then all questions by section. */
import './exams.css';
import { html } from 'lit-html';
import { answerText, isStem } from '../../../../contract/paper.ts';
import type { SatQuestion } from '../../../../contract/services/exams.ts';
import { account } from '../../../frame/session.ts';
import { avatar } from '../../../kit/avatar.ts';
import { noRows } from '../../../kit/no-rows.ts';
import type { Screen } from '../../../kit/screens.ts';
import { filesOf, optionList, paperView } from '../paper-view.ts';
import { givenTo, isAnswered, maximum, paper, progress, type Row } from './paper.ts';
import { navigatorAction, openQuestion } from './question.ts';

const isResult = () => paper.around.mode === 'result';
const optionsOf = (question: SatQuestion) => {
  const options = optionList(question.options, place => {
    const isOwn = givenTo(question).answer === place;
    if (!isResult()) return isOwn ? { look: 'own' } : {};
    const isRight = question.correct === place;
    return {
      look: isRight ? 'right' : isOwn ? 'wrong' : '',
      ...(isOwn ? { note: 'Your Answer' } : isRight ? { note: 'Correct' } : {}),
    };
  });
  // Whoever taps one wants to choose; the button below says the same to those who can't see it.
  return isResult() ? options : html`<div class="opens" @click=${() => openQuestion(question)}>${options}</div>`;
};
function answerOf(question: SatQuestion) {
  const { answer, files } = givenTo(question);
  const { mode, recheck } = paper.around;
  if (!isAnswered(question) || mode === 'preview') return '';
  const text = answerText(question, answer);
  return html`<div class="answer"><small>Answer</small>${text ? html`<p class="words">${text}</p>` : ''}${filesOf(files)}
    ${
      recheck && !question.recheck ? html`<button class="quiet" @click=${() => recheck(question)}>Recheck</button>` : ''
    }</div>`;
}
const resultOf = ({ marked, score, marks, remark }: SatQuestion) =>
  html`${
    marked && !paper.around.marksHidden ? html`<p class="score">Scored : ${score}/${marks}</p>` : ''
  }${remark ? html`<p class="words"><b>Remark :</b> ${remark}</p>` : ''}`;
function below({ question, label }: Row) {
  if (isStem(question)) return '';
  const action = isAnswered(question) ? 'Edit Answer' : 'Add Answer';
  return html`${answerOf(question)}${
    isResult()
      ? resultOf(question)
      : html`<button class="main soft" aria-label="${action}, ${label}" @click=${() => openQuestion(question)}>${action}</button>`
  }`;
}

/** The institute and its branch, whose name often begins with the institute's. */
const place = () => {
  const branch = (account.branchName ?? '').replace(account.organisationName, '').trim();
  return [account.organisationName, branch].filter(Boolean).join(' - ');
};
const proceed = (step: typeof paper.step) =>
  html`<button class="main" @click=${() => {
    paper.step = step;
  }}>Continue</button>`;
const logo = `${window.OVConfig.bx_school}downloadOrg/${account.organisation}.jpeg`;
const steps = {
  cover: () => html`<article class="card cover">
    ${avatar(account.organisationName, logo)}<b>${place()}</b><h2>${paper.around.heading}</h2>
    <dl>${paper.around.facts.map(([label, value]) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`)}</dl>
    ${paper.around.marksHidden ? '' : html`<p class="score">M. M. : ${maximum()}</p>`}
    ${proceed(paper.around.instructions ? 'instructions' : 'questions')}</article>`,
  instructions: () => html`<article class="card cover"><h2>Instructions</h2>
    <p class="words">${paper.around.instructions}</p>${proceed('questions')}</article>`,
  questions: () => html`${isResult() ? '' : progress()}
    ${
      paper.rows.length
        ? paperView(paper.sections, paper.rows, { options: optionsOf, below, marksHidden: paper.around.marksHidden })
        : noRows('worksheet', { text: 'This paper has no questions' })
    }`,
};
export const sheet: Screen = {
  title: () => paper.around.heading,
  look: 'exam-sheet',
  full: true,
  actions: () => (paper.step === 'questions' && !isResult() ? [{ ...navigatorAction(), icon: 'menu' }] : []),
  mayLeave: () => paper.around.leave?.() ?? true,
  afterLeaving: () => paper.around.left?.(),
  view: () => steps[paper.step](),
};
