/** The community pages of the demo's two institutes, with posts, loves and comments. */
import { toFileText } from '../../contract/attachments.ts';
import { letterOf } from '../../contract/kinds.ts';
import { pageKind, postNewsKind, videoJoiner } from '../../contract/services/community.ts';
import { hour, minute, now } from '../domain/clock.ts';
import { fullNameSql } from '../domain/names.ts';
import { store } from '../store/store.ts';
import { addPicture } from './files.ts';

interface DemoPage {
  name: string;
  isForAllBranches?: boolean;
  /** Whether the institute or branch had the page from the beginning. */
  isMain?: boolean;
  isWithdrawn?: boolean;
}
type DemoComment = [by: string, text: string];
interface DemoPost {
  page: string;
  by: string;
  hoursAgo: number;
  /** A post that shares a video has three parts, joined by `videoJoiner`: title, link, and a picture or nothing. */
  text: string;
  picture?: string;
  /** The names of the people who love the post: "Ravi Sen,Tara Sen". */
  loves?: string;
  comments?: DemoComment[];
}

const greenfieldPages: DemoPage[] = [
  { name: 'Greenfield School', isForAllBranches: true, isMain: true },
  { name: 'Main Campus', isMain: true },
  { name: 'Science Club' },
  { name: 'Sports at Greenfield' },
  { name: 'Library Corner' },
  { name: 'Summer Camp', isWithdrawn: true },
];
const greenfieldPosts: DemoPost[] = [
  {
    page: 'Main Campus',
    by: 'Isha Nair',
    hoursAgo: 2,
    text: 'The canteen has a new menu from Monday: idli and poha in the morning, and dal khichdi every Thursday. Tell us what you miss!',
    loves: 'Nina Paul,Meera Das,Dev Roy',
    comments: [
      ['Nina Paul', 'Please bring back the lemon rice'],
      ['Isha Nair', 'Noted, Nina. It is on the list for next week.'],
    ],
  },
  {
    page: 'Science Club',
    by: 'Isha Nair',
    hoursAgo: 7,
    text: 'Our water rocket reached 41 metres today. The old record was 36!\n\nNext meeting: Friday after the last lesson, in the physics lab. Bring an empty one-litre bottle.',
    picture: 'rocket.jpg',
    loves: 'Meera Das,Kiran Das,Nina Paul,Ravi Sen',
    comments: [['Kiran Das', 'The second launch was the best one. Who has it on video?']],
  },
  {
    page: 'Greenfield School',
    by: 'Asha Rao',
    hoursAgo: 22,
    text: 'Parents’ meetings are from 9 am to 1 pm, in all branches; the day is in the calendar. Please come to your child’s classroom; the class teacher has your time slot. If it does not suit you, write to office@greenfield.example.org and we will find another day.',
    loves: 'Ravi Sen,Tara Sen',
    comments: [
      ['Meera Das', 'Can my grandmother come in place of my parents?'],
      ['Asha Rao', 'Of course, she is very welcome.'],
    ],
  },
  {
    page: 'Sports at Greenfield',
    by: 'Isha Nair',
    hoursAgo: 29,
    text: 'What a final! Our under-14 girls won the district football cup, 2-1 after extra time. Well played, and thank you to everybody who cheered in the rain.',
    picture: 'cup.jpg',
    loves: 'Asha Rao,Ravi Sen,Meera Das,Nina Paul,Dev Roy,Tara Sen',
    comments: [['Ravi Sen', 'Proud of 7 B: three of our girls were in the team!']],
  },
  {
    page: 'Library Corner',
    by: 'Isha Nair',
    hoursAgo: 48,
    text: 'Forty new books are on the shelf by the window. Three to start with:\n\n1. The Blue Umbrella\n2. Swami and Friends\n3. A Brief Welcome to the Universe\n\nYou can keep a book for two weeks and renew it once. Late books cost nothing this month, so have a look under your bed!',
    picture: 'books.jpg',
    loves: 'Kiran Das,Tara Sen',
  },
  {
    page: 'Science Club',
    by: 'Asha Rao',
    hoursAgo: 55,
    text: `How does a rainbow form? A short film that we watched in class 7.${videoJoiner}https://videos.example.org/watch/rainbow${videoJoiner}`,
    loves: 'Nina Paul',
  },
  {
    page: 'Greenfield School',
    by: 'Asha Rao',
    hoursAgo: 75,
    text: 'School closes at 12:30 pm on Wednesday because of the staff training. Buses leave at 12:45 pm.',
    comments: [['Dev Roy', 'Does the robotics class take place?']],
  },
  {
    page: 'Main Campus',
    by: 'Isha Nair',
    hoursAgo: 98,
    text: 'Lost and found is full again: eleven water bottles, four jumpers and one very lonely left shoe. Collect them at the front office before Friday.',
    loves: 'Meera Das',
    comments: [['Tara Sen', 'The shoe is mine!!']],
  },
  {
    page: 'Sports at Greenfield',
    by: 'Isha Nair',
    hoursAgo: 124,
    text: 'Swimming lessons start on the 1st. Classes 5 to 7 swim on Tuesdays, classes 8 to 10 on Thursdays. A cap is a must, goggles are a good idea.',
  },
  {
    page: 'Main Campus',
    by: 'Asha Rao',
    hoursAgo: 150,
    text: 'Thank you to the 62 families who helped on garden day. We planted 30 neem and 12 mango saplings along the playground. Class 6 waters them in the first week.',
    picture: 'garden.jpg',
    loves: 'Ravi Sen,Isha Nair,Nina Paul',
  },
  {
    page: 'Library Corner',
    by: 'Isha Nair',
    hoursAgo: 172,
    text: 'Story hour with Ravi sir on Thursday at 2 pm. He promises a ghost, a tiger and a happy end.',
    loves: 'Meera Das,Nina Paul,Kiran Das',
    comments: [['Ravi Sen', 'The tiger has confirmed.']],
  },
  {
    page: 'Greenfield School',
    by: 'Asha Rao',
    hoursAgo: 196,
    text: 'Half-yearly results are in the app, under Erp. If something looks wrong, speak to the class teacher first; most questions are solved in five minutes.',
  },
  {
    page: 'Science Club',
    by: 'Isha Nair',
    hoursAgo: 221,
    text: 'We look for an old bicycle wheel for our generator experiment. Does anybody have one at home?',
    comments: [
      ['Dev Roy', 'We have one in the garage. I will bring it on Monday.'],
      ['Isha Nair', 'You are a star, Dev!'],
    ],
  },
  {
    page: 'Main Campus',
    by: 'Isha Nair',
    hoursAgo: 246,
    text: 'The east gate stays closed this week while the road is repaired. Please use the main gate and leave five minutes earlier.',
  },
  {
    page: 'Sports at Greenfield',
    by: 'Isha Nair',
    hoursAgo: 290,
    text: 'Trials for the athletics team: Monday 4 pm for runners, Tuesday 4 pm for jumpers and throwers. Everybody may try.',
    loves: 'Dev Roy',
  },
  {
    page: 'Greenfield School',
    by: 'Asha Rao',
    hoursAgo: 340,
    text: 'The calendar of the year is out: https://www.example.org/greenfield/calendar\n\nHolidays are green, examinations are orange.',
    loves: 'Tara Sen',
  },
  {
    page: 'Main Campus',
    by: 'Asha Rao',
    hoursAgo: 400,
    text: 'Welcome to our new music teacher, Joel D’Souza! The choir meets on Wednesdays at 3 pm. No audition, just come and sing.',
    loves: 'Nina Paul,Meera Das,Ravi Sen',
  },
  {
    page: 'Library Corner',
    by: 'Isha Nair',
    hoursAgo: 455,
    text: 'The reading challenge has begun: ten books until March. Ask for your card at the desk.',
  },
  {
    page: 'Greenfield School',
    by: 'Asha Rao',
    hoursAgo: 510,
    text: 'Welcome to the community of Greenfield School. Here you find news of the school, of its branches and of its clubs.',
    loves: 'Isha Nair,Ravi Sen',
  },
];

const summitPages: DemoPage[] = [
  { name: 'Summit Classes', isForAllBranches: true, isMain: true },
  { name: 'Physics, step by step' },
  { name: 'Exam Desk' },
  { name: 'Maths Puzzles' },
];
const summitPosts: DemoPost[] = [
  {
    page: 'Exam Desk',
    by: 'Omar Khan',
    hoursAgo: 3,
    text: 'Mock test 6 is on Sunday at 10 am. Bring your admit card and a blue pen. The paper has 90 questions, and the last 15 are worth double.',
    loves: 'Lena Voss',
    comments: [['Lena Voss', 'Is chapter 9 part of it?']],
  },
  {
    page: 'Maths Puzzles',
    by: 'Ravi Sen',
    hoursAgo: 20,
    text: 'Puzzle of the week: a snail climbs a wall of 10 m. It climbs 3 m by day and slips 2 m by night. On which day does it reach the top? (It is not the tenth.)',
    loves: 'Omar Khan,Lena Voss',
    comments: [['Lena Voss', 'The eighth!']],
  },
  {
    page: 'Summit Classes',
    by: 'Omar Khan',
    hoursAgo: 46,
    text: 'Congratulations to our batch of last year: 14 of 18 got into the college of their choice. We are very proud of you.',
    loves: 'Ravi Sen,Lena Voss',
  },
  {
    page: 'Physics, step by step',
    by: 'Ravi Sen',
    hoursAgo: 70,
    text: 'Three steps for every free-body diagram:\n\n1. Draw the body alone.\n2. Draw every force that touches it, and its weight.\n3. Choose your axes before you write an equation.\n\nMost mistakes come from step 2. If a force has no other body that causes it, it does not exist.',
    picture: 'forces.jpg',
    loves: 'Lena Voss',
  },
  {
    page: 'Summit Classes',
    by: 'Omar Khan',
    hoursAgo: 95,
    text: 'The reading room is open until 9 pm during the examination weeks. Tea is on us.',
  },
  {
    page: 'Exam Desk',
    by: 'Omar Khan',
    hoursAgo: 118,
    text: 'Registration for the entrance examination closes on the 20th. Check the spelling of your name twice!',
    comments: [['Lena Voss', 'Done, thank you for the reminder.']],
  },
  {
    page: 'Maths Puzzles',
    by: 'Ravi Sen',
    hoursAgo: 165,
    text: 'Which is larger: 2^100 or 10^30? No calculator, please.',
  },
  {
    page: 'Physics, step by step',
    by: 'Ravi Sen',
    hoursAgo: 190,
    text: 'Doubt class on optics: Tuesday, 6 pm, room 2. Send me your questions until Monday evening.',
  },
  {
    page: 'Summit Classes',
    by: 'Omar Khan',
    hoursAgo: 215,
    text: 'New batch for class 11 starts on the 5th. Timings: 4 to 6 pm.',
  },
  { page: 'Exam Desk', by: 'Omar Khan', hoursAgo: 240, text: 'The key of mock test 5 is at the front desk.' },
  {
    page: 'Maths Puzzles',
    by: 'Ravi Sen',
    hoursAgo: 288,
    text: 'How many squares are there on a chessboard? Not 64.',
    loves: 'Lena Voss',
    comments: [['Lena Voss', '204?']],
  },
  {
    page: 'Physics, step by step',
    by: 'Ravi Sen',
    hoursAgo: 310,
    text: 'Units first! An answer without a unit is half an answer, and examiners give it half the marks.',
  },
  {
    page: 'Summit Classes',
    by: 'Omar Khan',
    hoursAgo: 345,
    text: 'We are closed on Monday. Enjoy the long weekend and sleep well.',
  },
  {
    page: 'Exam Desk',
    by: 'Omar Khan',
    hoursAgo: 390,
    text: 'Mock test 5: the average went up by eleven marks. Keep going!',
    loves: 'Ravi Sen',
  },
  {
    page: 'Physics, step by step',
    by: 'Ravi Sen',
    hoursAgo: 430,
    text: 'The formula sheet for mechanics fits on one page. Write your own; it is the best way to learn it.',
  },
  {
    page: 'Maths Puzzles',
    by: 'Ravi Sen',
    hoursAgo: 470,
    text: 'A new page for people who like to think in the bus. One puzzle every week.',
    loves: 'Lena Voss',
  },
  {
    page: 'Summit Classes',
    by: 'Omar Khan',
    hoursAgo: 520,
    text: 'Welcome to the community of Summit Classes. Ask, answer, and help each other.',
  },
];

/** Renames the main page, which each institute and branch has from the beginning. Returns the page's id. */
const changeMainPage = (
  organisation: number,
  branch: number | null,
  { name, author, created }: { name: string; author: number; created: number },
) =>
  store.one<{ id: number }>(
    `update community_page set name = ?, author = ?, created = ?
     where organisation = ? and branch is ? and main = 1 returning id`,
    name,
    author,
    created,
    organisation,
    branch,
  )!.id;
const timeBetweenComments = 20 * minute;
/** Fills the pages of a branch and its institute. */
function fillPages(branch: number, pages: readonly DemoPage[], posts: readonly DemoPost[]) {
  const { organisation } = store.one<{ organisation: number }>('select organisation from branch where id = ?', branch)!;
  const firstAccountOf = (name: string) =>
    store.one<{ id: number }>(
      `select a.id from account a join person p on p.id = a.person
       where a.branch = ? and ${fullNameSql} = ? order by a.id`,
      branch,
      name,
    )!.id;
  const time = now();
  // The author of the oldest post also made the pages, before anybody wrote a post.
  const pageAuthor = firstAccountOf(posts.at(-1)!.by);
  const pagesCreated = time - 600 * hour;
  const addPage = ({ name, isForAllBranches, isMain, isWithdrawn }: DemoPage) => {
    const values = { name, author: pageAuthor, created: pagesCreated };
    if (isMain) return changeMainPage(organisation, isForAllBranches ? null : branch, values);
    return store.add('community_page', {
      ...values,
      organisation,
      branch,
      kind: letterOf(pageKind, 'branch'),
      active: Number(!isWithdrawn),
    });
  };
  const pageIds = new Map(pages.map(page => [page.name, addPage(page)]));

  /** Adds a comment, and the news about it for the post's author. */
  function addComment(post: { id: number; author: number }, [by, text]: DemoComment, created: number) {
    const author = firstAccountOf(by);
    const comment = store.add('post_comment', { post: post.id, author, text, created });
    // Authors get no news when they comment on their own posts.
    if (author === post.author) return;
    const kind = letterOf(postNewsKind, 'comment');
    store.addWithoutId('post_news', { kind, post: post.id, comment, actor: author, recipient: post.author, created });
  }
  function addPost({ page, by, hoursAgo, text, picture, loves, comments = [] }: DemoPost) {
    const author = firstAccountOf(by);
    const created = time - hoursAgo * hour;
    const id = store.add('post', {
      page: pageIds.get(page),
      organisation,
      branch: pages.find(({ name }) => name === page)!.isForAllBranches ? null : branch,
      author,
      text,
      files: picture && toFileText(addPicture(author, 'POST', picture)),
      created,
    });
    for (const name of loves?.split(',') ?? [])
      store.addWithoutId('post_love', { post: id, account: firstAccountOf(name) });
    const kind = letterOf(postNewsKind, 'post');
    store.addWithoutId('post_news', { kind, post: id, actor: author, organisation, created });
    for (const [index, comment] of comments.entries())
      addComment({ id, author }, comment, created + (index + 1) * timeBetweenComments);
  }
  // Newer posts need higher ids, so the oldest is added first.
  for (const post of [...posts].reverse()) addPost(post);
}

export function fillCommunity(branches: Record<'main' | 'lakeside' | 'summit', number>) {
  fillPages(branches.main, greenfieldPages, greenfieldPosts);
  fillPages(branches.summit, summitPages, summitPosts);
  // Lakeside has no posts, only its main page.
  store.change('community_page', { branch: branches.lakeside }, { name: 'Lakeside Campus' });
}
