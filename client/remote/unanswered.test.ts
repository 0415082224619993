import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Method } from '../../contract/service.ts';
import { assignmentService } from '../../contract/services/assignments.ts';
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
  const { reviewSubmission } = assignmentService.methods;
  const { addSlot, deleteSlot } = batchService.methods;
  const call = ({ wire, effect }: Method, words: string) => ({
    words: `${wire} ${words}`,
    address: `service.${wire}`,
    effect,
  });
  for (const [lost, since] of [
    [chooseTravellers, chooseTravellers],
    [reviewSubmission, reviewSubmission],
    [addSlot, deleteSlot],
  ]) {
    const first = call(lost!, 'Asha and Nina');
    const next = call(since!, 'Asha');
    for (const end of [answered, () => {}]) {
      const key = keyFor(first);
      assert.equal(keyFor(first), key, 'the same call again');
      keyFor(next);
      end(next);
      assert.notEqual(keyFor(first), key, lost!.wire);
    }
  }
});
