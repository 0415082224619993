/** The demo's exams of class 7: one that begins soon, a practice that is open for weeks, a checked exam and a draft. */
import { toOptions } from '../../contract/paper.ts';
import { roles } from '../../contract/records.ts';
import { dayLength as day, minute, now } from '../domain/clock.ts';
import { keepAnswer } from '../domain/exam-answers.ts';
import { saveMarks } from '../domain/exam-marks.ts';
import {
  addExam,
  addPart,
  allowRechecks,
  type Exam,
  type ExamFields,
  publish,
  publishResults,
} from '../domain/exams.ts';
import { addQuestion, addSection, questionsOf, typeLetters } from '../domain/papers.ts';
import { sheetOf } from '../domain/sittings.ts';
import { store } from '../store/store.ts';
import type { DemoBranches } from './classes.ts';
import { doInThePast } from './past.ts';
import { accountOf } from './people.ts';

/**
 * The papers as text. "# Section: remark" begins a section. Every other line is a question: its marks, its text, and
 * its options, each after a "|" and the right one with a "*". A line with 0 marks is a stem: a text that the questions
 * below it share. These begin with "-".
 */
const science = `
# Part A: Choose the right answer
1 What does a leaf need from the air to make its food? | Oxygen | *Carbon dioxide | Nitrogen | Hydrogen
1 Which of these is a good conductor of heat? | Wood | Plastic | *Copper | Wool
0 Riya puts a metal spoon and a wooden spoon into hot tea. After two minutes she touches both handles.
- 1 Which handle feels hotter? | *The metal one | The wooden one | Both the same
- 2 Explain in one sentence why.
# Part B: Answer in your own words
2 Turmeric turns red when it meets soap. What does that tell you about soap?
3 Draw a leaf that was half covered for two days, and mark where the iodine turns blue. Add a photo of your drawing.`;
const plants = `
# Plants: Take your time, and try again
1 Where in the leaf is food made? | The root | *The green parts | The stem
1 Which plant catches insects? | *Pitcher plant | Rose | Mango tree
2 Why does the pitcher plant need insects?`;
const integers = `
# Integers: Write the way to your result
1 What is 4 - 9? | 5 | *-5 | -13
1 What is (-4) x (-3)? | *12 | -12 | -7
3 The lift starts on floor -2 and goes up 7 floors, then down 4. Where does it stop?`;

function addPaper(exam: number, paper: string) {
  let section = 0;
  /** The id of the last stem. */
  let stem = 0;
  for (const line of paper.trim().split('\n')) {
    // "- 2 Explain why." has the sign "- ", the marks "2" and the words "Explain why.".
    const [, sign, marks, words = ''] = /^(- |# )?([\d.]*)\s?(.*)$/.exec(line)!;
    if (sign === '# ') {
      const [name = '', remark = ''] = words.split(': ');
      // A `total` of 0 means that the author has not said how many questions the section has.
      section = addSection(exam, { name, remark, total: 0 });
      continue;
    }
    const [text = '', ...options] = words.split(' | ');
    const correct = options.findIndex(option => option.startsWith('*'));
    const isBelowStem = sign === '- ';
    const isStem = Number(marks) === 0;
    const id = addQuestion({
      exam,
      section,
      text,
      correct,
      files: '',
      marks: Number(marks),
      parent: isBelowStem ? stem : null,
      type: options.length ? typeLetters.options : typeLetters.words,
      options: toOptions(options.map(option => option.replace('*', ''))),
    });
    if (isStem) stem = id;
  }
}

/**
 * Stores a student's answers, and the marks and the remark that the teacher gave for the last answer. For a question
 * with options, the answer is the index of the chosen one.
 */
function addAnswers(
  exam: Exam,
  student: number,
  answers: readonly string[],
  { marks, remark }: { marks: number; remark: string },
) {
  const start = exam.starts + minute;
  store.addWithoutId('exam_sheet', {
    exam: exam.id,
    account: student,
    device: '',
    model: 'Phone',
    // The exam is open on no phone any more.
    held: 0,
    login: start,
    started: start,
  });
  const sheet = sheetOf(exam, student)!;
  const questions = questionsOf(exam);
  for (const [index, answer] of answers.entries()) {
    // The student answers a question every ten minutes. `arrived` is null because no answer was late.
    const times = { given: start + 10 * (index + 1) * minute, arrived: null };
    keepAnswer(sheet, questions[index]!, { answer, files: '', review: 0 }, times);
  }
  saveMarks(sheet, questions.at(-1)!, marks, remark);
}

interface DemoExam extends Partial<ExamFields> {
  title: string;
  /** The name of the subject in which the exam is. */
  subject: string;
  starts: number;
  /** The time between the start and the end of the exam. */
  length: number;
  paper: string;
}

export function fillExams({ main }: DemoBranches) {
  const ravi = accountOf('Ravi', main, roles.staff);
  const class7 = store.one<{ id: number }>(
    `select c.id from class c join running_session r on r.id = c.academic_session where r.branch = ? and c.name = '7'`,
    main,
  )!.id;
  const addDraft = ({ subject, length, paper, ...fields }: DemoExam) => {
    const ends = fields.starts + length;
    const id = addExam({ account: ravi, branch: main }, { shuffle: 0, instructions: '', practice: 0, ...fields, ends });
    const { subjectId } = store.one<{ subjectId: number }>(
      'select id "subjectId" from learning_subject where branch = ? and name = ?',
      main,
      subject,
    )!;
    // The whole of class 7 sits the exam.
    addPart({ branch: main }, { id }, class7, subjectId);
    addPaper(id, paper);
    return store.one<Exam>('select * from exam where id = ?', id)!;
  };
  // Exams begin on full minutes.
  const thisMinute = Math.floor(now() / minute) * minute;
  publish(
    addDraft({
      title: 'Unit Test 2',
      subject: 'Science',
      starts: thisMinute + 15 * minute,
      length: 90 * minute,
      paper: science,
      instructions: 'Answer all questions. Photos of drawings are welcome. Your answers are saved as you give them.',
    }),
  );
  publish(
    addDraft({
      title: 'Plants, practice',
      subject: 'Science',
      starts: thisMinute - day,
      length: 60 * day,
      paper: plants,
      practice: 1,
    }),
  );
  const checked = addDraft({
    title: 'Unit Test 1',
    subject: 'Mathematics',
    starts: thisMinute - 6 * day,
    length: 60 * minute,
    paper: integers,
  });
  publish(checked);
  const meera = accountOf('Meera', main, roles.student);
  const nina = accountOf('Nina', main, roles.student);
  addAnswers(checked, meera, ['1', '0', '-2 + 7 - 4 = 1'], { marks: 3, remark: 'Clear and right.' });
  addAnswers(checked, nina, ['1', '1', 'On floor 5'], { marks: 1.5, remark: 'And then 4 down again?' });
  allowRechecks(checked, true);
  // The exam was six days ago. Four school days ago is four days ago, or five if there was a Sunday since.
  doInThePast(4, '16:00', () => publishResults(checked, true));
  // This exam stays a draft.
  addDraft({
    title: 'Unit Test 3',
    subject: 'Science',
    starts: thisMinute + 20 * day,
    length: 60 * minute,
    paper: plants,
    shuffle: 1,
  });
}
