/** Sends several calls to the server as one request. Each call still has a promise of its own. */
import type { WireCall } from '../../contract/wire.ts';
import type { CallOptions, Remote } from './remote.ts';

/**
 * `startCalls` has to make all its calls through the remote that it gets, without waiting between them, and to services
 * with the same path, such as "/Login/dwr".
 */
export function inOneRequest<T>({ callAll }: Remote, startCalls: (remote: Remote) => T, options?: CallOptions) {
  let sharedPath = '';
  const calls: WireCall[] = [];
  // The list is filled below, by `startCalls`. The request waits for this: what stands in `then` runs only afterwards.
  const replies = Promise.resolve().then(() => callAll(sharedPath, calls, options));
  return startCalls({
    callAll,
    async call(path, service, method, args) {
      sharedPath = path;
      const index = calls.push({ service, method, args }) - 1;
      return (await replies)[index];
    },
  });
}
