/**
 * The demo's tests in its coaching institute. A quiz and an answer sheet can be taken now, another quiz is over and has
 * results, two tests are not scheduled yet, and one belongs to a chapter.
 */
import { roles } from '../../contract/records.ts';
import { answersShown } from '../../contract/services/tests.ts';
import { dayLength as day, minute, now } from '../domain/clock.ts';
import { addQuestion, addTest, noEnd, questionsOf, schedule } from '../domain/tests.ts';
import { store } from '../store/store.ts';
import type { DemoBranches } from './classes.ts';
import { accountOf } from './people.ts';

/** Each line is a question with its options. "*" marks the right one. */
const motion = `
A car goes 60 km in 90 minutes. What is its average speed? | 30 km/h | *40 km/h | 54 km/h | 90 km/h
What does the slope of a velocity graph tell? | The distance | The speed | *The acceleration | The force
A ball is thrown straight up. What is its velocity at the highest point? | *0 | 9.8 m/s | It depends on its mass | -9.8 m/s
Which of these has a direction? | Distance | Speed | Time | *Displacement
A stone falls from rest for 2 s. How far does it fall, with g = 10 m/s²? | 10 m | *20 m | 40 m | 5 m`;
const forces = `
Two equal forces pull a box to opposite sides. What does the box do? | *It stays as it is | It moves left | It moves right | It turns
A force of 10 N acts on 2 kg. What is the acceleration? | 20 m/s² | 12 m/s² | *5 m/s² | 0.2 m/s²
Why do you lean forward when the bus brakes? | Gravity | *Inertia | Friction | Air
Which force answers the push of your foot on the ground? | Your weight | *The push of the ground on your foot | Friction in your shoe | None
What is the unit of force? | Joule | Watt | *Newton | Pascal`;
const energy = `
A bag of 10 kg stands on a shelf. How much work does the shelf do in an hour? | *None | 10 J | 98 J | 36,000 J
A car goes twice as fast. What becomes of its kinetic energy? | It stays | It doubles | *It is four times as much | It is halved
Which of these is a unit of energy? | Newton | Watt | *Joule | Kilogram`;

interface Paper {
  title: string;
  text: string;
}
interface Quiz extends Paper {
  /** A line for each question with its options, of which the right one has a star. */
  questions: string;
  /** The id of the chapter, if the quiz is about a single one. */
  chapter?: number;
  /** How long a chapter's quiz should take. */
  minutes?: number;
}
function addQuiz(subject: number, { title, text, questions, chapter, minutes }: Quiz) {
  const fields = { title, text, options: 4, reveal: answersShown.atOnce, minutes: minutes ?? null };
  const id = addTest(subject, 'quiz', fields, chapter);
  for (const line of questions.trim().split('\n')) {
    const [asked, ...options] = line.split(' | ');
    // The options of a test are counted from 1.
    const correct = options.findIndex(option => option.startsWith('*')) + 1;
    addQuestion(id, { text: asked!, options: options.map(option => option.replace('*', '')), correct });
  }
  return { id };
}
/** Adds an answer sheet for a printed paper. `rightOptions` has a digit for each of its questions, "2143". */
function addSheet(subject: number, { title, text, rightOptions }: Paper & { rightOptions: string }) {
  const fields = { title, text, options: 4, reveal: answersShown.byHand, minutes: null };
  const id = addTest(subject, 'sheet', fields);
  for (const correct of rightOptions) addQuestion(id, { correct: Number(correct) });
  return { id };
}

/** The choices of some students in a quiz, a digit for each question. */
const choicesOfStudents = ['23142', '23312', '22142', '23142', '13121', '23141'];
/** Lets students take a quiz that has begun at `start`. */
function fillSheets(quiz: number, start: number, students: readonly number[]) {
  const questions = questionsOf({ id: quiz });
  for (const [index, account] of students.entries()) {
    const started = start + (index % 4) * minute;
    const submitted = started + (12 + (index % 5)) * minute;
    const sheet = store.add('test_sheet', { test: quiz, account, started, submitted });
    const choices = [...choicesOfStudents[index % choicesOfStudents.length]!];
    for (const [questionIndex, option] of choices.entries())
      store.addWithoutId('test_choice', { sheet, question: questions[questionIndex]!.id, option: Number(option) });
  }
}

export function fillTests({ summit }: DemoBranches) {
  const subjectId = (name: string) =>
    store.one<{ id: number }>('select id from learning_subject where branch = ? and name = ?', summit, name)!.id;
  const physics = subjectId('Physics');
  const mathematics = subjectId('Mathematics');
  const lena = accountOf('Lena', summit, roles.student);
  const { section } = store.one<{ section: number }>('select section from enrolment where account = ?', lena)!;
  // Tests begin on full minutes.
  const thisMinute = Math.floor(now() / minute) * minute;

  const motionQuiz = addQuiz(physics, {
    title: 'Motion, quick quiz',
    text: 'Five questions about motion in a straight line.',
    questions: motion,
  });
  const motionStart = thisMinute - 6 * day;
  const finishedQuiz = schedule(motionQuiz, section, motionStart, motionStart + 30 * minute);
  const classmates = store.all<{ account: number }>(
    'select account from enrolment where section = ? and account <> ? and ended = 0 order by account',
    section,
    lena,
  );
  // The last student of the batch did not take part.
  fillSheets(finishedQuiz, motionStart, [lena, ...classmates.slice(0, -1).map(({ account }) => account)]);

  // The next two tests run for a month, so that people who try the demo can take them.
  const forcesQuiz = addQuiz(physics, {
    title: 'Laws of motion',
    text: 'Read each question twice. You see the right answers when you submit.',
    questions: forces,
  });
  schedule(forcesQuiz, section, thisMinute - day, thisMinute + 30 * day);
  const functionsSheet = addSheet(mathematics, {
    title: 'Functions, paper 2',
    text: 'Mark here what you chose on the printed paper.',
    rightOptions: '2143214321',
  });
  schedule(functionsSheet, section, thisMinute - day, thisMinute + 30 * day);
  // The next two tests are not scheduled yet.
  addQuiz(physics, {
    title: 'Forces, second try',
    text: 'The same laws, for those who want to try again.',
    questions: forces,
  });
  addSheet(mathematics, {
    title: 'Sets, paper 1',
    text: 'Ten questions on paper, one answer each.',
    rightOptions: '1234123412',
  });
  const chapter = store.one<{ id: number }>(
    "select id from chapter where learning_subject = ? and name = 'Work and Energy'",
    physics,
  )!.id;
  const chapterQuiz = addQuiz(physics, {
    title: 'Work or no work?',
    text: 'Three questions, whenever you like.',
    questions: energy,
    minutes: 10,
    chapter,
  });
  schedule(chapterQuiz, section, thisMinute - day, noEnd);
}
