/**
 * The exam's paper that is open, for all who open one: students answer on it and read their results, teachers look at
 * it beforehand. `fillPaper` says which, then `go(sheet)` of `sheet.ts` shows it.
 */
import { isStem, type Numbered, numbered, totalMarks } from '../../../../contract/paper.ts';
import type { SatQuestion } from '../../../../contract/services/exams.ts';
import { store } from '../../../kit/draw.ts';
import type { Given } from '../answering/stored-answers.ts';
import { progressLine } from '../answering/views.ts';

export type Row = Numbered<SatQuestion>;
interface Section {
  id: string;
  name: string;
  remark: string;
}
/** What surrounds the questions; each way to open a paper brings its own. */
export interface Surroundings {
  /** "answer" saves, "preview" does not, "result" shows what came of it. */
  mode: 'answer' | 'preview' | 'result';
  heading: string;
  /** What the cover says, each with its label. */
  facts: readonly (readonly [string, string])[];
  instructions: string;
  marksHidden: boolean;
  /** Stands beside the count of answers: the time that is left, or how long the exam takes. */
  time?: { label: string; text(): string } | undefined;
  /** Whether the answers are at the server. */
  state?: (() => string) | undefined;
  /** Hears what was changed, whether it is still being typed, and of photos when they were taken. */
  changed?: ((question: SatQuestion, part: Partial<Given>, isTyping: boolean, taken?: number) => void) | undefined;
  /** Draws the photos of an answer, and the way to add some. */
  photos?: ((question: SatQuestion) => unknown) | undefined;
  /** Whether a question can be left; if not, this says why. */
  mayMove?: ((question: SatQuestion) => boolean) | undefined;
  /** Stands on the last question, in the place of "Next". */
  exit?: (() => unknown) | undefined;
  /** As of every screen, for the whole paper. */
  mayLeave?: (() => Promise<boolean>) | undefined;
  afterLeaving?: (() => void) | undefined;
  /** Asks, in a result, that a teacher looks at an answer again. */
  recheck?: ((question: SatQuestion) => unknown) | undefined;
}

export const paper = store({
  around: { mode: 'preview', heading: '', facts: [], instructions: '', marksHidden: false } as Surroundings,
  sections: [] as readonly Section[],
  step: 'cover' as 'cover' | 'instructions' | 'questions',
  rows: [] as readonly Row[],
  given: new Map<string, Given>(),
  /** The place among the questions that can be answered. */
  current: 0,
});

export function fillPaper(
  around: Surroundings,
  { sections, questions }: { sections: readonly Section[]; questions: readonly SatQuestion[] },
) {
  const given = new Map(
    questions.map(({ id, answer, answerFiles, review }) => [id, { answer, files: answerFiles, review }]),
  );
  const step = around.mode === 'result' ? 'questions' : 'cover';
  Object.assign(paper, { around, sections, rows: numbered(questions), given, current: 0, step });
}

const noAnswer: Given = { answer: '', files: '', review: false };
export const givenTo = ({ id }: SatQuestion) => paper.given.get(id) ?? noAnswer;
export const isAnswered = (question: SatQuestion) => Boolean(givenTo(question).answer || givenTo(question).files);
export const answerable = () => paper.rows.filter(({ question }) => !isStem(question));
export const currentRow = () => answerable()[paper.current];
export const attempted = () => {
  const all = answerable();
  return `${all.filter(({ question }) => isAnswered(question)).length}/${all.length}`;
};
export const maximumMarks = () => String(totalMarks(paper.rows.map(({ question }) => question)));

export function change(question: SatQuestion, part: Partial<Given>, isTyping = false, taken?: number) {
  paper.given = new Map(paper.given).set(question.id, { ...givenTo(question), ...part });
  paper.around.changed?.(question, part, isTyping, taken);
}

export const progress = () => progressLine({ ...paper.around, attempted: attempted() });
