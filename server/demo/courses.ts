/** The courses of the demo: subjects with chapters, topics, summaries, files and videos. */
import { roles } from '../../contract/records.ts';
import { colours } from '../../contract/services/courses.ts';
import { addMaterial } from '../domain/material.ts';
import { store } from '../store/store.ts';
import type { DemoBranches } from './classes.ts';
import { addDocument } from './files.ts';
import { accountOf } from './people.ts';

/**
 * Each line stands for a record of the database. The sign at its beginning says what it is:
 *
 *   # Subject
 *   ## Chapter                          ("## ! Chapter" is not published yet)
 *   - Topic                             (the lines below it are about this topic)
 *   > Heading: text of a summary
 *   + Tag: file name: line | line       (a file with these lines)
 *   = video id: title
 */
const subjectsOfClass7 = `
# English
## Stories That Stay With Us
> What makes a story: A story needs somebody who wants something, and something that stands in the way. While you read, ask two questions: what does she want, and what will it cost her?
- Characters
> Show, don't tell: "He was angry" tells us. "He put the cup down so carefully that nobody dared to speak" shows us. Look for what people do, say and leave unsaid.
- Setting and mood
> Weather is never only weather: Rain, a locked gate, a lamp in one window: writers choose such details to make us feel something before anything has happened.
+ Notes: Reading a short story.pdf: Who tells the story? | What changes between the first and the last page? | Which sentence would you keep, and why?
## Poems to Read Aloud
> How to begin: Read a poem aloud twice before you ask what it means. The first time listen to its beat, the second time to its pictures.
- Rhyme and rhythm
> Hearing the beat: Tap the table on each strong syllable. Most of our poems have four in a line; where the beat stumbles, the poet wants you to look up.
- Simile and metaphor
> Two ways to compare: A simile says that one thing is like another: "the moon like a coin". A metaphor says that it is the other: "the moon, a coin lost in the grass".
+ Assignment: Write your own simile.pdf: 1. The bus came round the corner like ... | 2. My grandmother's hands are as ... as ... | 3. Homework on a Sunday is like ... | Choose one and write four lines around it.
## Nouns, Verbs and the Rest
> Words have jobs: The same word can do different work. In "a run" it is a noun, in "we run" a verb. Look at what a word does in its sentence, not at how it looks.
- Subject and verb
> They must agree: One bird sings, two birds sing. Find the subject first, then the verb; whatever stands between them does not count: "The box of mangoes is heavy."
- Tenses
> Three times, many shades: "I wrote", "I was writing" and "I have written" are all past, but only the last one says that the letter is ready now.
## ! Letters and Messages
- Formal letters

# Mathematics
## Integers
> Below zero: Temperatures in the hills, floors under the street, money that we owe: all of them need numbers below zero. On the number line they lie to the left, and the further left, the smaller.
- Adding and subtracting
> Think of steps: Adding a positive number takes you to the right, adding a negative one to the left. To subtract, add the opposite: 3 - (-5) = 3 + 5 = 8.
+ Practice Question: Integers, practice 1.pdf: 1. -7 + 12 | 2. 4 - 9 | 3. -6 - (-6) | 4. The lift starts on floor -2 and goes up 7 floors. Where does it stop?
- Multiplying and dividing
> The rule of signs: Two equal signs give a positive result, two different ones a negative result: (-4) x (-3) = 12 and (-12) : 4 = -3.
## Fractions and Decimals
> One number, two dresses: 3/4 and 0.75 are the same point on the number line. Fractions are good for sharing, decimals for measuring.
- Multiplying fractions
> Half of a half: "Of" means multiply. Half of 3/4 is 1/2 x 3/4 = 3/8: multiply what is above, multiply what is below.
- Dividing fractions
> How often does it fit: 3 : 1/2 asks how many halves fit into 3. There are 6. That is why we multiply by the fraction turned over.
+ NCERT Solution: Fractions, worked answers.pdf: 2/3 x 9 = 6 | 1/2 : 1/4 = 2 | 5/6 of 30 pupils are 25 pupils.
## Prime Numbers
> The atoms of arithmetic: Every whole number above 1 is either prime or a product of primes, and there is only one way to write it: 60 = 2 x 2 x 3 x 5.
- Prime factors
> Keep dividing: Divide by 2 as often as you can, then by 3, then by 5. What is left when the next prime no longer fits is prime itself.
= EK32jo7i5LQ: Why do prime numbers make these spirals?
## Lines and Angles
> Where lines meet: Two lines that cross make four angles. Know one of them and you know them all: opposite ones are equal, neighbours make 180 degrees.
- Pairs of angles
- Parallel lines

# Science
## Nutrition in Plants
> Food made of light: A leaf is a kitchen. It takes water from the roots and carbon dioxide from the air, and with the energy of sunlight it makes sugar. What is left over is the oxygen that we breathe.
- Photosynthesis
> The recipe: Carbon dioxide + water, with sunlight and chlorophyll, give sugar + oxygen. Take away any one of the four and the kitchen closes.
+ Notes: Leaf experiment.pdf: You need: a potted plant, black paper, iodine. | 1. Cover half of one leaf for two days. | 2. Boil the leaf and put iodine on it. | 3. Which half turns blue, and what does that prove?
- Plants that hunt
> A trap for insects: The pitcher plant grows where the soil has hardly any nitrogen. It gets what it lacks from insects that slip into its jug.
## Heat
> Heat is on the move: Heat always flows from the hotter thing to the colder one, until both are equally warm. The spoon in your tea does not let cold in; it lets heat out.
- Temperature
> Reading a thermometer: Keep your eye level with the end of the column. A clinical thermometer goes from 35 to 42 degrees: more is not needed for a living person.
- Conduction, convection, radiation
> Three ways to travel: Through a metal spoon from part to part, with the water that rises in a pot, and through empty space from the sun to your face.
+ Book: Heat, chapter summary.pdf: Conduction: from part to part, best in metals. | Convection: with moving air or water. | Radiation: needs nothing in between.
## Acids, Bases and Salts
> Sour and soapy: Lemon and curd are sour because of acids; soap feels slippery because it is a base. Never taste to find out: let an indicator tell you.
- Indicators
> Turmeric as a detective: A drop of soap turns a turmeric stain red. Litmus turns red in an acid and blue in a base.
- Neutralisation
`;
const subjectsOfScience11 = `
# Physics
## Motion in a Straight Line
> Three words that are not the same: Distance is how far you went, displacement how far you are from where you began. Speed and velocity differ in the same way: only the second has a direction.
- Velocity and acceleration
> Reading the graph: The slope of a position graph is the velocity, the slope of a velocity graph the acceleration. The area under the velocity graph is the displacement.
+ Practice Question: Kinematics, set 1.pdf: 1. A train brakes from 20 m/s to rest in 8 s. Find its acceleration. | 2. How far does it travel while it brakes? | 3. Sketch both graphs.
- Free fall
## Laws of Motion
> Forces come in pairs: When you push the wall, the wall pushes you. The two forces act on different bodies, and that is why they never cancel each other.
- Newton's second law
> F = ma, with care: F is the sum of all forces on one body. Draw that body alone with every force on it before you write the first equation.
## Work and Energy
> Energy keeps its accounts: Work done on a body is what its energy grows by. Choose the start and the end, and forget the road between them.

# Mathematics
## Sets and Functions
> A function is a promise: For every input there is exactly one output. Two inputs may share an output, but no input may have two.
- Domain and range
## First Steps in Calculus
> Smaller and smaller: A curve looks straight when you come close enough. The derivative is the slope of that straight piece.
- Limits
= WUvTyaaNkzM: The essence of calculus
`;

/** The name under which the app uploads the files of chapters. */
const filesModule = 'LMSNTS';

interface Teaching {
  branch: number;
  /** The account of the teacher who writes the subjects. */
  author: number;
  /** The class that studies the subjects. */
  classId: number;
  /** The batches in which every chapter is taught. */
  batches?: number[];
}
function addSubjects(lines: string, { branch, author, classId, batches = [] }: Teaching) {
  const owner = { account: author };
  // The subject, chapter and topic to which the next lines belong. `addMaterial` takes a list of topics, which has the
  // last topic, or none for the lines right below a chapter.
  let subject = 0;
  let chapter = 0;
  let topics: { id: number }[] = [];

  /**
   * For each sign, the function that adds the record of a line. It gets the line's texts before and after the first
   * colon.
   */
  const addBySign: Record<string, (beforeColon: string, afterColon: string) => void> = {
    '#'(name) {
      const { count } = store.one<{ count: number }>(
        'select count(*) count from learning_subject where branch = ?',
        branch,
      )!;
      subject = store.add('learning_subject', { branch, name, colour: colours[count % colours.length] });
      store.addWithoutId('subject_class', { learning_subject: subject, class: classId });
      store.addWithoutId('subject_author', { learning_subject: subject, account: author });
    },
    '##'(title) {
      const isDraft = title.startsWith('! ');
      const name = isDraft ? title.slice(2) : title;
      chapter = store.add('chapter', { learning_subject: subject, name, published: Number(!isDraft) });
      topics = [];
      for (const batch of batches) store.addWithoutId('batch_chapter', { section: batch, chapter });
    },
    '-'(name) {
      topics = [{ id: store.add('topic', { chapter, name }) }];
    },
    '>'(title, text) {
      addMaterial(owner, 'summary', chapter, { title, text }, topics);
    },
    '='(video, title) {
      addMaterial(owner, 'video', chapter, { title, link: video }, topics);
    },
    '+'(tag, nameAndContent) {
      const [fileName, content] = splitAtColon(nameAndContent);
      const heading = fileName.replace('.pdf', '');
      const file = addDocument(author, filesModule, fileName, [heading, ...content.split(' | ')]);
      addMaterial(owner, 'file', chapter, { title: fileName, link: file.id, size: file.size, tag }, topics);
    },
  };
  for (const line of lines.trim().split('\n').filter(Boolean)) {
    const [sign = '', ...words] = line.split(' ');
    const add = addBySign[sign];
    if (!add) throw new Error(`This line of the demo's courses begins with no known sign: ${line}`);
    add(...splitAtColon(words.join(' ')));
  }
}
/** Splits a text at its first colon: "Notes: Leaf.pdf: You need" becomes "Notes" and "Leaf.pdf: You need". */
function splitAtColon(text: string): [string, string] {
  const [before = '', ...after] = text.split(': ');
  return [before, after.join(': ')];
}

export function fillCourses({ main, summit }: DemoBranches) {
  const classSeven = store.one<{ id: number }>(
    `select c.id from class c join running_session r on r.id = c.academic_session where r.branch = ? and c.name = '7'`,
    main,
  )!.id;
  addSubjects(subjectsOfClass7, { branch: main, author: accountOf('Ravi', main, roles.staff), classId: classSeven });
  // Class 7 of the next academic session studies the same subjects.
  const nextClassSeven = store.one<{ id: number }>(
    "select id from class where branch = ? and name = '7' order by academic_session desc limit 1",
    main,
  )!.id;
  for (const { id } of store.all<{ id: number }>('select id from learning_subject where branch = ?', main))
    store.addWithoutId('subject_class', { learning_subject: id, class: nextClassSeven });
  // Joseph teaches English too.
  store.run(
    `insert into subject_author(learning_subject, account) select id, ? from learning_subject where name = 'English'`,
    accountOf('Joseph', main, roles.staff),
  );
  const course = store.one<{ id: number }>("select id from class where branch = ? and name = 'Science 11'", summit)!.id;
  const morning = store.one<{ id: number }>("select id from section where class = ? and name = 'Morning'", course)!.id;
  const ravi = accountOf('Ravi', summit, roles.staff);
  addSubjects(subjectsOfScience11, { branch: summit, author: ravi, classId: course, batches: [morning] });
}
