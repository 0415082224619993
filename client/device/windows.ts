/**
 * Connects the windows of this browser, so that one can tell the others what has happened in it. Undefined where the
 * browser denies this, as it can to a page in a frame of another site.
 */
export function connectWindows(name: string) {
  try {
    return new BroadcastChannel(name);
  } catch {
    return undefined;
  }
}
/** Holds a lock until this window closes. With `ifAvailable` it returns false when another window has the lock. */
export const holdLock = (name: string, options: LockOptions) =>
  new Promise<boolean>((done, fail) => {
    const holding = navigator.locks.request(name, options, lock => {
      done(!!lock);
      // The browser holds a lock until the promise that its callback has returned is settled. This one never is.
      return lock && new Promise<never>(() => {});
    });
    holding.catch(fail);
  });
