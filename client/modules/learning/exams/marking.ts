/** The answers of one student, to be marked question by question. */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { readList } from '../../../../contract/attachments.ts';
import { isStem, limits, marksScale, type Numbered, numbered } from '../../../../contract/paper.ts';
import { text } from '../../../../contract/rules.ts';
import { type CheckedAnswer, type CheckingRow, type ExamRow, examCodes } from '../../../../contract/services/exams.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, hourText } from '../../../kit/dates.ts';
import { readDraft, writeDraft } from '../../../kit/drafts.ts';
import { store } from '../../../kit/draw.ts';
import { previewAddress } from '../../../kit/files/addresses.ts';
import { say, texts } from '../../../kit/messages.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { checkRule } from '../../../kit/rules.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { tabBar } from '../../../kit/tabs.ts';
import { typed } from '../../../kit/typed.ts';
import { optionList, paperView } from '../paper-view.ts';
import { own } from '../texts.ts';
import { lateText } from '../times.ts';
import { sittings, titleOf } from './staff.ts';
import { openVersions } from './versions.ts';

const tabs = ['Unchecked', 'Checked', 'All'] as const;
type Tab = (typeof tabs)[number];
type Answer = CheckedAnswer;
const state = store({
  exam: {} as ExamRow,
  row: {} as CheckingRow,
  sections: [] as Awaited<ReturnType<typeof sittings.sheet>>['sections'],
  answers: [] as readonly Answer[],
  mayMark: false,
  tab: 'Unchecked' as Tab,
  /** What is wrong with marks that were to be saved, by question. */
  problems: {} as Readonly<Record<string, string | undefined>>,
  /** What the tab shows: a question stays in sight when it is marked. */
  shown: new Set<string>(),
});

export async function openSheet(exam: ExamRow, row: CheckingRow) {
  const later = () => say(`${own.checkedAfter} ${dateText(exam.endDay)} ${exam.endTime}`);
  const call = sittings.sheet({ exam: exam.key, student: row.student });
  const reply = await ask(call, { cover: true, codes: { [examCodes.notOver]: later } });
  if (!reply) return;
  Object.assign(state, {
    exam,
    row,
    sections: reply.sections,
    answers: reply.answers,
    problems: {},
    mayMark: reply.mayMark !== '0',
  });
  choose('Unchecked');
  go(screen);
}
function choose(tab: Tab) {
  const isShown = ({ checked }: Answer) => tab === 'All' || (checked === 'Y') === (tab === 'Checked');
  const found = state.answers.filter(one => !isStem(one) && isShown(one));
  Object.assign(state, { tab, shown: new Set(found.map(({ id }) => id)) });
}
const change = (id: string, values: Partial<Answer>) => {
  state.answers = state.answers.map(one => (one.id === id ? { ...one, ...values } : one));
};

/** Marks and remark as the teacher has them in mind; they outlive the page until they are saved. */
interface Entry {
  marks: string;
  remark: string;
}
const draftOf = ({ id, key }: Answer) => `marks ${key} ${id}`;
const entryOf = (answer: Answer): Entry => {
  const left = readDraft(draftOf(answer));
  return left ? JSON.parse(left) : { marks: answer.score ?? '', remark: answer.remark };
};
function write(answer: Answer, values: Partial<Entry>) {
  writeDraft(draftOf(answer), JSON.stringify({ ...entryOf(answer), ...values }));
  if (state.problems[answer.id]) look(answer);
}
/** Answers whether the marks can be saved. */
function look(answer: Answer) {
  const { marks, remark } = entryOf(answer);
  const problem = marks ? checkRule(remark, text(0, limits.remark)) : 'Please choose the marks';
  state.problems = { ...state.problems, [answer.id]: problem };
  return !problem;
}
async function save(answer: Answer) {
  if (!look(answer)) return;
  const { marks, remark } = entryOf(answer);
  const call = sittings.saveMarks({ sheet: answer.key, question: answer.id, marks, remark });
  if (!(await ask(call, { done: texts.updated }))) return;
  writeDraft(draftOf(answer), '');
  change(answer.id, { score: marks, remark, checked: 'Y', recheck: 'N' });
}

/** Up to what the question is worth. */
const scaleOf = ({ marks }: Answer) =>
  marksScale.includes(marks) ? marksScale.slice(0, marksScale.indexOf(marks) + 1) : marksScale;
function marking(answer: Answer, label: string) {
  const { marks, remark } = entryOf(answer);
  const isUnsaved = !!readDraft(draftOf(answer));
  const isOpen = !!remark || isUnsaved;
  return html`${
    answer.checked !== 'Y' && answer.recheck === 'Y'
      ? html`<p class="notice" role="status">Recheck Requested. You have to click on any mark to process this recheck request</p>`
      : ''
  }
  <div class="scale" role="radiogroup" aria-label="Marks of ${label}">${scaleOf(answer).map(
    one =>
      html`<button role="radio" aria-checked=${one === marks} @click=${() => write(answer, { marks: one })}>${one}</button>`,
  )}</div>
  ${
    isOpen
      ? html`<div class="remark"><textarea class="input" rows="2" aria-label="Remarks on ${label}" placeholder="Remarks (optional)"
          .value=${live(remark)} @input=${(event: Event) => write(answer, { remark: typed(event) })}></textarea>
        ${state.problems[answer.id] ? html`<p class="problem" role="alert">${state.problems[answer.id]}</p>` : ''}
        ${state.mayMark ? html`<button class="main" aria-label="Save Marks of ${label}" @click=${() => save(answer)}>Save Marks</button>${isUnsaved ? html`<small>Not saved yet</small>` : ''}` : ''}</div>`
      : ''
  }`;
}

async function draw(answer: Answer, at: number) {
  const { openPhotos } = await import('./drawing.ts');
  openPhotos(readList(answer.answerFiles), at, {
    sheet: answer.key,
    question: answer.id,
    changed: answerFiles => change(answer.id, { answerFiles }),
  });
}
function given(answer: Answer, label: string) {
  const photos = readList(answer.answerFiles);
  const isGiven = !!answer.answer || photos.length > 0;
  return html`<div class="given"><small>Answer ${hourText(answer.answered)}</small>${lateText(answer.late)}
    ${answer.type === 'O' ? '' : html`<p class="words">${answer.answer || (photos.length ? '' : '–')}</p>`}
    ${
      photos.length
        ? html`<ul class="photos">${photos.map(
            ({ id, name }, at) => html`<li><button aria-label=${name} @click=${() => draw(answer, at)}>
              <img src=${previewAddress(id)} alt=""></button></li>`,
          )}</ul>`
        : ''
    }
    ${
      isGiven
        ? html`<button class="quiet" aria-label="Answer Versions of ${label}" @click=${() => openVersions(answer)}>Answer Versions</button>`
        : ''
    }</div>`;
}
const options = ({ options, correct, answer }: Answer) =>
  optionList(options, index => {
    const [isRight, isOwn] = [index === Number(correct), answer !== '' && index === Number(answer)];
    return { look: isRight ? 'right' : isOwn ? 'wrong' : '', ...(isOwn ? { note: 'Your Answer' } : {}) };
  });
const below = ({ question, label }: Numbered<Answer>) =>
  isStem(question) ? '' : html`${given(question, label)}${marking(question, label)}`;

const scored = () => {
  const sum = state.answers.reduce((all, { score }) => all + Number(score ?? 0), 0);
  return `${sum}/${state.row.score.split('/')[1] ?? 0}`;
};
const screen: Screen = {
  title: () => titleOf(state.exam),
  look: 'answers-given',
  full: true,
  view: () => html`
    <p class="exam-facts"><b>${state.row.name} (${state.row.place})</b><span>Attempted ${state.row.attempted}</span>
      <span role="status">Scored ${scored()}</span></p>
    ${tabBar(tabs, state.tab, choose)}
    ${
      state.shown.size
        ? paperView(state.sections, numbered(state.answers), {
            options,
            below,
            isShown: ({ question }) => state.shown.has(question.id) || (state.tab === 'All' && isStem(question)),
          })
        : noRows('check', true, { text: state.tab === 'Unchecked' ? 'Everything is checked' : 'Nothing here yet' })
    }`,
};
