/** A paper as a whole: its cover, the instructions, then all questions by section. */
import './exams.css';
import { html } from 'lit-html';
import { isStem, letter, readOptions } from '../../../../contract/paper.ts';
import type { SatQuestion } from '../../../../contract/services/exams.ts';
import { account } from '../../../frame/session.ts';
import { avatar } from '../../../kit/avatar.ts';
import type { Screen } from '../../../kit/screens.ts';
import { filesOf, givenTo, isAnswered, marksOf, maximum, paper, progress, type Row, words } from './paper.ts';
import { navigatorAction, openQuestion } from './question.ts';

function optionsOf(question: SatQuestion) {
  const { answer } = givenTo(question);
  const isResult = paper.around.mode === 'result';
  return html`<ol class="given-options">${readOptions(question.options).map((text, index) => {
    const isOwn = answer === String(index);
    const isRight = isResult && question.correct === String(index);
    const look = isRight ? 'right' : isOwn ? (isResult ? 'wrong' : 'own') : '';
    return html`<li class=${look}><b>${letter(index)}.</b><span>${text}</span>
      ${isOwn && isResult ? html`<small class="tag">Your Answer</small>` : ''}
      ${isRight ? html`<small class="tag good">Correct</small>` : ''}</li>`;
  })}</ol>`;
}
function answerOf(question: SatQuestion) {
  const { answer, files } = givenTo(question);
  const { mode, recheck } = paper.around;
  if (!isAnswered(question) || mode === 'preview') return '';
  const text = question.type === 'O' ? letter(Number(answer)) : answer;
  return html`<div class="answer"><small>Answer</small>${text ? html`<p class="words">${text}</p>` : ''}${filesOf(files)}
    ${
      recheck && question.recheck !== 'Y'
        ? html`<button class="quiet" @click=${() => recheck(question)}>Recheck</button>`
        : ''
    }</div>`;
}
function resultOf({ marking, score, marks, remark }: SatQuestion) {
  if (paper.around.mode !== 'result') return '';
  return html`${
    marking.split('@')[0] === 'Y' && !paper.around.marksHidden
      ? html`<p class="score">Scored : ${score}/${marks}</p>`
      : ''
  }${remark ? html`<p class="words"><b>Remark :</b> ${remark}</p>` : ''}`;
}
const questionBody = ({ question, label }: Row) => html`
  <h3>${label} ${marksOf(question)}</h3>${words(question)}
  ${question.type === 'O' && !isStem(question) ? optionsOf(question) : ''}
  ${isStem(question) ? '' : html`${answerOf(question)}${resultOf(question)}`}
  ${
    isStem(question) || paper.around.mode === 'result'
      ? ''
      : html`<button class="main soft" aria-label="${isAnswered(question) ? 'Edit Answer' : 'Add Answer'}, ${label}"
          @click=${() => openQuestion(question)}>${isAnswered(question) ? 'Edit Answer' : 'Add Answer'}</button>`
  }`;
/** A section is named above its first question; what stands under a stem lies in its card. */
function questionsView() {
  const named = new Set<string>();
  return html`<div class="questions">${paper.rows.map(row => {
    if (row.stem) return '';
    const { section } = row.question;
    const first = !named.has(section) && paper.sections.find(({ id }) => id === section);
    named.add(section);
    const below = paper.rows.filter(({ stem }) => stem === row.question);
    return html`
      ${first ? html`<header><h2>${first.name}</h2>${first.remark ? html`<small>${first.remark}</small>` : ''}</header>` : ''}
      <article class="card" aria-label=${row.label}>${questionBody(row)}
        ${below.map(one => html`<section aria-label=${one.label}>${questionBody(one)}</section>`)}</article>`;
  })}</div>`;
}

/** The institute and its branch, whose name often begins with the institute's. */
const place = () => {
  const branch = (account.bname ?? '').replace(account.oname, '').trim();
  return [account.oname, branch].filter(Boolean).join(' - ');
};
const proceed = (step: typeof paper.step) =>
  html`<button class="main" @click=${() => (paper.step = step)}>Continue</button>`;
const steps = {
  cover: () => html`<article class="card cover">
    ${avatar(account.oname)}<b>${place()}</b><h2>${paper.around.heading}</h2>
    <dl>${paper.around.facts.map(([label, value]) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`)}</dl>
    ${paper.around.marksHidden ? '' : html`<p class="score">M. M. : ${maximum()}</p>`}
    ${proceed(paper.around.instructions ? 'instructions' : 'questions')}</article>`,
  instructions: () => html`<article class="card cover"><h2>Instructions</h2>
    <p class="words">${paper.around.instructions}</p>${proceed('questions')}</article>`,
  questions: () => html`${paper.around.mode === 'result' ? '' : progress()}${questionsView()}`,
};
export const sheet: Screen = {
  title: () => paper.around.heading,
  look: 'exam-sheet',
  full: true,
  actions: () =>
    paper.step === 'questions' && paper.around.mode !== 'result' ? [{ ...navigatorAction(), icon: 'menu' }] : [],
  leave: () => paper.around.leave?.() ?? true,
  left: () => paper.around.left?.(),
  view: () => steps[paper.step](),
};
