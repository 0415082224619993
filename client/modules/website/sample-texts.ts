/**
 * Sample texts for the sections of the website, four for each. The office can take one and change it. `message1` and
 * `message2` are the principal's messages under "Why Us". `programme4` is for the fourth programme and all after it.
 */
export const samples = {
  about: [
    'We are a school where children are known by name, at the gate and in every classroom. Our teachers see each child every day: how they read, whom they play with, what makes them laugh. That is how we notice early when somebody needs help, and when somebody is ready for more.',
    'A good school is a place that children like to come back to on Monday. Ours has bright classrooms, teachers who explain things twice without a sigh, and a playground that is never empty. We teach the full syllabus with care, and leave room for questions that are not in the book.',
    'Solid lessons, honest marks and an open door for parents: that is what our school stands for. Whoever has a question finds somebody who listens, and whoever has an idea finds somebody to try it with. Families of this neighbourhood trust us with their children, and we work every day to deserve it.',
    'Children learn best when they do things. Here they measure the garden before they calculate its area, plant the seed before they draw it, and write letters that somebody really answers. Books come too, many of them, at the moment when a child wants to know more.',
  ],
  aim: [
    'We want every child to read with pleasure, to calculate with confidence, and to speak up politely when something is not right. Everything else that we teach stands on these three.',
    'Our aim is simple: each child leaves school every day knowing one thing more than in the morning, and glad to tell it at home.',
    'We aim to give each child the right amount of challenge. Nobody should be bored, nobody should be lost, and nobody should be afraid of making a mistake.',
    'To bring up young people who can think for themselves, work with others, and finish what they have begun.',
  ],
  mission: [
    'We teach well, and we keep learning how to teach better. Our teachers visit each other’s lessons, talk about what worked, and change what did not. Parents hear from us often, in plain words, and not only when there is a problem.',
    'Our mission is to be a safe and cheerful place in which every child is taken seriously. We keep classes small enough to talk to everybody, rules few enough to remember, and promises that we can keep.',
    'We give children strong foundations in languages, mathematics and science, and time for sport, music and art in every week of the year. A child who sings, runs and paints also learns to spell.',
    'To make good education something ordinary: for the quick and the slow, the loud and the shy, and for families of every means.',
  ],
  vision: [
    'We see a school from which children go out curious, kind and able: ready for the next class, for a profession that may not exist yet, and for the people around them.',
    'In ten years our pupils will be doctors and farmers, drivers and designers, mothers and fathers. We would like all of them to say that they learned here how to learn.',
    'A neighbourhood in which every child can read, every parent is welcome at school, and every teacher is proud to be one.',
    'We imagine a school that gets a little better every year because everybody in it, from the youngest child to the oldest teacher, is asked what could be improved.',
  ],
  message1: [
    'Dear parents,\n\nyou know your child better than anybody. In the coming years we shall get to know them too, and we shall need each other. Tell us what your child loves and what worries them. We will tell you what we see in class, the good things first. My door is open every morning before the first lesson.\n\nWelcome to our school.',
    'Every morning I stand at the gate and say good morning to each child. It takes a quarter of an hour, and it is the most important meeting of my day. I see who has slept badly, who has a new tooth missing, and who has something to tell.\n\nA school is made of such small things. Please visit us on any working day and see for yourself.',
    'When I was a pupil, I had a teacher who never gave up on me. I became a teacher because of her, and I look for the same patience in everybody who works here.\n\nMarks matter, and we work hard for them. But long after the marks are forgotten, children remember how they were treated. We want them to remember it gladly.',
    'Children ask some three hundred questions a day when they are four, and very few when they are fourteen. We would like to change that. In our classrooms a good question counts as much as a right answer, and “I do not know yet, let us find out” is something that teachers say too.\n\nI look forward to meeting you and your child.',
  ],
  message2: [
    'What do parents tell us when we ask why they chose this school? That their children come home tired and happy. That somebody calls back on the same day. That they always know what is going on, because attendance, homework and results are on their phone.\n\nWe are proud of our results. We are prouder of that.',
    'Good teachers are the heart of a school, so we look after ours. They have time to prepare, colleagues to turn to, and training every year. Most of them stay with us for a long time. Your child will feel the difference: a lesson by somebody who likes to be there is a better lesson.',
    'Safety comes before everything else. The gate is watched, visitors sign in, and no child leaves with a stranger. Buses have an attendant, the kitchen is clean, and the nurse knows who is allergic to what. Once all of that is in order, children are free to do what they came for: to learn and to play.',
    'We prepare children for examinations, and we prepare them well. But life asks other questions too: How do I say sorry? How do I lose a game? How do I explain my idea to somebody who thinks differently? Debates, team sport, and a class that cooks lunch for another one teach what no paper can ask.',
  ],
  programme1: [
    'The first steps away from home, hand in hand with people who have done this often. We sing, build, paint with our fingers and listen to stories. There is time for a cuddle, and for a nap.',
    'Two or three hours of play that is carefully prepared: water, sand, blocks, colours and songs. Children learn to share, to wait for their turn, and to say what they want.',
    'In the first weeks a parent may stay until the child waves goodbye without tears. After that we have a rhythm that small children love: a circle to begin with, free play, a snack, the garden, a story.',
    'Little hands are busy all morning. They pour, thread, stack and knead, and get ready for holding a pencil one day. Words come on their own, because there is so much to tell.',
  ],
  programme2: [
    'Letters have sounds, numbers have friends, and every day has a story. Children learn through rhymes, puzzles and games, in groups small enough for everybody to have a say.',
    'We explore what is near: the garden, the rain, the shop at the corner. Children talk about what they saw, draw it, count it, and begin to recognise the first words.',
    'Nursery is where friendships begin. Children learn to play together, to tidy up, to put on their own shoes and to be proud of it. The first letters and numbers come along as part of the game.',
    'Mornings are for songs, sounds and stories; later we dance, paint or dig in the garden. A teacher and a helper are with each group, so somebody always has time to listen.',
  ],
  programme3: [
    'Children are ready for more now. They read their first little books, write their name and short words, and add and take away with beads and buttons. By the end of the year school is something they look forward to.',
    'A gentle bridge to class 1: half an hour of reading, half an hour of numbers, and plenty of time to build, act and move. We look at each child’s progress with the parents twice in the year.',
    'Why does ice melt? Who lives under the stone? In KG we find out. Children make small experiments, tell the others what they saw, and write it down in their own spelling, which improves by itself.',
    'Reading, writing and counting, a little every day and never in a hurry. Children who want to run ahead may do so; children who need more time get it.',
  ],
  programme4: [
    'From class I to VIII we build one year upon the other: languages, mathematics, science and social studies, with computers, art and sport in every week. Each class has a teacher who knows all its children and talks to their parents.',
    'The younger ones learn to read well and to calculate surely. The older ones learn to work on their own: to plan a project, to find what they need, and to present it to the class. Regular short tests show them and us what has to be repeated.',
    'Lessons follow the syllabus, and go beyond it wherever children are curious. Science happens in the laboratory, history also in the street outside, and everybody reads at least one whole book each month.',
    'These are the years in which habits are formed. We help children to keep their things in order, to do their homework without being reminded, and to ask for help in time. Good marks follow.',
  ],
} as const;
