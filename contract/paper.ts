/**
 * The questions of an exam's paper: their numbers, marks and options. The teacher's editor and preview, the student's
 * exam and the checking all use them, because a question has the same fields in each of their replies.
 */

/** The `parent` of a question that doesn't belong to a stem. */
export const noStem = '-1';
/** The fields that a question has in every reply. */
export interface PaperQuestion {
  id: string;
  section: string;
  /** The id of the stem to which the question belongs, or `noStem`. */
  parent: string;
  /** A question with 0 marks is a stem: a text that the questions below it share, and that nobody answers. */
  marks: number;
  /** The student either chooses one of the `options`, or answers in words and photos. */
  type: 'options' | 'words';
  text: string;
  /** A JSON list, which `readOptions` reads. */
  options: string;
  files: string;
}
export interface PaperSection {
  id: string;
  name: string;
  /** The line below the section's name. */
  remark: string;
}

export const limits = {
  /** The most letters of a question, an option, a teacher's remark on an answer, and an answer in words. */
  question: 3000,
  option: 200,
  remark: 500,
  answer: 10_000,
  /** The most files of a question or an answer. */
  files: 5,
} as const;

export const isStem = ({ marks }: { marks: number }) => marks === 0;
/** The marks that can be given: half ones up to 10, then whole ones up to 20. */
export const marksScale: readonly number[] = [
  ...Array.from({ length: 21 }, (_, index) => index / 2),
  ...Array.from({ length: 10 }, (_, index) => index + 11),
];

/** The letter of an option or a sub question: 0 is "A", 25 is "Z", 26 is "AA". */
export function letter(index: number): string {
  const firstLetters = index >= 26 ? letter(Math.floor(index / 26) - 1) : '';
  return firstLetters + String.fromCharCode('A'.charCodeAt(0) + (index % 26));
}

/**
 * The texts of a question's options. The student's answer and the right one, `correct`, are each the index of an option
 * in this list: "0" for the first.
 */
export function readOptions(list: string): string[] {
  try {
    return (JSON.parse(list || '[]') as { ov: unknown }[]).map(({ ov: text }) => String(text));
  } catch {
    return [];
  }
}
/** Writes the texts of options as `[{"on":"A","ov":"Oxygen"},{"on":"B","ov":"Nitrogen"}]`. */
export const toOptions = (texts: readonly string[]) =>
  JSON.stringify(texts.map((text, index) => ({ on: letter(index), ov: text })));
/** An answer as people read it: the letter of the chosen option, or the student's words. */
export const answerText = ({ type }: Pick<PaperQuestion, 'type'>, answer: string) =>
  type === 'options' && answer ? letter(Number(answer)) : answer;

export interface Numbered<Q> {
  question: Q;
  /** "Q3", or "Q3A" for a question that belongs to a stem. */
  label: string;
  /** The stem above the question. Undefined if there is none, or if a question with another number stands between. */
  stem: Q | undefined;
}
/** Gives each question its label. The questions keep their order. */
export function numbered<Q extends Pick<PaperQuestion, 'id' | 'parent' | 'marks'>>(
  questions: readonly Q[],
): Numbered<Q>[] {
  let number = 0;
  /** The stem to which the next question can belong: no question with a number of its own has come since. */
  let openStem: Q | undefined;
  /** The index of the letter that the next question of a stem gets, by the stem's id. */
  const nextLetters = new Map<string, number>();
  return questions.map(question => {
    const letterIndex = nextLetters.get(question.parent);
    if (!isStem(question) && letterIndex !== undefined) {
      nextLetters.set(question.parent, letterIndex + 1);
      return { question, label: `Q${number}${letter(letterIndex)}`, stem: openStem };
    }
    number++;
    openStem = isStem(question) ? question : undefined;
    if (isStem(question)) nextLetters.set(question.id, 0);
    // A question with the parent "0" is its own stem, and the first question below it: "Q1A". This server never sends
    // one, but pages that were installed earlier label it like this.
    const isOwnStem = !isStem(question) && question.parent === '0';
    if (isOwnStem) nextLetters.set(question.id, 1);
    return { question, label: `Q${number}${isOwnStem ? 'A' : ''}`, stem: undefined };
  });
}

export const totalMarks = (questions: readonly { marks: number }[]) =>
  questions.reduce((sum, { marks }) => sum + marks, 0);
export const marksText = (marks: number) => `${marks} ${marks === 1 ? 'mark' : 'marks'}`;
