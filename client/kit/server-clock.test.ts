import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createServerClock, timeLeft } from './server-clock.ts';

test("a phone counts the server's seconds, whatever its own clock is set to, and asks after it slept", () => {
  let steady = 0;
  let device = 5_000_000;
  const clock = createServerClock(
    () => steady,
    () => device,
  );
  const seconds = () => new Date(clock.now() + 330 * 60_000).toISOString().slice(11, 19);
  /** Lets time pass on both clocks of the phone, and returns what the server's clock shows then. */
  const pass = (steadyMs: number, deviceMs = steadyMs) => {
    steady += steadyMs;
    device += deviceMs;
    return seconds();
  };
  assert.equal(clock.now(), device, "the phone's own time until the server tells its");
  clock.hear('2026-01-05 10:00:00');
  assert.equal(pass(1000), '10:00:01');
  for (const set of [-90_000, 3_600_000]) {
    assert.equal(pass(0, set), '10:00:01');
    assert.ok(clock.hasStrayed);
    clock.hear('2026-01-05 10:00:01');
    assert.equal(clock.hasStrayed, false);
  }
  assert.equal(pass(0, 60_000), '10:00:01');
  clock.hear('2026-01-05 10:01:02');
  // What the server says counts, but a late second does not turn it back.
  clock.hear('2026-01-05 10:01:40');
  assert.equal(pass(900), '10:01:40');
  clock.hear('2026-01-05 10:01:40');
  assert.equal(pass(100), '10:01:41');
});

test('the time left counts down to zero', () => {
  for (const [left, text] of [
    [1_799_000, '00:29:59'],
    [93_604_000, '1 days 02:00:04'],
    [-5, '00:00:00'],
  ] as const)
    assert.equal(timeLeft(left), text);
});
