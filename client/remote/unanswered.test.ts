import assert from 'node:assert/strict';
import { test } from 'node:test';
import { batchService } from '../../contract/services/batches.ts';
import { routeService } from '../../contract/services/routes.ts';
import { answered, keyFor } from './unanswered.ts';

const stored = new Map<string, string>();
Object.assign(globalThis, {
  localStorage: {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  },
});

test('what was set otherwise or taken back since a reply was lost is asked for anew', () => {
  const { chooseTravellers } = routeService.methods;
  const { addSlot, deleteSlot } = batchService.methods;
  for (const [lost, since] of [
    [chooseTravellers, chooseTravellers],
    [addSlot, deleteSlot],
  ]) {
    const [first, next] = [lost!, since!].map(({ wire }) => `service.${wire}`) as [string, string];
    const key = keyFor('Asha and Nina', first);
    assert.equal(keyFor('Asha and Nina', first), key, 'the same call again');
    keyFor('Asha', next);
    answered('Asha', next);
    assert.notEqual(keyFor('Asha and Nina', first), key, lost!.wire);
  }
});
