/**
 * Shows the server's time on the phone, whatever the phone's own clock is set to. The server tells its time in whole
 * seconds. Each time it does, this clock gets more precise.
 */
import { dayLength } from '../../contract/dates.ts';
import { serverTime } from './dates.ts';

/**
 * `steady` and `device` read the phone's two clocks, in milliseconds. The steady one runs from the start of the page,
 * and people can't change it.
 */
export function createServerClock(steady = () => performance.now(), device = () => Date.now()) {
  // Until the server has told its time, the device's time is the best guess.
  let timeWhenSet = device();
  let steadyWhenSet = steady();
  let deviceWhenSet = device();
  let isSynced = false;
  // Some phones stop the steady clock while they sleep. `hasStrayed` notices that.
  const now = () => timeWhenSet + steady() - steadyWhenSet;
  const set = (time: number) => {
    timeWhenSet = time;
    steadyWhenSet = steady();
    deviceWhenSet = device();
  };
  return {
    now,
    set,
    /** Takes over the time from a reply of the server. `callMs` says how long the call took. */
    sync(text: string, callMs = 0) {
      const earliest = serverTime(text).getTime();
      // The server leaves out the milliseconds, and the reply was on its way for a part of the call.
      const latest = earliest + 999 + callMs;
      // Each reply says between which two times the server's time lies. This clock moves only if it is outside of them,
      // and then no further than to the nearer one. So it keeps what earlier replies have told more precisely.
      const nearestPossible = Math.min(Math.max(now(), earliest), latest);
      // Until the first reply, `now()` is only the phone's own time, which may be wrong and so isn't considered.
      set(isSynced ? nearestPossible : earliest);
      isSynced = true;
    },
    /** Whether the phone has slept or its clock was changed, so that the server must tell its time again. */
    get hasStrayed() {
      const steadyMs = steady() - steadyWhenSet;
      const deviceMs = device() - deviceWhenSet;
      // Smaller differences don't count: phones correct their clock by themselves now and then.
      return Math.abs(steadyMs - deviceMs) > 1500;
    },
  };
}

/** "01:29:59", or "1 days 01:29:59". */
export function timeLeft(milliseconds: number) {
  const roundedMs = Math.max(Math.ceil(milliseconds / 1000), 0) * 1000;
  const days = Math.floor(roundedMs / dayLength);
  const time = new Date(roundedMs % dayLength).toISOString().slice(11, 19);
  return days ? `${days} days ${time}` : time;
}
