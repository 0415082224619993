/** The assignments of the demo, with some answers of students. */
import { roles } from '../../contract/records.ts';
import { handOut, stateLetters } from '../domain/assignments.ts';
import { dayLength, now } from '../domain/clock.ts';
import { placeOf } from '../domain/places.ts';
import { store } from '../store/store.ts';
import type { DemoBranches } from './classes.ts';
import { accountOf, dayFrom } from './people.ts';

interface DemoAssignment {
  /** The name of a file on the learning page, which the students get. */
  file: string;
  title: string;
  instructions: string;
  /** `given` and `due` are days from today: -3 is three days ago. */
  given: number;
  due: number;
  answers?: readonly { by: string; text: string; rating?: number; comment?: string }[];
}
const class7: readonly DemoAssignment[] = [
  {
    file: 'Integers, practice 1.pdf',
    title: 'Below zero',
    instructions: 'Solve all four. Draw a number line where it helps.',
    given: -12,
    due: -5,
    answers: [
      {
        by: 'Meera',
        text: '5, -5, 0, and the lift stops on floor 5.',
        rating: 5,
        comment: 'All right, and well written.',
      },
      { by: 'Nina', text: '5, 5, 0, 5', rating: 4, comment: 'Look at the second one again: 4 - 9 is below zero.' },
    ],
  },
  {
    file: 'Leaf experiment.pdf',
    title: 'Half a leaf in the dark',
    instructions: 'Do the experiment at home with a grown-up. Add a photo of your leaf.',
    given: -3,
    due: 9,
  },
  {
    file: 'Write your own simile.pdf',
    title: 'Write your own simile',
    instructions: 'Choose the one that you like best and write four lines around it.',
    given: -2,
    due: 2,
    answers: [{ by: 'Nina', text: 'Homework on a Sunday is like rain at a picnic: it always finds you.' }],
  },
];
const science11: readonly DemoAssignment[] = [
  {
    file: 'Kinematics, set 1.pdf',
    title: 'The braking train',
    instructions: 'Show your way, not only the result.',
    given: -1,
    due: 4,
  },
];

/** Hands out assignments to the students with these first names, who are all in the same class. */
function handOutAll(branch: number, firstNames: readonly string[], assignments: readonly DemoAssignment[]) {
  const teacher = accountOf('Ravi', branch, roles.staff);
  const accounts = new Map(firstNames.map(name => [name, accountOf(name, branch, roles.student)]));
  const students = [...accounts.values()];
  const { section } = store.one<{ section: number }>('select section from enrolment where account = ?', students[0])!;
  const { head } = store.one<{ head: number }>(
    `select head_branch.id head from branch
       join branch head_branch on head_branch.organisation = branch.organisation and head_branch.head = 1
       where branch.id = ?`,
    branch,
  )!;
  const place = placeOf({ branch, head }, String(section))!;
  for (const { file, given, due, answers = [], ...fields } of assignments) {
    const { material } = store.one<{ material: number }>(
      `select material.id material from material join chapter on chapter.id = material.chapter
         join learning_subject on learning_subject.id = chapter.learning_subject
         where learning_subject.branch = ? and material.title = ?`,
      branch,
      file,
    )!;
    const time = now() + given * dayLength;
    const assignment = handOut(teacher, { ...fields, material, place, due: dayFrom(due), students }, time);
    for (const { by, text, rating = 0, comment = '' } of answers) {
      const isReviewed = rating > 0;
      store.change(
        'submission',
        { assignment, account: accounts.get(by) },
        {
          state: isReviewed ? stateLetters.accepted : stateLetters.sent,
          text,
          submitted: time + dayLength,
          rating,
          comment,
          reviewed: isReviewed ? time + 2 * dayLength : null,
        },
      );
    }
  }
}
export function fillAssignments({ main, summit }: DemoBranches) {
  handOutAll(main, ['Meera', 'Nina'], class7);
  handOutAll(summit, ['Lena'], science11);
}
