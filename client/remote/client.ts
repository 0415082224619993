/** Typed calls from a method table: names in, names out; the order on the wire is nobody else's business. */

import { replyFromWire } from '../../contract/replies.ts';
import {
  isRepeatable,
  lateCall,
  type Method,
  type Param,
  paramsOf,
  paramToWire,
  type Reply,
  type Sent,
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

/** What adds a record is told where that was written: in a form, or a composer. */
export interface Written extends CallOptions {
  entry: string | undefined;
}
/** For what a person adds with a tap alone: nothing was written anywhere. */
export const unwritten: Written = { entry: undefined };

type Call<P extends string, R, E, Adding extends unknown[]> = 'adds' extends E
  ? (args: Sent<P>, ...written: Adding) => Promise<Reply<R>>
  : {} extends Sent<P>
    ? (args?: Sent<P>, options?: CallOptions) => Promise<Reply<R>>
    : (args: Sent<P>, options?: CallOptions) => Promise<Reply<R>>;
/** Tests, which have no forms, may leave out where something was written. */
export type Client<M, Adding extends unknown[] = [written: Written]> = {
  readonly [K in keyof M]: M[K] extends Method<infer P, infer R, infer E> ? Call<P, R, E, Adding> : never;
};

/** Of each call whether it only reads, and what empties the form in which it was written. */
const sentCalls = new WeakMap<Promise<unknown>, { reads: boolean; empty: (() => void) | undefined }>();
/** Whether a call only reads: then nobody has to wait for its reply. */
export const onlyReads = (call: Promise<unknown>) => sentCalls.get(call)?.reads === true;
/** Whether it is a call that saves something: the page waits for its end. */
export const saves = (call: Promise<unknown>) => sentCalls.get(call)?.reads === false;
/** Empties the form in which a call was written: what is saved is not to be written again. */
export const emptyForm = (call: Promise<unknown>) => sentCalls.get(call)?.empty?.();

/** Counts what makes old whatever was read before: saves that have ended, well or badly, and days that have begun. */
let changes = 0;
export const changesSoFar = () => changes;
export const countChange = () => {
  changes++;
};

/** An argument, from the caller or from the page's context: the wire can want that as a list. */
function argumentOf({ name, context, list }: Param, args: Args, supplied: Supplied) {
  if (!context) return args[name];
  const value = supplied[name];
  return list && value != null ? [value] : value;
}
type Args = Record<string, unknown>;
type Supplied = Record<string, string | null>;

/** `context` gives the values that the page's open account supplies. */
export function connect<M, Adding extends unknown[] = [written: Written]>(
  service: Service<M>,
  remote: Remote,
  context: () => Supplied = () => ({}),
): Client<M, Adding> {
  async function send(method: Method, args: Args = {}, options: CallOptions = {}) {
    const supplied = context();
    const list = paramsOf(method.params).map(param => paramToWire(param, argumentOf(param, args, supplied)));
    const reply = await remote.call(`/${service.context}/dwr`, service.name, method.wire, list, {
      effect: isRepeatable(method) ? 'reads' : method.effect,
      ...options,
    });
    const code = Number((reply as { errorCode?: unknown } | null)?.errorCode);
    if (code === lateCall) throw new CallError('', 'cancelled');
    if (code > 0) throw new Refused(code, replyFromWire(method.reply, reply) as Record<string, unknown>);
    return replyFromWire(method.reply, reply);
  }
  const callerOf = (method: Method) => (args?: Args, options?: CallOptions) => {
    const empty = options?.rememberSent?.();
    const call = send(method, args, options);
    sentCalls.set(call, { reads: isRepeatable(method), empty });
    // What goes on in the background changes nothing that is on view.
    if (!isRepeatable(method) && !options?.silent) call.then(countChange, countChange);
    return call;
  };
  const methods = Object.entries(service.methods as Record<string, Method>);
  return Object.fromEntries(methods.map(([name, method]) => [name, callerOf(method)])) as unknown as Client<M, Adding>;
}
