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
