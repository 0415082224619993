/**
 * The server's clock on the phone, whatever the phone's own says. The server tells whole seconds, and each time it does
 * the clock comes closer.
 */
import { dayLength } from '../../contract/dates.ts';
import { serverTime } from './dates.ts';

export function createServerClock(steady = () => performance.now(), device = () => Date.now()) {
  // Until the server has told its time, the device's is the best guess.
  let moment = device();
  let from = steady();
  let fromDevice = device();
  let isHeard = false;
  // Nobody can set the steady clock. Some phones stop it while they sleep: `strayed` tells that too.
  const now = () => moment + steady() - from;
  const set = (time: number) => {
    moment = time;
    from = steady();
    fromDevice = device();
  };
  return {
    now,
    set,
    /** The server said this in a call that took so many milliseconds. */
    hear(text: string, took = 0) {
      const told = serverTime(text).getTime();
      set(isHeard ? Math.min(Math.max(now(), told), told + 999 + took) : told);
      isHeard = true;
    },
    /** The phone slept or its clock was set: time to hear from the server again. */
    get strayed() {
      return Math.abs(steady() - from - (device() - fromDevice)) > 1500;
    },
  };
}

/** "01:29:59", and the days before it when there are any. */
export function timeLeft(milliseconds: number) {
  const whole = Math.max(Math.ceil(milliseconds / 1000), 0) * 1000;
  const days = Math.floor(whole / dayLength);
  const time = new Date(whole % dayLength).toISOString().slice(11, 19);
  return days ? `${days} days ${time}` : time;
}
