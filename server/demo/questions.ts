/** The demo's questions about lessons, with answers, comments and likes. */
import { type Attachment, toStoredList } from '../../contract/attachments.ts';
import { roles } from '../../contract/records.ts';
import { filesModule } from '../../contract/services/questions.ts';
import { hour, now } from '../domain/clock.ts';
import { fullNameSql } from '../domain/names.ts';
import { store } from '../store/store.ts';
import type { DemoBranches } from './classes.ts';
import { addPicture } from './files.ts';

interface DemoQuestion {
  /** The name of a chapter or of a topic. */
  about: string;
  askedBy: string;
  hoursAgo: number;
  text: string;
  picture?: string;
  answers?: readonly (readonly [name: string, text: string])[];
  comments?: readonly (readonly [name: string, text: string])[];
  /** The names of the people who like the question. */
  likes?: readonly string[];
  views: number;
  closedBy?: string;
  /** The first words of the earlier question that this one repeats. */
  duplicateOf?: string;
}

const class7: readonly DemoQuestion[] = [
  {
    about: 'Multiplying and dividing',
    askedBy: 'Meera Das',
    hoursAgo: 76,
    text: 'Why is a negative number times a negative number positive? I know the rule, but I want to understand it.',
    answers: [
      ['Nina Paul', 'I think of a film: walking backwards, played backwards, looks like walking forwards.'],
      [
        'Ravi Sen',
        'Look at the pattern: 2 x (-3) = -6, 1 x (-3) = -3, 0 x (-3) = 0. Each step adds 3, so (-1) x (-3) has to be 3.',
      ],
    ],
    comments: [
      ['Meera Das', 'The pattern makes it clear, thank you!'],
      ['Nina Paul', 'Does it work with fractions as well?'],
      ['Ravi Sen', 'It does. Try the same rows with one half.'],
      ['Nina Paul', 'Tried it, and it really adds up.'],
      ['Meera Das', 'I will draw this on our class wall.'],
      ['Nina Paul', 'Please bring the blue markers tomorrow.'],
      ['Meera Das', 'They are in my bag already.'],
    ],
    likes: ['Nina Paul', 'Ravi Sen'],
    views: 48,
  },
  {
    about: 'Pairs of angles',
    askedBy: 'Nina Paul',
    hoursAgo: 52,
    text: 'Do two angles that make 90 degrees together have to lie next to each other?',
    answers: [['Ravi Sen', 'No. Complementary angles only have to add up to 90 degrees, wherever they are.']],
    views: 21,
    closedBy: 'Ravi Sen',
  },
  {
    about: 'Multiplying and dividing',
    askedBy: 'Nina Paul',
    hoursAgo: 30,
    text: 'Minus times minus is plus. Who decided that?',
    duplicateOf: 'Why is a negative',
    views: 9,
  },
  {
    about: 'Photosynthesis',
    askedBy: 'Nina Paul',
    hoursAgo: 26,
    text: 'These plants in our school garden have red leaves. Can a leaf that is not green make food?',
    picture: 'garden.jpg',
    answers: [['Meera Das', 'My grandfather says the green is still in there, the red only covers it.']],
    likes: ['Meera Das'],
    views: 17,
  },
  {
    about: 'Simile and metaphor',
    askedBy: 'Meera Das',
    hoursAgo: 5,
    text: 'Is "time flies" a metaphor, or is it just something that people say?',
    views: 6,
  },
  {
    about: 'Temperature',
    askedBy: 'Nina Paul',
    hoursAgo: 2,
    text: 'Why do we have to shake a clinical thermometer before we use it again?',
    views: 3,
  },
];
const science11: readonly DemoQuestion[] = [
  {
    about: 'Free fall',
    askedBy: 'Lena Voss',
    hoursAgo: 20,
    text: 'If I throw a ball straight up, is its acceleration zero at the highest point?',
    answers: [
      [
        'Ravi Sen',
        'Its velocity is zero there, its acceleration is not: gravity never takes a break. It stays 9.8 m/s2.',
      ],
    ],
    likes: ['Ravi Sen'],
    views: 12,
  },
  {
    about: 'Laws of Motion',
    askedBy: 'Lena Voss',
    hoursAgo: 3,
    text: 'A horse pulls a cart and the cart pulls the horse just as hard. Why do they move at all?',
    views: 2,
  },
];

/** Finds somebody's account. `place` is a student's class and section, "7-B", and empty for staff. */
function findPerson(branch: number, name: string) {
  const person = store.one<{ id: number; staff: number; className: string | null; section: string | null }>(
    `select a.id, a.role <> '${roles.student}' staff, c.name className, s.name section
     from account a join person p on p.id = a.person left join enrolment e on e.account = a.id
       left join class c on c.id = e.class left join section s on s.id = e.section
     where a.branch = ? and ${fullNameSql} = ? order by a.id`,
    branch,
    name,
  )!;
  return { id: person.id, staff: person.staff, place: [person.className, person.section].filter(Boolean).join('-') };
}
/** Finds the chapter or topic with this name. For a chapter, `topic` is null. */
const findLesson = (branch: number, name: string) =>
  store.one<{ chapter: number; topic: number | null }>(
    `select c.id chapter, t.id topic from chapter c join learning_subject s on s.id = c.learning_subject
       left join topic t on t.chapter = c.id and t.name = :name
     where s.branch = :branch and (c.name = :name or t.name = :name)`,
    { branch, name },
  )!;
const findQuestion = (beginning: string) =>
  store.one<{ id: number }>("select id from question where text like ? || '%'", beginning)!.id;

function addQuestion(branch: number, demoQuestion: DemoQuestion) {
  const { about, askedBy, hoursAgo, text, picture, views, closedBy, duplicateOf } = demoQuestion;
  const { answers = [], comments = [], likes = [] } = demoQuestion;
  const { id: author, place } = findPerson(branch, askedBy);
  const files: Attachment[] = picture ? [addPicture(author, filesModule, picture)] : [];
  const created = now() - hoursAgo * hour;
  const question = store.add('question', {
    ...findLesson(branch, about),
    author,
    place,
    text,
    files: toStoredList(files),
    created,
    views,
    closed: closedBy ? created + 9 * hour : null,
    closed_by: closedBy,
    duplicate_of: duplicateOf ? findQuestion(duplicateOf) : null,
  });
  for (const [index, [name, answer]] of answers.entries()) {
    const { id, staff } = findPerson(branch, name);
    const time = created + (index + 1) * hour;
    store.addWithoutId('answer', { question, author: id, staff, text: answer, created: time });
  }
  for (const [index, [name, comment]] of comments.entries()) {
    const { id, place } = findPerson(branch, name);
    const time = created + (index + 3) * hour;
    store.addWithoutId('question_comment', { question, author: id, place, text: comment, created: time });
  }
  for (const name of likes) store.addWithoutId('question_like', { question, account: findPerson(branch, name).id });
}

export function fillQuestions({ main, summit }: DemoBranches) {
  for (const question of class7) addQuestion(main, question);
  for (const question of science11) addQuestion(summit, question);
}
