import assert from 'node:assert/strict';
import { test } from 'node:test';
import { forgetCall, forgetEntry, keyFor } from './unanswered.ts';

/** What the tests' `localStorage` holds. */
const stored = new Map<string, string>();
Object.assign(globalThis, {
  localStorage: {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  },
});

/**
 * A call that adds a notice. Its reply gets lost, so the person sends the notice again, perhaps with a corrected text.
 * `entry` is the name that the form has given to the new notice.
 */
const call = { callText: 'Fair on Moday', address: 'noticeService.addNotice', entry: '1 notice' };
/** A call's key begins with the key of its entry. */
const entryKeyIn = (key: string) => key.split('.')[0];

test('a call that is sent again has the same key, and a notice keeps its entry key when its text is corrected', () => {
  const corrected = { ...call, callText: 'Fair on Monday' };
  const key = keyFor(call);
  assert.equal(keyFor(call), key, 'the same call has the same key');
  assert.notEqual(keyFor(corrected), key, 'a corrected text makes another call');
  assert.equal(entryKeyIn(keyFor(corrected)), entryKeyIn(key), 'the corrected notice is still the same entry');

  // The person discards the notice and writes another one in the same form.
  forgetEntry(call.entry);
  assert.notEqual(
    entryKeyIn(keyFor({ ...call, callText: 'Another fair' })),
    entryKeyIn(key),
    'the next notice has another entry key',
  );
  assert.equal(keyFor(call), key, 'the first call still has its key, because it had no answer');

  forgetCall(call);
  assert.notEqual(keyFor(call), key, 'after an answer the same words are a new call');
});

test('a key that an old version has stored is still used, until the person discards the entry', () => {
  const key = keyFor(call);
  const storedKeys = Object.entries<{ key: string; time: number; entry?: string }>(
    JSON.parse(stored.get('unanswered')!),
  );
  const asOldVersionsStoredThem = storedKeys.map(([hash, { key, time, entry }]) => [
    hash,
    entry ? [key, time, call.address, entry] : [key, time, call.address],
  ]);
  stored.set('unanswered', JSON.stringify(Object.fromEntries(asOldVersionsStoredThem)));
  assert.equal(keyFor(call), key);
  forgetEntry(call.entry);
  assert.notEqual(entryKeyIn(keyFor({ ...call, callText: 'Sports day' })), entryKeyIn(key));
});
