import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { chatService, minimumPageSize } from '../../contract/services/chat.ts';
import { feedService } from '../../contract/services/feed.ts';
import { actAs, demoPhones, openDemo } from '../testing.ts';

before(openDemo);

// Each list of the call that sends messages has one entry for each message. An empty text stands for "none".
const none = [''];
const otherParameters = {
  senders: none,
  senderNames: none,
  roles: none,
  files: none,
  devices: none,
  localIds: none,
  addressees: none,
  addresseeNames: none,
  groupName: '',
};

test('homework for the wrong class leaves the home of its students with the message that is deleted', async () => {
  const chat = actAs(demoPhones.asha).service(chatService);
  const { id: groupId, key: group } = (await chat.groups()).groups.find(({ name }) => name === '7 B')!;
  const [subject] = (await chat.subjects({ group, type: '', toolRole: '' })).subjects;
  const { key: subjectKey, name } = subject!;
  // As the app does, this gives the homework and then sends a message with the same text.
  for (const text of ['Read page 5', 'Read page 6']) {
    await chat.giveHomework({ subject: name, subjectKey, text, files: [], names: [], group, type: '', branch: '' });
    await chat.sendMessages({ ...otherParameters, texts: [`${name} Homework \n${text}`], groups: [groupId] });
  }
  const [newest] = (await chat.newestMessages({ group })).messages;
  await chat.deleteMessages({ messages: [newest!.key] });
  const { items } = await actAs(demoPhones.nina).service(feedService).studentFeed({ after: 0 });
  assert.deepEqual(
    items.slice(0, 2).map(({ text }) => text),
    [`${name}\nThis homework was taken back.`, `${name}\nRead page 5`],
  );
});

test('very long messages come in several replies, each of limited size', async () => {
  const chat = actAs(demoPhones.asha).service(chatService);
  const group = (await chat.groups()).groups.find(({ name }) => name === 'Staff')!;
  // Together the messages have four million letters, too many for one reply.
  const newestFirst: number[] = [];
  for (let number = 0; number < 45; number++) {
    const texts = [String(number).padEnd(90_000, '.')];
    const { id } = await chat.sendMessages({ ...otherParameters, texts, groups: [group.id] });
    newestFirst.unshift(id);
  }
  const opening = (await chat.newestMessages({ group: group.key })).messages;
  const older = (await chat.olderMessages({ group: group.key, oldest: opening.at(-1)!.key })).messages;
  // A thread opens with at most 200,000 letters, which is enough for two of these messages. A reply with older
  // messages has at least 20, however long they are, because the app takes fewer for the beginning of the thread.
  assert.deepEqual([opening.length, older.length], [2, minimumPageSize]);
  assert.deepEqual(
    [...opening, ...older].map(({ id }) => id),
    newestFirst.slice(0, 2 + minimumPageSize),
  );
  // Even a poll for the largest number of groups gets a reply of limited size: a million letters, and at most one long
  // message more.
  const groups = Array.from({ length: 500 }, () => group.id);
  // The device says that message 1 is the newest that it knows, so all of the long messages are new to it.
  const news = await chat.newMessages({ groups, seen: groups.map(() => 1), device: '' });
  assert.ok(news.messages.reduce((sum, { text }) => sum + text.length, 0) < 1_200_000);
});

test('who answers a student who is now in another class reads why the answer is not sent', async () => {
  const chat = actAs(demoPhones.asha).service(chatService);
  const { groups } = await chat.groups();
  const [former, present] = ['10', '7 B'].map(wanted => groups.find(({ name }) => name === wanted)!);
  const { messages } = await chat.newestMessages({ group: present!.key });
  const { senderId: meera } = messages.find(({ sender }) => sender === 'Meera Das')!;
  const answer = { ...otherParameters, texts: ['No'], groups: [former!.id], addressees: [meera] };
  await assert.rejects(chat.sendMessages(answer), { message: 'This person is not in this group any more.' });
});
