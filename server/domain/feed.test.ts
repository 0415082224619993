import assert from 'node:assert/strict';
import { test } from 'node:test';
import { orgTypes, roles } from '../../contract/records.ts';
import type { Audience } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { addFeedItem, feedAfter } from './feed.ts';

store.open();
const type = orgTypes.school;
const somebody = { type, organisation: 1, branch: 2, class: null, section: null };
const student = { ...somebody, role: roles.student, class: 7, section: 8 };
/** Callers with only the fields that the feed reads. */
const people = {
  admin: { ...somebody, account: 1, role: roles.administrator },
  teacher: { ...somebody, account: 2, role: roles.staff },
  student: { ...student, account: 3 },
  otherSection: { ...student, account: 4, section: 9 },
  otherBranch: { ...student, account: 5, branch: 3, class: 17, section: 18 },
  otherInstitute: { ...student, account: 6, organisation: 10, branch: 20, class: 70, section: 80 },
} as unknown as Record<string, Caller>;
const add = (audience: Audience[], record?: number) =>
  addFeedItem({ type, kind: 'Notice', record, text: '', audience });
/** The names of the people who get an item. */
function readersOf(item: number) {
  const idBefore = item - 1;
  return Object.keys(people).filter(name => feedAfter(people[name]!, idBefore).some(({ id }) => id === item));
}

test('an item is read by its audience and by nobody else', () => {
  const cases: [Audience[], string][] = [
    [[{ organisation: 1, who: 'everybody' }], 'admin teacher student otherSection otherBranch'],
    [[{ organisation: 1, who: 'students' }], 'student otherSection otherBranch'],
    [[{ branch: 2, who: 'everybody' }], 'admin teacher student otherSection'],
    [[{ branch: 2, who: 'staff' }], 'admin teacher'],
    [[{ class: 7 }], 'student otherSection'],
    [[{ section: 8 }], 'student'],
    [[{ account: 2 }, { section: 9 }], 'teacher otherSection'],
    [[], ''],
  ];
  for (const [audience, expected] of cases)
    assert.equal(readersOf(add(audience)).join(' '), expected, JSON.stringify(audience));
});

test('a corrected notice replaces the earlier one', () => {
  const notice = 12;
  const first = add([{ section: 8 }], notice);
  const otherNotice = add([{ section: 8 }], 13);
  const corrected = add([{ section: 8 }], notice);
  const shown = feedAfter(people.student!, first - 1).map(({ id }) => id);
  assert.deepEqual(shown, [corrected, otherNotice]);
});

test('somebody who was away for long gets all missed items in several replies, each with its newest item first', () => {
  const lastReadItem = add([{ account: 2 }]);
  // One reply has at most 100 items. The teacher belongs to both audiences of each item, and still gets it once.
  const missedItems = Array.from({ length: 250 }, () => add([{ account: 2 }, { branch: 2, who: 'staff' }])).reverse();
  const received: number[] = [];
  for (;;) {
    const reply = feedAfter(people.teacher!, received[0] ?? lastReadItem);
    if (!reply.length) break;
    received.unshift(...reply.map(({ id }) => id));
  }
  assert.deepEqual(received, missedItems);
  // A device that has no items yet begins with the newest.
  assert.equal(feedAfter(people.teacher!, 0)[0]!.id, missedItems[0]);
});
