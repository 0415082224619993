import assert from 'node:assert/strict';
import { test } from 'node:test';
import { serverText } from './dates.ts';
import { createServerClock, timeLeft } from './server-clock.ts';

test("the clock shows the server's time, and notices that the phone has slept or its own clock was changed", () => {
  /** The phone's two clocks. People can change the device's clock, but not the steady one. */
  let steady = 0;
  let device = 5_000_000;
  const clock = createServerClock(
    () => steady,
    () => device,
  );
  /** Moves the phone's two clocks on, and returns the time of day that the server's clock shows then. */
  const pass = (steadyMs: number, deviceMs = steadyMs) => {
    steady += steadyMs;
    device += deviceMs;
    return serverText(clock.now()).slice(11);
  };
  assert.equal(clock.now(), device, "before the server has told its time, the clock shows the phone's");
  clock.sync('2026-01-05 10:00:00');
  assert.equal(pass(1000), '10:00:01');
  // Somebody sets the phone's clock back by 90 seconds, and later forward by an hour.
  for (const change of [-90_000, 3_600_000]) {
    assert.equal(pass(0, change), '10:00:01');
    assert.ok(clock.hasStrayed);
    clock.sync('2026-01-05 10:00:01');
    assert.equal(clock.hasStrayed, false);
  }
  // While the phone sleeps for a minute, its steady clock stands still. So the clock is late until the server has told
  // its time again.
  assert.equal(pass(0, 60_000), '10:00:01');
  assert.ok(clock.hasStrayed);
  clock.sync('2026-01-05 10:01:02');
  assert.equal(pass(0), '10:01:02');
  // The server tells a later time than the clock shows. The clock goes on from the beginning of that second, and still
  // shows it after 900 ms.
  clock.sync('2026-01-05 10:01:40');
  assert.equal(pass(900), '10:01:40');
  // The server tells whole seconds. Hearing the same second again doesn't turn the clock back to its beginning.
  clock.sync('2026-01-05 10:01:40');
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
