/** Typed calls from a method table: names in, names out; the order on the wire is nobody else's business. */
import {
  type Client,
  lateCall,
  type Method,
  paramsOf,
  repeats,
  replyFromWire,
  type Service,
} from '../../contract/service.ts';
import { CallError, type CallOptions, type Remote } from './remote.ts';

/** The server understood the call and said no. */
export class Refused extends Error {
  readonly code: number;
  readonly reply: Record<string, unknown>;
  constructor(code: number, reply: Record<string, unknown>) {
    super(String(reply.reason ?? ''));
    this.name = 'Refused';
    this.code = code;
    this.reply = reply;
  }
}

/** Options of the next call that is made; `withOptions` sets them for the calls of one statement. */
let next: CallOptions = {};
export function withOptions<T>(options: CallOptions, make: () => T): T {
  next = options;
  try {
    return make();
  } finally {
    next = {};
  }
}

/** Calls by whether they only read. */
const sent = new WeakMap<Promise<unknown>, boolean>();
/** Whether a call only reads: then nobody has to wait for its reply. */
export const onlyReads = (call: Promise<unknown>) => sent.get(call) === true;
/** Whether it is a call that saves something: the page waits for its end. */
export const saves = (call: Promise<unknown>) => sent.get(call) === false;

/** `context` gives the values that the page's open account supplies. */
export function connect<M>(
  service: Service<M>,
  remote: Remote,
  context: () => Record<string, string | null> = () => ({}),
): Client<Service<M>> {
  const path = `/${service.context}/dwr`;
  const run =
    (method: Method) =>
    async (args: Record<string, unknown> = {}) => {
      const known = context();
      const list = paramsOf(method.params).map(param => {
        const own = known[param.name];
        const value = !param.context ? args[param.name] : param.list && own != null ? [own] : own;
        return value ?? (param.list ? [] : null);
      });
      const reply = await remote.call(path, service.name, method.wire, list, {
        effect: repeats(method) ? 'reads' : method.effect,
        ...next,
      });
      const code = Number((reply as { errorCode?: unknown } | null)?.errorCode);
      if (code === lateCall) throw new CallError('', 'cancelled');
      if (code > 0) throw new Refused(code, replyFromWire(method.reply, reply) as Record<string, unknown>);
      return replyFromWire(method.reply, reply);
    };
  const make = (method: Method) => {
    const send = run(method);
    return (args?: Record<string, unknown>) => {
      const call = send(args);
      sent.set(call, repeats(method));
      return call;
    };
  };
  const methods = Object.entries(service.methods as Record<string, Method>);
  return Object.fromEntries(methods.map(([name, method]) => [name, make(method)])) as Client<Service<M>>;
}
