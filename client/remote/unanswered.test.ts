import assert from 'node:assert/strict';
import { test } from 'node:test';
import { answered, forgetEntry, keyFor } from './unanswered.ts';

const stored = new Map<string, string>();
Object.assign(globalThis, {
  localStorage: {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  },
});

test('a call without an answer keeps its key, and so does what a form adds, whatever its words are by then', () => {
  const call = { words: 'Fair on Moday', address: 'noticeService.addNotice', entry: '1 notice' };
  const corrected = { ...call, words: 'Fair on Monday' };
  const entryIn = (key: string) => key.split('.')[0];
  const key = keyFor(call);
  assert.equal(keyFor(call), key);
  assert.notEqual(keyFor(corrected), key);
  assert.equal(entryIn(keyFor(corrected)), entryIn(key));
  forgetEntry(call.entry);
  assert.notEqual(entryIn(keyFor({ ...call, words: 'Another fair' })), entryIn(key), 'it was given up');
  assert.equal(keyFor(call), key, 'the same words are the same wish');
  const kept = Object.entries<{ key: string; time: number }>(JSON.parse(stored.get('unanswered')!));
  const asBefore = kept.map(([name, { key, time }]) => [name, [key, time]]);
  stored.set('unanswered', JSON.stringify(Object.fromEntries(asBefore)));
  assert.equal(keyFor(call), key, 'also as earlier versions kept its key');
  answered(call);
  assert.notEqual(keyFor(call), key);
});
