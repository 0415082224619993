/**
 * Finds out whether the server can be reached, by asking it. The browser's events "online" and "offline" only say when
 * to ask: they call a computer without a network offline, although it may run the server itself.
 */
export function createConnection(server: string) {
  const retryMs = 3000;
  const listeners: ((online: boolean) => void)[] = [];
  let online = true;
  /** The request whose answer has not come yet. */
  let asking: Promise<boolean> | undefined;
  let retryTimer: ReturnType<typeof setTimeout> | undefined;

  function noteAnswer(reached: boolean) {
    clearTimeout(retryTimer);
    if (!reached) retryTimer = setTimeout(check, retryMs);
    if (reached !== online) {
      online = reached;
      for (const listener of listeners) listener(online);
    }
    return online;
  }
  function check() {
    asking ??= fetch(`${server}/ping`, { method: 'HEAD', cache: 'no-store', signal: AbortSignal.timeout(5000) })
      .then(
        answer => noteAnswer(answer.ok),
        () => noteAnswer(false),
      )
      .finally(() => {
        asking = undefined;
      });
    return asking;
  }
  window.addEventListener('online', check);
  window.addEventListener('offline', check);
  return {
    get online() {
      return online;
    },
    check,
    onChange: (listener: (online: boolean) => void) => {
      listeners.push(listener);
    },
  };
}
