/**
 * An exam's paper as every screen has it: the teacher's editor and preview, the student's exam, the checking. All their
 * replies name a question's fields alike, so they share one numbering, one scale of marks and one form of the options.
 */

/** In the place of a question's `parent`. */
export const noStem = '-1';
/** What the replies have in common. */
export interface PaperQuestion {
  id: string;
  section: string;
  /** The stem under which it stands, or `noStem`. */
  parent: string;
  /** 0 marks a stem: a text that the questions below it share, and that nobody answers. */
  marks: number;
  /** One of its `options` is chosen, or it is answered in words and photos. */
  type: 'options' | 'words';
  text: string;
  options: string;
  files: string;
}
export interface PaperSection {
  id: string;
  name: string;
  remark: string;
}

export const limits = {
  title: 100,
  instructions: 1000,
  section: 100,
  question: 3000,
  option: 200,
  remark: 500,
  answer: 10_000,
  message: 1000,
  files: 5,
} as const;

export const isStem = ({ marks }: { marks: number }) => marks === 0;
/** The marks that can be given: half ones up to 10, then whole ones up to 20. */
export const marksScale: readonly number[] = [
  ...Array.from({ length: 21 }, (_, index) => index / 2),
  ...Array.from({ length: 10 }, (_, index) => index + 11),
];

/** The letter of an option or question by its place, from 0: A, B ... Z, AA, AB ... */
export function letter(index: number): string {
  const before = index >= 26 ? letter(Math.floor(index / 26) - 1) : '';
  return before + String.fromCharCode('A'.charCodeAt(0) + (index % 26));
}

/** The texts of a question's options. An answer, and the correct option, is the place of one as a text, from "0". */
export function readOptions(list: string): string[] {
  try {
    return (JSON.parse(list || '[]') as { ov: unknown }[]).map(({ ov }) => String(ov));
  } catch {
    return [];
  }
}
/** What is shown of an answer: the letter of an option, or the words. */
export const answerText = ({ type }: Pick<PaperQuestion, 'type'>, answer: string) =>
  type === 'options' && answer ? letter(Number(answer)) : answer;
export const toOptions = (texts: readonly string[]) =>
  JSON.stringify(texts.map((text, index) => ({ on: letter(index), ov: text })));

export interface Numbered<Q> {
  question: Q;
  /** "Q3", below a stem "Q3A" */
  label: string;
  /** The stem that it stands under. */
  stem: Q | undefined;
}
/** Labels the questions in the order in which they came. */
export function numbered<Q extends Pick<PaperQuestion, 'id' | 'parent' | 'marks'>>(
  questions: readonly Q[],
): Numbered<Q>[] {
  let number = 0;
  let lastStem: { stem: Q; number: number } | undefined;
  /** How many letters are used below a question, by its id. */
  const usedLetters = new Map<string, number>();
  return questions.map(question => {
    // Our papers never have the parent "0". Installed pages call such a question "Q1A", and so it is called here too.
    const beginsLetters = isStem(question) || question.parent === '0';
    if (beginsLetters) {
      usedLetters.set(question.id, 0);
      number++;
    }
    if (isStem(question)) {
      lastStem = { stem: question, number };
      return { question, label: `Q${number}`, stem: undefined };
    }
    const parent = beginsLetters ? question.id : question.parent;
    const used = usedLetters.get(parent);
    if (used === undefined) return { question, label: `Q${++number}`, stem: undefined };
    usedLetters.set(parent, used + 1);
    const stem = lastStem?.number === number ? lastStem.stem : undefined;
    return { question, label: `Q${number}${letter(used)}`, stem };
  });
}

export const totalMarks = (questions: readonly { marks: number }[]) =>
  questions.reduce((sum, { marks }) => sum + marks, 0);
export const marksText = (marks: number) => `${marks} ${marks === 1 ? 'mark' : 'marks'}`;
