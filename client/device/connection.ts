/**
 * Whether the server can be reached. The browser's own flag only says when to ask: on a machine without a network
 * it reads "offline" although the server is there.
 */
export function createConnection(server: string) {
  const retryMs = 3000;
  const listeners: ((online: boolean) => void)[] = [];
  let online = true;
  let asking: Promise<boolean> | undefined;
  let retryTimer: ReturnType<typeof setTimeout> | undefined;

  function settle(reached: boolean) {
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
        answer => settle(answer.ok),
        () => settle(false),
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
