/**
 * The exam paper that is open. Students answer it or read their results in it, and teachers preview it. `fillPaper`
 * fills it for one of these purposes, then `go(sheet)` of `sheet.ts` shows it.
 */
import { html } from 'lit-html';
import { isStem, type Numbered, numbered, totalMarks } from '../../../../contract/paper.ts';
import type { SittingQuestion } from '../../../../contract/services/exams.ts';
import { store } from '../../../kit/draw.ts';
import type { AnswerParts, GivenAnswer } from '../answering/stored-answers.ts';
import { progressLine } from '../answering/views.ts';

export type Row = Numbered<SittingQuestion>;
interface Section {
  id: string;
  name: string;
  remark: string;
}
/** Everything on the paper except its questions. It depends on who opens the paper, and for what. */
export interface PaperSettings {
  /** Answers are saved in the mode "answer" and not saved in "preview". "result" shows the marks. */
  mode: 'answer' | 'preview' | 'result';
  heading: string;
  /** The facts on the cover, each as a label and a text. */
  facts: readonly (readonly [string, string])[];
  instructions: string;
  marksHidden: boolean;
  /** The time that is left, or the duration of the exam. It stands beside the number of answers. */
  time?: { label: string; text(): string } | undefined;
  /** A text beside the time, which says whether the server has all answers: "Saved". */
  note?: (() => string) | undefined;
  /** Called with each change of an answer. `changedAt` is missing when the change was made just now. */
  onChange?:
    | ((question: SittingQuestion, part: Partial<AnswerParts>, isTyping: boolean, changedAt?: number) => void)
    | undefined;
  /** Draws the photos of an answer, and the buttons that add more. */
  photosView?: ((question: SittingQuestion) => unknown) | undefined;
  /**
   * Whether the student may leave a question: "on" to another one or to the end of the exam, or "back" to the whole paper.
   * If not, it also tells the student why.
   */
  mayLeaveQuestion?: ((question: SittingQuestion, way: 'on' | 'back') => boolean) | undefined;
  /** Ends the exam. The last question has the button "Exit" for this, in the place of "Next". */
  endExam?: (() => unknown) | undefined;
  /** Asked before the paper is closed, like the `mayLeave` of every screen. */
  mayLeave?: (() => Promise<boolean>) | undefined;
  afterLeaving?: (() => void) | undefined;
  /** Asks the teacher to check an answer again. Only a result has it. */
  askForRecheck?: ((question: SittingQuestion) => unknown) | undefined;
}

export const paper = store({
  settings: { mode: 'preview', heading: '', facts: [], instructions: '', marksHidden: false } as PaperSettings,
  sections: [] as readonly Section[],
  step: 'cover' as 'cover' | 'instructions' | 'questions',
  rows: [] as readonly Row[],
  /** The answers by the question's id. */
  answers: new Map<string, AnswerParts>(),
  /** The position in `answerableRows()` of the question that is shown. */
  current: 0,
  /** What the author has done to questions since the paper was opened, by the question's id. */
  changes: new Map<string, 'New' | 'Changed'>(),
});

export function fillPaper(
  settings: PaperSettings,
  { sections, questions }: { sections: readonly Section[]; questions: readonly SittingQuestion[] },
) {
  const answers = new Map(
    questions.map(({ id, answer, answerFiles, review }) => [id, { answer, files: answerFiles, review }]),
  );
  const step = settings.mode === 'result' ? 'questions' : 'cover';
  Object.assign(paper, {
    settings,
    sections,
    rows: numbered(questions),
    answers,
    current: 0,
    step,
    changes: new Map(),
  });
}

const textsOf = ({ text, options, files, marks, type }: SittingQuestion) =>
  JSON.stringify([text, options, files, marks, type]);
/**
 * Takes over what the author has changed while the paper is open. The student stays at the same question, and keeps all
 * answers. Returns the names of the sections that have other words, and the labels of the questions that are new or have
 * other words.
 */
export function changePaper({
  sections,
  questions,
}: {
  sections: readonly Section[];
  questions: readonly SittingQuestion[];
}) {
  const shown = currentRow()?.question;
  const known = new Map(paper.rows.map(({ question }) => [question.id, question]));
  const changed = questions.filter(one => !known.has(one.id) || textsOf(known.get(one.id)!) !== textsOf(one));
  const changedIds = new Set(changed.map(({ id }) => id));
  const changes = new Map(paper.changes);
  for (const { id } of changed) changes.set(id, known.has(id) ? (changes.get(id) ?? 'Changed') : 'New');
  const sectionsBefore = new Map(paper.sections.map(section => [section.id, section]));
  const changedSections = sections.filter(({ id, name, remark }) => {
    const before = sectionsBefore.get(id);
    return before && (before.name !== name || before.remark !== remark);
  });
  const answers = new Map(paper.answers);
  const newQuestions = questions.map(one => {
    const { section, parent, marks, type, text, options, files } = one;
    const question = known.get(one.id);
    // Uploads of photos know their question by its object, so that stays.
    if (question) return Object.assign(question, { section, parent, marks, type, text, options, files });
    answers.set(one.id, { answer: one.answer, files: one.answerFiles, review: one.review });
    return one;
  });
  Object.assign(paper, { sections, rows: numbered(newQuestions), answers, changes });
  paper.current = Math.max(
    answerableRows().findIndex(({ question }) => question === shown),
    0,
  );
  const changedRows = paper.rows.filter(({ question }) => changedIds.has(question.id));
  return [...changedSections.map(({ name }) => name), ...changedRows.map(({ label }) => label)];
}

/** The key of the student's answer sheet, which every question of the paper brings along as its `key`. */
export const sheetKeyOf = ({ key }: SittingQuestion) => key;

const noAnswer: AnswerParts = { answer: '', files: '', review: false };
export const answerTo = ({ id }: SittingQuestion) => paper.answers.get(id) ?? noAnswer;
export const isAnswered = (question: SittingQuestion) => Boolean(answerTo(question).answer || answerTo(question).files);
export const answerableRows = () => paper.rows.filter(({ question }) => !isStem(question));
export const currentRow = () => answerableRows()[paper.current];
/** "2/5" if two of five questions are answered. */
export const attemptedText = () => {
  const rows = answerableRows();
  const answered = rows.filter(({ question }) => isAnswered(question));
  return `${answered.length}/${rows.length}`;
};
/** Says at a question that its author has changed it: the message about that is short, and a student who writes misses it. */
export function changeTag({ id }: SittingQuestion) {
  const change = paper.changes.get(id);
  return change ? html`<span class="tag warn">${change}</span>` : '';
}
export const maximumMarks = () => String(totalMarks(paper.rows.map(({ question }) => question)));

/**
 * `isTyping` is true while the student is still typing. `changedAt` is when the student made the change. Only photos
 * need it, because they change the answer once more when their upload ends.
 */
export function changeAnswer(
  question: SittingQuestion,
  part: Partial<AnswerParts>,
  isTyping = false,
  changedAt?: number,
) {
  paper.answers = new Map(paper.answers).set(question.id, { ...answerTo(question), ...part });
  paper.settings.onChange?.(question, part, isTyping, changedAt);
}

/** Shows an answer that the student has given in another window. That window has saved it. */
export function takeAnswer({ question: id, sheet, answer, files, review }: GivenAnswer) {
  const row = paper.rows.find(({ question }) => question.id === id && sheetKeyOf(question) === sheet);
  if (!row || paper.settings.mode !== 'answer') return;
  const before = answerTo(row.question);
  const after = { answer: answer ?? before.answer, files: files ?? before.files, review: review ?? before.review };
  paper.answers = new Map(paper.answers).set(id, after);
}

export function progressView() {
  const { time, note } = paper.settings;
  return progressLine({ time, note: note?.(), attempted: attemptedText() });
}
