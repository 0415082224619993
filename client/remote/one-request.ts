/** Several calls to one server that travel as one request, each with an end of its own. */
import type { WireCall } from '../../contract/wire.ts';
import type { CallOptions, Remote } from './remote.ts';

/** `make` makes them at once, with the remote that it is given. */
export function inOneRequest<T>({ callAll }: Remote, make: (remote: Remote) => T, options?: CallOptions) {
  let server = '';
  const calls: WireCall[] = [];
  const replies = Promise.resolve().then(() => callAll(server, calls, options));
  return make({
    callAll,
    async call(path, service, method, args) {
      server = path;
      const at = calls.push({ service, method, args }) - 1;
      return (await replies)[at];
    },
  });
}
