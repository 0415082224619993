import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { commonCodes } from '../../contract/codes.ts';
import { noAnchor } from '../../contract/pages.ts';
import { feedService } from '../../contract/services/feed.ts';
import { pollService } from '../../contract/services/polls.ts';
import { senderText, suggestionBox, suggestionService } from '../../contract/services/suggestions.ts';
import { store } from '../store/store.ts';
import { actAs, demoPhones, openDemo, refused } from '../testing.ts';

before(openDemo);
const tara = () => actAs(demoPhones.tara, ({ organisationName }) => organisationName === 'Greenfield School');
const meera = () => actAs(demoPhones.meera);

test('a poll is shown to the students that it is for until they have answered all questions', async () => {
  const offeredPoll = async (who = tara()) => (await who.service(feedService).dashboard({ part: 'all' })).polls[0];
  // The poll is for Tara's class, and Meera is in another one.
  assert.equal(await offeredPoll(meera()), undefined);
  const { id: poll } = (await offeredPoll())!;
  const polls = tara().service(pollService);
  const questions = (await polls.questions({ poll, answered: false })).questions.map(({ id }) => id);
  const save = (...answers: string[]) => polls.answer({ poll, questions, answers });
  // An answer has a digit for each option from A to E, with a 1 for the chosen one. Here the third answer is missing.
  await assert.rejects(save('01000', '10000'), refused(commonCodes.notValid));
  // The second question has no option C.
  await assert.rejects(save('01000', '00100', '00001'), refused(commonCodes.notValid));
  // The poll is closed while Tara answers it. She can still send her answers: she couldn't leave its screen otherwise.
  store.run('update poll set open = 0');
  await save('01000', '10000', '00001');
  store.run('update poll set open = 1');
  // The options A to E are stored as 0 to 4.
  assert.deepEqual(store.all('select option from poll_answer order by question'), [
    { option: 1 },
    { option: 0 },
    { option: 4 },
  ]);
  assert.equal(await offeredPoll(), undefined);
  // The poll still covers another phone of hers. A tap on Start closes it there.
  await assert.rejects(polls.questions({ poll, answered: false }), refused(commonCodes.notAllowed));
  await assert.rejects(
    meera().service(pollService).answer({ poll, questions, answers: [] }),
    refused(commonCodes.notAllowed),
  );
});

test('a suggestion reaches the office under the name of its sender', async () => {
  const box = meera().service(suggestionBox);
  // The title is too short.
  await assert.rejects(
    box.addSuggestion({ title: 'Four', text: 'Long enough', sender: '' }),
    refused(commonCodes.notValid),
  );
  // The server takes the sender from the session, not from the call.
  await box.addSuggestion({
    title: 'Garden',
    text: 'Could we plant tomatoes?',
    sender: senderText('Somebody Else', '9-A'),
  });
  assert.equal((await box.suggestions()).suggestions[0]?.title, 'Garden');
  const { rows } = await actAs(demoPhones.asha)
    .service(suggestionService)
    .suggestions({ direction: 'first', anchor: noAnchor });
  assert.deepEqual([rows[0]?.title, rows[0]?.sender, rows[0]?.class], ['Garden', 'Meera Das', '7 B']);
});
