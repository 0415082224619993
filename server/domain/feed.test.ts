import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Audience } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { addFeedItem, feedAfter } from './feed.ts';

store.open();
const somebody = { type: 'S', organisation: 1, branch: 2, class: null, section: null };
const people = {
  admin: { ...somebody, account: 1, role: 'A' },
  teacher: { ...somebody, account: 2, role: 'E' },
  student: { ...somebody, account: 3, role: 'S', class: 7, section: 8 },
  neighbour: { ...somebody, account: 4, role: 'S', class: 7, section: 9 },
  elsewhere: { ...somebody, account: 5, role: 'S', branch: 3, class: 17, section: 18 },
  stranger: { ...somebody, account: 6, role: 'S', organisation: 10, branch: 20, class: 70, section: 80 },
} as unknown as Record<string, Caller>;
const add = (audience: Audience[], record?: number) =>
  addFeedItem({ type: 'S', kind: 'Notice', record, text: '', audience });
const readers = (item: number) =>
  Object.keys(people).filter(name => feedAfter(people[name]!, item - 1).some(({ id }) => id === item));

test('an item is read by its audience and by nobody else', () => {
  const cases: [Audience[], string][] = [
    [[{ organisation: 1, who: 'everybody' }], 'admin teacher student neighbour elsewhere'],
    [[{ organisation: 1, who: 'students' }], 'student neighbour elsewhere'],
    [[{ branch: 2, who: 'everybody' }], 'admin teacher student neighbour'],
    [[{ branch: 2, who: 'staff' }], 'admin teacher'],
    [[{ class: 7 }], 'student neighbour'],
    [[{ section: 8 }], 'student'],
    [[{ account: 2 }, { section: 9 }], 'teacher neighbour'],
    [[], ''],
  ];
  for (const [audience, expected] of cases)
    assert.equal(readers(add(audience)).join(' '), expected, JSON.stringify(audience));
});

test('a corrected notice replaces the earlier one', () => {
  const first = add([{ section: 8 }], 12);
  const other = add([{ section: 8 }], 13);
  const second = add([{ section: 8 }], 12);
  const found = feedAfter(people.student!, first - 1).map(({ id }) => id);
  assert.deepEqual(found, [second, other]);
});

test('somebody who was away for long gets all missed items, in several replies with the newest first', () => {
  const lastReadItem = add([{ account: 2 }]);
  const missedItems = Array.from({ length: 250 }, () => add([{ account: 2 }, { branch: 2, who: 'staff' }])).reverse();
  const received: number[] = [];
  for (;;) {
    const reply = feedAfter(people.teacher!, received[0] ?? lastReadItem);
    if (!reply.length) break;
    received.unshift(...reply.map(({ id }) => id));
  }
  assert.deepEqual(received, missedItems);
  assert.equal(feedAfter(people.teacher!, 0)[0]!.id, missedItems[0]);
});
