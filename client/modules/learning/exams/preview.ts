/** An exam as those who sit it will see it. Nobody sits it here: what is tapped or typed goes nowhere. */
import { html } from 'lit-html';
import {
  isStem,
  letter,
  marksText,
  type Numbered,
  numbered,
  readOptions,
  totalMarks,
} from '../../../../contract/paper.ts';
import { type ExamRow, examCodes, type SatQuestion } from '../../../../contract/services/exams.ts';
import { account, name } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { avatar } from '../../../kit/avatar.ts';
import { store } from '../../../kit/draw.ts';
import { say } from '../../../kit/messages.ts';
import { go, goBack, type Screen } from '../../../kit/screens.ts';
import { classLine, lengthText } from './reckoning.ts';
import { paperView, wordsOf } from './sections.ts';
import { sittings, titleOf } from './staff.ts';

type Step = 'cover' | 'instructions' | 'paper';
type Question = Numbered<SatQuestion>;
const state = store({
  exam: {} as ExamRow,
  sections: [] as Awaited<ReturnType<typeof sittings.getAsstQuesS>>['schRes'],
  questions: [] as readonly Question[],
  step: 'cover' as Step,
  /** The place of the question that is open, among those to be answered. */
  at: 0,
  answers: {} as Record<string, string>,
});
const toAnswer = () => state.questions.filter(({ question }) => !isStem(question));

export async function openPreview(exam: ExamRow) {
  const call = sittings.getAsstQuesS({ exam: exam.key, classes: exam.classIds, mode: 'V' });
  const reply = await ask(call, {
    cover: true,
    codes: { [examCodes.queue]: () => say('Please wait and Try Again') },
  });
  if (!reply) return;
  Object.assign(state, { exam, sections: reply.schRes, questions: numbered(reply.subLst), step: 'cover', answers: {} });
  go(preview);
}

const cover = () => {
  const { exam, questions } = state;
  const { bname = '', oname = '' } = account;
  const facts = { Student: name, Class: classLine(exam.places), 'Admission ID': '' };
  return html`<div class="exam-cover">${avatar(oname ?? '')}
    <h2>${[oname, (bname ?? '').replace(oname ?? '', '').trim()].filter(Boolean).join(' - ')}</h2>
    <p>M. M. : ${totalMarks(questions.map(({ question }) => question))}</p>
    <dl>${Object.entries(facts).map(([label, value]) => html`<div><dt>${label}</dt><dd>${value || '–'}</dd></div>`)}</dl></div>`;
};
const instructions = () =>
  html`<div class="exam-cover"><h2>Instructions</h2><p class="words">${state.exam.instructions}</p></div>`;
const paper = () => {
  const { exam, sections, questions } = state;
  return html`<p class="exam-facts"><span>Duration ${lengthText(exam)}</span><span>Attempted 0/${toAnswer().length}</span></p>
    ${paperView(sections, questions, {
      below: one =>
        isStem(one.question)
          ? ''
          : html`<button class="quiet" aria-label="Add Answer to ${one.label}" @click=${() => open(one)}>Add Answer</button>`,
    })}`;
};
const steps = { cover, instructions, paper };
function proceed() {
  state.step = state.step === 'cover' && state.exam.instructions ? 'instructions' : 'paper';
}
const preview: Screen = {
  title: () => titleOf(state.exam),
  full: true,
  actions: () =>
    state.step === 'paper' ? [{ label: 'Navigator', run: () => go(navigator) }] : [{ label: 'Continue', run: proceed }],
  view: () => steps[state.step](),
};

function open(one: Question) {
  state.at = toAnswer().indexOf(one);
  go(single);
}
const navigator: Screen = {
  title: 'Navigator',
  full: true,
  actions: () => [{ label: 'Full View', run: () => goBack() }],
  view: () =>
    html`<div class="form"><div class="choices">${toAnswer().map(
      one => html`<button class="chip" @click=${() => open(one)}>${one.label}</button>`,
    )}</div></div>`,
};

const single: Screen = {
  title: () => titleOf(state.exam),
  full: true,
  actions: () => [
    ...(state.at > 0 ? [{ label: 'Prev', run: () => state.at-- }] : []),
    ...(state.at < toAnswer().length - 1 ? [{ label: 'Next', run: () => state.at++ }] : []),
  ],
  view() {
    const { question, label, stem } = toAnswer()[state.at]!;
    const { id, type, marks, options } = question;
    const answer = state.answers[id] ?? '';
    const write = (text: string) => {
      state.answers = { ...state.answers, [id]: text };
    };
    return html`<article class="question alone" aria-label=${label}>
        <header><b>${label}</b><span class="tag">${marksText(marks)}</span></header>
        ${stem ? wordsOf(stem) : ''}${wordsOf(question)}</article>
      <div class="form">${
        type === 'O'
          ? readOptions(options).map(
              (text, index) => html`<button class="option" aria-pressed=${answer === String(index)}
                @click=${() => write(String(index))}><b>${letter(index)}.</b><span>${text}</span></button>`,
            )
          : html`<textarea class="input" rows="6" aria-label="Answer" placeholder="Type your answer here" .value=${answer}
              @input=${(event: Event) => write((event.target as HTMLTextAreaElement).value)}></textarea>`
      }
      <label class="field check"><span class="label">Mark for review</span><input type="checkbox"></label></div>`;
  },
};
