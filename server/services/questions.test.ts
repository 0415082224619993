import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { commonCodes } from '../../contract/codes.ts';
import { courseService } from '../../contract/services/courses.ts';
import { feedService } from '../../contract/services/feed.ts';
import {
  filesModule,
  newAnswer,
  noQuestion,
  questionService,
  readAccepted,
} from '../../contract/services/questions.ts';
import { readTopics } from '../../contract/tags.ts';
import { type ActingPerson, actAs, addUpload, demoPhones, openDemo, refused } from '../testing.ts';

before(openDemo);
const refusedBecause = (message: string) => ({ ...refused(commonCodes.withReason), message });

// Meera and her brother Kiran use the same phone number.
const meera = () => actAs(demoPhones.meera, ({ firstName }) => firstName === 'Meera');
const kiran = () => actAs(demoPhones.meera, ({ firstName }) => firstName === 'Kiran');
const nina = () => actAs(demoPhones.nina);
const ravi = () => actAs(demoPhones.ravi);
const questions = (who: ActingPerson) => who.service(questionService);

/** Asks a question about the topic "Tenses" and returns the question's key. */
async function ask(who: ActingPerson, text: string, more = {}) {
  const [topic] = (await who.service(courseService).search({ text: 'Tenses' })).topics;
  const { key } = await questions(who).ask({ lesson: topic!.key, text, files: '', topics: [], ...more });
  return key;
}
/** Opens a question. In the result, `row` is the question itself and `accepted` its accepted answer, if it has one. */
const thread = async (who: ActingPerson, question: string) => {
  const reply = await questions(who).question({ question, openedFrom: 'list' });
  return { ...reply, row: reply.questions[0]!, accepted: reply.accepted[0] };
};
/** Answers a question, or changes the answer with the key `answerKey`. */
const answer = (who: ActingPerson, question: string, text: string, answerKey: string = newAnswer) =>
  questions(who).saveAnswer({ question, text, files: '', answer: answerKey });

test('a classmate answers first, the teacher has the last word, and the asker hears of it', async () => {
  // This text is too long.
  await assert.rejects(ask(meera(), 'why '.repeat(20_000)), refused(commonCodes.notValid));
  const question = await ask(meera(), '  When do I say "have been"?  ');
  const [open] = (await questions(ravi()).openQuestions()).questions;
  assert.deepEqual(
    [open?.text, open?.author, open?.place, readTopics(open!.topics)[0]?.name, open?.accepted],
    ['When do I say "have been"?', 'Meera Das', '7-B', 'Tenses', null],
  );

  // Lists get the accepted answer as "text@@author@@time", so a "@@" in the text must not end it.
  await answer(nina(), question, 'When it is not over yet @@ I think');
  const first = await thread(meera(), question);
  assert.deepEqual(
    [first.accepted?.author, first.accepted?.verified, readAccepted(first.row.accepted)?.text],
    ['Nina Paul', false, 'When it is not over yet @@ I think'],
  );
  await answer(ravi(), question, 'For what began before and goes on.');
  const { accepted, answers, row } = await thread(meera(), question);
  assert.deepEqual([accepted?.author, accepted?.verified, answers.length, row.answers], ['Ravi Sen', true, 2, 2]);

  const { items: news } = await meera().service(feedService).studentFeed({ after: 0 });
  assert.deepEqual(
    news.slice(0, 2).map(({ text }) => text),
    [
      'Ravi Sen answered your question: When do I say "have been"?',
      'Nina Paul answered your question: When do I say "have been"?',
    ],
  );
  await assert.rejects(
    answer(nina(), question, 'Once more'),
    refusedBecause('You have answered this question already.'),
  );
  // The teacher's answer comes first in the list, and Nina's second.
  const answerOfNina = answers[1]!.key;
  await answer(nina(), question, 'When it is not over yet.', answerOfNina);
  await assert.rejects(answer(meera(), question, 'Not mine', answerOfNina), refused(commonCodes.notAllowed));
  assert.equal((await thread(nina(), question)).answers[1]!.text, 'When it is not over yet.');
});

test('each like counts once, for a question, an answer and a comment', async () => {
  const question = await ask(meera(), 'What is an irregular verb?');
  await answer(nina(), question, 'One that goes its own way.');
  await questions(nina()).comment({ question, text: 'As in go, went, gone' });
  const { row, answers, comments } = await thread(meera(), question);
  // Meera likes everything twice.
  for (const contribution of [row.key, answers[0]!.key, comments[0]!.key]) {
    for (const who of [meera(), meera(), nina()]) await questions(who).like({ contribution });
  }
  const after = await thread(meera(), question);
  for (const { likes, liked } of [after.row, after.answers[0]!, after.comments[0]!])
    assert.deepEqual([likes, liked], [2, true]);
  assert.equal((await thread(ravi(), question)).row.liked, false);
});

test('a question loads with its first five comments, and the others load on request', async () => {
  // The demo has a question with seven comments.
  const [discussed] = (await questions(ravi()).openQuestions()).questions.filter(({ comments }) => comments === 7);
  const { comments } = await thread(meera(), discussed!.key);
  assert.deepEqual([comments.length, comments[0]?.author], [5, 'Meera Das (7-B)']);
  const { comments: later } = await questions(meera()).moreComments({
    question: discussed!.key,
    last: comments[4]!.key,
  });
  assert.deepEqual(
    later.map(({ text }) => text),
    ['Please bring the blue markers tomorrow.', 'They are in my bag already.'],
  );
  // Only its author can delete a comment.
  const first = comments[0]!.key;
  await assert.rejects(questions(ravi()).deleteComment({ comment: first }), refused(commonCodes.notAllowed));
  await questions(meera()).deleteComment({ comment: first });
  assert.equal((await thread(meera(), discussed!.key)).comments[0]?.id, comments[1]!.id);
});

test('a closed question takes no new answers and a duplicate no comments; duplicates never lead in a circle', async () => {
  const first = await ask(meera(), 'Is "to sleep" a verb?');
  const second = await ask(nina(), 'Sleeping: noun or verb?');
  const staff = questions(ravi());
  await staff.closeQuestion({ question: first, closed: true });
  assert.equal((await thread(meera(), first)).row.closedBy, 'Ravi Sen');
  await assert.rejects(answer(nina(), first, 'It is'), refusedBecause('This question is closed.'));
  await staff.closeQuestion({ question: first, closed: false });
  await answer(nina(), first, 'It is');
  // An answer can still be corrected after the question was closed.
  await answer(ravi(), first, 'It si');
  await staff.closeQuestion({ question: first, closed: true });
  await answer(ravi(), first, 'It is.', (await thread(ravi(), first)).accepted!.key);
  assert.equal((await thread(nina(), first)).accepted!.text, 'It is.');

  await staff.markDuplicate({ question: second, original: first, text: '' });
  assert.equal((await thread(nina(), second)).row.originalText, 'Is "to sleep" a verb?');
  await assert.rejects(
    questions(meera()).comment({ question: second, text: 'Both, I should say' }),
    refused(commonCodes.withReason),
  );
  // The first question can't become a duplicate of its own duplicate, and no question a duplicate of itself.
  for (const question of [first, second])
    await assert.rejects(
      staff.markDuplicate({ question, original: second, text: '' }),
      refused(commonCodes.withReason),
    );
  await staff.deleteQuestion({ question: first });
  assert.equal((await thread(nina(), second)).row.originalId, noQuestion);
});

test('only people who can read a chapter can read its questions', async () => {
  const question = await ask(meera(), 'Who can read this?');
  // Kiran is in another class, Omar works at another institute, and Nina is a student and can't close questions.
  await assert.rejects(thread(kiran(), question), refused(commonCodes.notAllowed));
  await assert.rejects(thread(actAs(demoPhones.omar), question), refused(commonCodes.notAllowed));
  await assert.rejects(questions(nina()).closeQuestion({ question, closed: true }), refused(commonCodes.notAllowed));
  // Isha is the author of no subject, so no questions wait for her. Asha manages the courses and sees all questions.
  const isha = await questions(actAs(demoPhones.isha)).openQuestions();
  const asha = await questions(actAs(demoPhones.asha)).openQuestions();
  assert.deepEqual([isha.questions, isha.manages, asha.manages], [[], false, true]);
  assert.ok(asha.questions.some(({ key }) => key === question));
});

test('a duplicate hides the text of the first question from students who may not read its chapter', async () => {
  const teacher = ravi().service(courseService);
  const english = (await teacher.subjects()).subjects.find(({ name }) => name === 'English')!;
  const { chapters } = await teacher.chapters({ subject: english.key });
  const unpublishedChapter = chapters.find(({ published }) => !published)!;
  const hiddenQuestion = { lesson: unpublishedChapter.key, text: 'What comes up in the test?', files: '', topics: [] };
  const { key: original } = await questions(ravi()).ask(hiddenQuestion);
  const question = await ask(meera(), 'Will this come up?');
  await questions(ravi()).markDuplicate({ question, original, text: '' });
  assert.equal((await thread(ravi(), question)).row.originalText, hiddenQuestion.text);
  const { row } = await thread(meera(), question);
  assert.deepEqual([row.originalText, row.originalId], [null, noQuestion]);
  // Other duplicates can't be answered. This one can, because students can't open the first question.
  await answer(nina(), question, 'There is no other place to say it.');
});

test('a question without text, with six files, or with a foreign file or topic is refused', async () => {
  const file = addUpload(meera(), { id: 'fabc', module: filesModule });
  const fileOfNina = addUpload(nina(), { id: 'fdef', module: filesModule });
  // Calls send files as one text, "fabc@a.jpg@1@,", so repeating it sends the file several times.
  await ask(meera(), 'Five are fine', { files: file.repeat(5) });
  const [topicOfOtherChapter] = (await meera().service(courseService).search({ text: 'Photosynthesis' })).topics;
  const wrongQuestions = {
    'no text': { text: ' \n ' },
    'six files': { files: file.repeat(6) },
    "another student's file": { files: fileOfNina },
    'a topic of another chapter': { topics: [topicOfOtherChapter!.key] },
  };
  for (const [reason, fields] of Object.entries(wrongQuestions))
    await assert.rejects(ask(meera(), 'A question', fields), refused(commonCodes.notValid), reason);
});
