/** The answers of one student, which a teacher marks question by question. */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { type Attachment, readStoredList } from '../../../../contract/attachments.ts';
import { commonCodes, learningCodes } from '../../../../contract/codes.ts';
import { isStem, limits, marksScale, numbered, type PaperSection } from '../../../../contract/paper.ts';
import { text } from '../../../../contract/rules.ts';
import {
  arrivalText,
  type CheckedAnswer,
  type CheckingRow,
  type ExamRow,
  marksText,
} from '../../../../contract/services/exams.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, hourText } from '../../../kit/dates.ts';
import { readDraft, writeDraft } from '../../../kit/drafts.ts';
import { store } from '../../../kit/draw.ts';
import { previewAddress } from '../../../kit/files/addresses.ts';
import { say, texts } from '../../../kit/messages.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { checkRule } from '../../../kit/rules.ts';
import { go } from '../../../kit/screens.ts';
import { tabBar } from '../../../kit/tabs.ts';
import { typed } from '../../../kit/typed.ts';
import type { Call } from '../../../remote/client.ts';
import { optionList, paperView } from '../paper-view.ts';
import { moduleTexts } from '../texts.ts';
import { lateText } from '../times.ts';
import { headingOf, sittings } from './staff.ts';
import { openVersions } from './versions.ts';

const tabs = ['Unchecked', 'Checked', 'All'] as const;
type Tab = (typeof tabs)[number];
/**
 * A question with the student's answer. `id` is the question's id, and `sitting` the key of the student's part in the
 * exam. The question gives at most `marks`, of which the student got `score`.
 */
type Answer = CheckedAnswer;
interface Sheet {
  /** Asks the server for the answers as they are now. */
  readAnswers(): Call<{ answers: readonly Answer[] }>;
  answers: readonly Answer[];
  /** False if the student has never opened the exam: then there is nothing to mark. */
  mayMark: boolean;
  tab: Tab;
  /** Why the marks of a question can't be saved, by the question's id. */
  problems: Readonly<Record<string, string | undefined>>;
  /** The ids of the questions on the tab. They are set when it is opened, so that a marked question doesn't vanish. */
  shownIds: ReadonlySet<string>;
}

export async function openSheet(exam: ExamRow, row: CheckingRow) {
  const sayWhenToCheck = () => say(`${moduleTexts.checkedAfter} ${dateText(exam.endDay)} ${exam.endTime}`);
  const readAnswers = () => sittings.sheet({ exam: exam.key, student: row.student });
  const reply = await ask(readAnswers(), {
    coversPage: true,
    onErrorCode: { [learningCodes.checkedAfter]: sayWhenToCheck },
  });
  if (!reply) return;
  const { answers, sections, mayMark } = reply;
  const sheet = store<Sheet>({ readAnswers, answers, mayMark, tab: 'Unchecked', problems: {}, shownIds: new Set() });
  openTab(sheet, 'Unchecked');
  go({ title: headingOf(exam), cssClass: 'answers-given', hidesMenu: true, view: () => view(sheet, row, sections) });
}
function openTab(sheet: Sheet, tab: Tab) {
  const isShown = ({ checked }: Answer) => tab === 'All' || checked === (tab === 'Checked');
  const shownAnswers = sheet.answers.filter(one => !isStem(one) && isShown(one));
  Object.assign(sheet, { tab, shownIds: new Set(shownAnswers.map(({ id }) => id)) });
}
const changeAnswer = (sheet: Sheet, id: string, values: Partial<Answer>) => {
  sheet.answers = sheet.answers.map(one => (one.id === id ? { ...one, ...values } : one));
};

/** The marks and the remark that the teacher has entered. Until they are saved, the phone keeps a draft of them. */
interface Entry {
  marks: string;
  remark: string;
  /** The `marksText` that the answer had when the teacher began. Drafts of earlier versions have none. */
  seenMarks?: string;
}
const draftName = ({ id, sitting }: Answer) => `marks ${sitting} ${id}`;
const entryOf = (answer: Answer): Entry => {
  const draft = readDraft(draftName(answer));
  return draft
    ? JSON.parse(draft)
    : { marks: String(answer.score ?? ''), remark: answer.remark, seenMarks: marksText(answer) };
};
function writeEntry(sheet: Sheet, answer: Answer, values: Partial<Entry>) {
  writeDraft(draftName(answer), JSON.stringify({ ...entryOf(answer), ...values }));
  // A problem on the screen disappears as soon as the teacher has mended it.
  if (sheet.problems[answer.id]) checkEntry(sheet, answer);
}
const remarkProblem = (remark: string) => checkRule(remark, text(0, limits.remark));
/** Returns whether the marks can be saved. If not, the screen says why. */
function checkEntry(sheet: Sheet, answer: Answer) {
  const { marks, remark } = entryOf(answer);
  const problem = marks ? remarkProblem(remark) : 'Please choose the marks';
  sheet.problems = { ...sheet.problems, [answer.id]: problem };
  return !problem;
}
/**
 * Shows the marks that the answer has got since the teacher began, and the photos that have arrived. Saving once more
 * replaces the marks.
 */
async function showNewer(sheet: Sheet, answer: Answer) {
  const { id } = answer;
  const answers = (await ask(sheet.readAnswers(), { coversPage: true }))?.answers;
  const newer = answers?.find(one => one.id === id);
  if (!newer) return;
  const hasNewMarks = marksText(newer) !== entryOf(answer).seenMarks;
  changeAnswer(sheet, id, newer);
  writeEntry(sheet, newer, { seenMarks: marksText(newer) });
  const newerMarks = [newer.score, newer.remark].filter(value => value !== null && value !== '').join(', ');
  const problem = hasNewMarks
    ? `Marked meanwhile: ${newerMarks}. Save again to replace this.`
    : 'More of this answer has arrived. Save again if the marks are right.';
  sheet.problems = { ...sheet.problems, [id]: problem };
}
async function saveMarks(sheet: Sheet, answer: Answer) {
  if (!checkEntry(sheet, answer)) return;
  const { marks, remark, seenMarks } = entryOf(answer);
  const call = sittings.saveMarks({
    sitting: answer.sitting,
    question: answer.id,
    marks,
    remark,
    seenMarks,
    seenArrival: arrivalText(answer),
  });
  const onErrorCode = {
    [commonCodes.changedMeanwhile]: () => {
      void showNewer(sheet, answer);
    },
  };
  if (!(await ask(call, { successText: texts.updated, onErrorCode }))) return;
  writeDraft(draftName(answer), '');
  changeAnswer(sheet, answer.id, { score: Number(marks), remark, checked: true, recheck: false });
}

/** The marks that a teacher can choose for an answer, up to the question's maximum. */
const possibleMarks = (answer: Answer) => marksScale.filter(marks => marks <= answer.marks).map(String);
const recheckNotice = html`<p class="notice"
  role="status">Recheck Requested. You have to click on any mark to process this recheck request</p>`;
function saveButton(sheet: Sheet, answer: Answer, label: string) {
  const isUnsaved = !!readDraft(draftName(answer));
  return html`<button class="main" aria-label="Save Marks of ${label}"
      @click=${() => saveMarks(sheet, answer)}>Save Marks</button>
    ${isUnsaved ? html`<small>Not saved yet</small>` : ''}`;
}
function remarkField(sheet: Sheet, answer: Answer, label: string) {
  const { remark } = entryOf(answer);
  const problem = sheet.problems[answer.id] ?? remarkProblem(remark);
  return html`<div class="remark"><textarea class="input" rows="2" aria-label="Remarks on ${label}"
      placeholder="Remarks (optional)" .value=${live(remark)}
      @input=${(event: Event) => writeEntry(sheet, answer, { remark: typed(event) })}></textarea>
    ${problem ? html`<p class="problem" role="alert">${problem}</p>` : ''}
    ${sheet.mayMark ? saveButton(sheet, answer, label) : ''}</div>`;
}
function marksView(sheet: Sheet, answer: Answer, label: string) {
  const { marks, remark } = entryOf(answer);
  // The field for the remark and "Save Marks" appear once marks are chosen, or if there is a remark already.
  const isMarking = !!remark || !!readDraft(draftName(answer));
  return html`${!answer.checked && answer.recheck ? recheckNotice : ''}
  <div class="scale" role="radiogroup" aria-label="Marks of ${label}">${possibleMarks(answer).map(
    choice =>
      html`<button role="radio" aria-checked=${choice === marks} ?disabled=${!sheet.mayMark}
        @click=${() => writeEntry(sheet, answer, { marks: choice })}>${choice}</button>`,
  )}</div>
  ${isMarking ? remarkField(sheet, answer, label) : ''}`;
}

async function openDrawing(sheet: Sheet, answer: Answer, photoIndex: number) {
  const { openPhotos } = await import('./drawing.ts');
  openPhotos(readStoredList(answer.answerFiles), photoIndex, {
    sitting: answer.sitting,
    question: answer.id,
    onChange: answerFiles => changeAnswer(sheet, answer.id, { answerFiles }),
    async readPhotos() {
      const reply = await ask(sheet.readAnswers(), { coversPage: true, quiet: true });
      return readStoredList(reply?.answers.find(({ id }) => id === answer.id)?.answerFiles);
    },
  });
}
function answerView(sheet: Sheet, answer: Answer, label: string) {
  const photos = readStoredList(answer.answerFiles);
  const isGiven = !!answer.answer || photos.length > 0;
  const words = isGiven ? answer.answer : '–';
  const photoButton = ({ id, name }: Attachment, index: number) =>
    html`<li><button aria-label=${name} @click=${() => openDrawing(sheet, answer, index)}>
      <img src=${previewAddress(id)} alt=""></button></li>`;
  return html`<div class="given"><small>Answer ${hourText(answer.answered)}</small>${lateText(answer.late)}
    ${answer.type === 'options' ? '' : html`<p class="words">${words}</p>`}
    ${photos.length ? html`<ul class="photos">${photos.map(photoButton)}</ul>` : ''}
    ${
      isGiven
        ? html`<button class="quiet" aria-label="Answer Versions of ${label}"
            @click=${() => openVersions(answer)}>Answer Versions</button>`
        : ''
    }</div>`;
}
const optionsView = ({ options, correct, answer }: Answer) =>
  optionList(options, optionIndex => {
    const isGiven = optionIndex === answer;
    // Teachers read the same words as the student.
    const note = isGiven ? 'Your Answer' : '';
    if (optionIndex === correct) return { cssClass: 'right', note };
    return isGiven ? { cssClass: 'wrong', note } : {};
  });
function view(sheet: Sheet, { name, place, attempted, score }: CheckingRow, sections: readonly PaperSection[]) {
  const { answers, tab, shownIds } = sheet;
  const scored = answers.reduce((sum, one) => sum + (one.score ?? 0), 0);
  // The row's score is "7.5/10". Its first number may be older than the marks on this screen.
  const [, total = 0] = score.split('/');
  return html`
    <p class="exam-facts"><b>${name} (${place})</b><span>Attempted ${attempted}</span>
      <span role="status">Scored ${scored}/${total}</span></p>
    ${tabBar(tabs, tab, chosenTab => openTab(sheet, chosenTab))}
    ${
      shownIds.size
        ? paperView(sections, numbered(answers), {
            options: optionsView,
            belowQuestion: ({ question, label }) =>
              isStem(question) ? '' : html`${answerView(sheet, question, label)}${marksView(sheet, question, label)}`,
            // A stem appears with its questions. If none of them is shown, it appears only on the tab "All".
            isShown: ({ question }) => shownIds.has(question.id) || (tab === 'All' && isStem(question)),
          })
        : noRows('check', { text: tab === 'Unchecked' ? 'Everything is checked' : 'Nothing here yet' })
    }`;
}
