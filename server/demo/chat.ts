/**
 * Fills the chat of the demo institutes: groups of classes and of the staff at Greenfield School and Summit Classes.
 */
import { copyTeachers } from '../domain/chat-members.ts';
import { addMissingGroups } from '../domain/places.ts';
import { store } from '../store/store.ts';
import type { DemoBranches } from './classes.ts';
import { momentAgo } from './past.ts';

/** The account in a branch that belongs to the person with this first name. */
const accountNamed = (branch: number, firstName: string) =>
  store.one<{ id: number; role: string }>(
    `select a.id, a.role from account a join person p on p.id = a.person
     where a.branch = ? and p.first_name = ?`,
    branch,
    firstName,
  )!;
/** The id of the group that the chat shows under this name, such as "7 B" or "Staff". */
const groupNamed = (branch: number, name: string) =>
  store.one<{ id: number }>(
    `select g.id from chat_group g left join class c on c.id = g.class left join section s on s.id = g.section
     where g.branch = ? and ? = coalesce(g.name, c.name || coalesce(' ' || s.name, ''), 'Staff')`,
    branch,
    name,
  )!.id;
/** Adds teachers to a group by their first names: "Ravi Isha". */
function addTeachers(group: number, branch: number, firstNames: string) {
  for (const firstName of firstNames.split(' ')) {
    store.addWithoutId('chat_member', { chat_group: group, account: accountNamed(branch, firstName).id });
  }
}

/**
 * Adds a message for each line. "9 17:31 Ravi>Meera: Without one, please." is what Ravi wrote to Meera nine school days
 * ago. Without ">Meera" it is for the whole group.
 */
function addMessages(group: number, branch: number, lines: string) {
  for (const line of lines.trim().split('\n')) {
    const [, daysAgo, time = '', sender = '', addressee, text] = /^\s*(\d+) (\S+) (\w+)(?:>(\w+))?: (.*)$/.exec(line)!;
    const { id, role } = accountNamed(branch, sender);
    store.add('chat_message', {
      chat_group: group,
      sender: id,
      role,
      text,
      files: '',
      addressee: addressee ? accountNamed(branch, addressee).id : null,
      time: momentAgo(Number(daysAgo), time),
    });
  }
}

export function fillChat({ main, summit }: DemoBranches) {
  for (const { id } of store.all<{ id: number }>('select id from organisation')) addMissingGroups(id);

  const sevenB = groupNamed(main, '7 B');
  addTeachers(sevenB, main, 'Ravi Isha');
  addMessages(sevenB, main, classTalk);
  const classTen = groupNamed(main, '10');
  addTeachers(classTen, main, 'Isha');
  addMessages(
    classTen,
    main,
    '2 16:10 Isha: The practice papers for Science are with the librarian. Please collect yours by Friday.',
  );
  addMessages(groupNamed(main, 'Staff'), main, staffTalk);
  // The demo's next session is prepared already, and has the same teachers.
  const { running, next } = store.one<{ running: number; next: number }>(
    `select running.id running, next.id next from running_session running
     join academic_session next on next.branch = running.branch and next.starts > running.starts
     where running.branch = ?`,
    main,
  )!;
  copyTeachers(running, next);

  const physics = groupNamed(summit, 'Science 11 Morning');
  // A group is named after its batch, unless it has a name of its own, like this one.
  store.run("update chat_group set name = 'Physics, morning batch' where id = ?", physics);
  addTeachers(physics, summit, 'Ravi');
  addMessages(physics, summit, batchTalk);
  addMessages(groupNamed(summit, 'Staff'), summit, summitTalk);
}

const classTalk = `
  9 08:05 Ravi: Good morning, everybody. This is the group of 7 B: homework, dates and questions go here.
  9 08:12 Meera: Good morning, sir!
  9 08:15 Nina: Good morning sir 🙂
  9 16:40 Ravi: Maths: please finish exercise 4.2, questions 1 to 8.
  9 17:25 Meera: Sir, is question 8 with or without a calculator?
  9 17:31 Ravi>Meera: Without one, please. Show how you get there.
  9 17:33 Meera: Okay, thank you sir
  8 09:10 Isha: The library is open until five from today on.
  8 15:50 Ravi: We start with fractions tomorrow. Bring your geometry box as well.
  8 18:02 Nina: Sir I left my notebook in the class
  8 18:10 Ravi>Nina: It is on my desk, you can collect it before the first lesson.
  8 18:11 Nina: Thank you!!
  7 07:45 Ravi: The first lesson is in the computer room today.
  7 16:20 Ravi: Homework: page 51, the whole right column.
  7 19:05 Meera: Sir what is meant by "simplest form"?
  7 19:12 Ravi>Meera: When no number but 1 divides both the top and the bottom any more. 6/8 becomes 3/4.
  7 19:13 Meera: Got it
  6 08:30 Isha: Bus route 3 runs ten minutes late today.
  6 12:15 Ravi: Well done with the test. The average is 17 of 20.
  6 12:20 Nina: Yesss
  6 16:45 Ravi: Everybody who has fewer than 12 points: please see me on Monday, we go through it together.
  5 10:00 Isha: Reminder: the money for the trip is due by the end of the week.
  5 10:05 Isha: The form is at the office, or print it yourself: https://greenfield.example.org/trip
  5 17:40 Meera: Ma'am, can my mother pay at the office?
  5 17:52 Isha>Meera: Of course, between 9 and 1.
  4 08:10 Ravi: Please wear sports shoes tomorrow.
  4 16:30 Ravi: Science project: groups of three, one page, one drawing.
  4 16:31 Ravi: Topics are on the board. First come, first served.
  4 17:15 Nina: Can we take volcanoes
  4 17:20 Ravi>Nina: Yes, volcanoes are yours.
  4 17:21 Nina: 🌋🌋🌋
  3 08:00 Ravi: Sports day! Meet at the gate, not in the class.
  3 15:10 Isha: What a day. Thank you all for cheering so loudly.
  3 18:45 Meera: When do we get the photos?
  3 19:00 Isha>Meera: On Monday, on the Share page.
  2 09:20 Ravi: The parents' meeting is from 9 to 1, the calendar has the day.
  2 16:05 Ravi: Homework: learn the rules for multiplying fractions. We play the quiz tomorrow.
  2 18:30 Nina: Sir, is it for marks?
  2 18:34 Ravi>Nina: No, only for fame.
  1 08:05 Isha: Chess club moves to room 12.
  1 13:40 Ravi: Quiz winners: Meera's team with 9 of 10. Congratulations!
  1 13:42 Meera: 🎉
  1 16:15 Ravi: Homework: exercise 5.1, questions 1 to 5.
  1 16:16 Ravi: Bring a ruler tomorrow.
  1 18:20 Meera: Sir, I finished it already`;

const staffTalk = `
  3 09:00 Asha: Good morning. Marks of the first term are due on the 15th.
  3 09:12 Ravi: Mine are ready, I only need to check two papers again.
  2 13:05 Isha: The projector in room 4 works again.
  1 15:30 Asha: Staff meeting tomorrow at 3.30 in the library. It will be short, I promise.
  1 15:41 Ravi: 👍`;

const batchTalk = `
  4 07:00 Ravi: Welcome to the morning batch. We meet Monday, Wednesday and Friday at 7.
  4 07:20 Lena: Good morning! Do we need the second book already?
  4 07:25 Ravi>Lena: Not before next month.
  2 08:45 Ravi: Please solve the three problems about inclined planes until Friday.
  2 20:10 Lena: Is the friction in problem 3 static or kinetic?
  2 20:18 Ravi>Lena: Kinetic. The block is moving already.
  1 09:00 Omar: The hall is closed on Friday, the batch meets in room 2.`;

const summitTalk = `
  2 10:00 Omar: The new timetable starts on Monday.
  2 10:20 Ravi: Thank you, the morning suits me well.`;
