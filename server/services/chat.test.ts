import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { chatService, leastOlderMessages } from '../../contract/services/chat.ts';
import { actAs, openDemo } from '../testing.ts';

before(() => openDemo());

test('very long messages come in several replies, each of limited size', async () => {
  const chat = actAs('9000000001').service(chatService);
  const group = (await chat.groups()).groups.find(({ name }) => name === 'Staff')!;
  const none = [''];
  const emptyLists = {
    senders: none,
    senderNames: none,
    roles: none,
    files: none,
    devices: none,
    localIds: none,
    addressees: none,
  };
  const ids: number[] = [];
  for (let n = 0; n < 45; n++) {
    const texts = [String(n).padEnd(90_000, '.')];
    ids.unshift(
      (await chat.sendMessages({ ...emptyLists, texts, groups: [group.id], groupName: '', addresseeNames: none })).id,
    );
  }
  const first = (await chat.newestMessages({ group: group.key })).messages;
  const more = (await chat.olderMessages({ group: group.key, oldest: first.at(-1)!.key })).messages;
  assert.deepEqual([first.length, more.length], [2, leastOlderMessages]);
  assert.deepEqual(
    [...first, ...more].map(({ id }) => id),
    ids.slice(0, 2 + leastOlderMessages),
  );
  const groups = Array.from({ length: 500 }, () => group.id);
  const news = await chat.newMessages({ groups, seen: groups.map(() => 1), device: '' });
  assert.ok(news.messages.reduce((sum, { text }) => sum + text.length, 0) < 1_200_000);
});
