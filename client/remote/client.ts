/** Turns a service's method table into typed functions. Only this file knows in which order arguments are sent. */
import { replyFromWire } from '../../contract/replies.ts';
import {
  type CallArgs,
  countsAsReading,
  lateCallCode,
  type Method,
  type Param,
  paramsOf,
  paramToWire,
  type Reply,
  type Service,
} from '../../contract/service.ts';
import { CallError } from './call-error.ts';
import type { CallOptions, Remote } from './remote.ts';

/** Thrown when the server refuses a call. The message is the reason that the server gives. */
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

/**
 * Options of a call that adds a record. `entry` is the name that the form has given to its new record, so that the
 * server adds the record only once.
 */
export interface Written extends CallOptions {
  entry: string | undefined;
}
/** The options for a record that a person adds with a tap, without writing anything. */
export const unwritten: Written = { entry: undefined };

/** The property by which the type checker tells a `Call` from other promises. It doesn't exist at run time. */
declare const isCall: unique symbol;
/**
 * What the functions of a `Client` return. The person waits in another way for a call that saves something than for one
 * that only reads, and only the promise itself tells which it is. `then`, `catch` and async functions return other
 * promises: `asReading`, `asPartOf` and `asWork` make calls of them.
 */
export type Call<T> = Promise<T> & { readonly [isCall]: true };

type AddingCall<Params extends string, Answer, WrittenParam extends unknown[]> = (
  args: CallArgs<Params>,
  ...written: WrittenParam
) => Call<Reply<Answer>>;
/** When every parameter is optional, the call can be made without arguments. */
type OtherCall<Params extends string, Answer> =
  {} extends CallArgs<Params>
    ? (args?: CallArgs<Params>, options?: CallOptions) => Call<Reply<Answer>>
    : (args: CallArgs<Params>, options?: CallOptions) => Call<Reply<Answer>>;
/**
 * A function for each method of a service: `notices(args, options?)`, or `addNotice(args, written)` for a method that
 * adds a record. `WrittenParam` is there only for tests: they have no forms, so they can leave `written` out.
 */
export type Client<Methods, WrittenParam extends unknown[] = [written: Written]> = {
  readonly [Name in keyof Methods]: Methods[Name] extends Method<infer Params, infer Answer, infer Effect>
    ? 'adds' extends Effect
      ? AddingCall<Params, Answer, WrittenParam>
      : OtherCall<Params, Answer>
    : never;
};

/** For each call whether it only reads, and the function that empties the form with its input. */
const sentCalls = new WeakMap<Promise<unknown>, { reads: boolean; clearInput: (() => void) | undefined }>();
/** Whether a call only reads, so that the person can go on before it has ended. */
export const onlyReads = (call: Promise<unknown>) => sentCalls.get(call)?.reads === true;
/**
 * Makes a promise count as a call that only reads. Callers use it for functions that wait for such a call and then return
 * something else than its reply: otherwise nobody could know that they save nothing.
 */
export function asReading<T>(work: Promise<T>) {
  sentCalls.set(work, { reads: true, clearInput: undefined });
  return work as Call<T>;
}
/** Makes a promise count as the call for which it waits, for functions that go on when the call has ended. */
export function asPartOf<T>(call: Promise<unknown>, work: Promise<T>) {
  const sentCall = sentCalls.get(call);
  if (sentCall) sentCalls.set(work, sentCall);
  return work as Call<T>;
}
/** Makes a promise count as a call, for other work that may save something, such as an upload. */
export const asWork = <T>(work: Promise<T>) => work as Call<T>;
/** Whether a call saves something, so that the page waits until it has ended. */
export const saves = (call: Promise<unknown>) => sentCalls.get(call)?.reads === false;
/** Empties the form whose input a call has saved, so that nobody saves it twice. */
export const emptyForm = (call: Promise<unknown>) => sentCalls.get(call)?.clearInput?.();

/** Grows whenever older data may be out of date: with every save that has ended, and every new day, for example. */
let changes = 0;
export const changesSoFar = () => changes;
export const markAllOutdated = () => {
  changes++;
};
/** The number of saves that have ended, successful or not. */
let endedSaves = 0;
export const savesSoFar = () => endedSaves;
function noteSave() {
  endedSaves++;
  markAllOutdated();
}

type Args = Record<string, unknown>;
type AccountValues = Record<string, string | null>;
/** The value to send for a parameter: the caller's, or one of the open account, which some methods expect in a list. */
function argumentOf({ name, isFromAccount, isList }: Param, args: Args, accountValues: AccountValues) {
  if (!isFromAccount) return args[name];
  const value = accountValues[name];
  return isList && value != null ? [value] : value;
}

/** Makes a function of each method of a service. `readAccount` returns the values of the open account. */
export function connect<M, WrittenParam extends unknown[] = [written: Written]>(
  service: Service<M>,
  remote: Remote,
  readAccount: () => AccountValues = () => ({}),
): Client<M, WrittenParam> {
  async function send(method: Method, args: Args = {}, options: CallOptions = {}) {
    const accountValues = readAccount();
    const values = paramsOf(method.params).map(param => paramToWire(param, argumentOf(param, args, accountValues)));
    const reply = await remote.call(`/${service.context}/dwr`, service.name, method.wire, values, {
      effect: countsAsReading(method) ? 'reads' : method.effect,
      ...options,
    });
    // Only a refused call has an error code above 0.
    const code = Number((reply as { errorCode?: unknown } | null)?.errorCode);
    // The person has opened another account since this page was loaded.
    if (code === lateCallCode) throw new CallError('', 'cancelled');
    if (code > 0) throw new Refused(code, replyFromWire(method.reply, reply) as Record<string, unknown>);
    return replyFromWire(method.reply, reply);
  }
  /** The function with which screens call the method. */
  const callerOf = (method: Method) => (args?: Args, options?: CallOptions) => {
    // The form notes what it sends now. The function that it returns is called after the save, and removes only this.
    const clearInput = options?.rememberSent?.();
    const call = send(method, args, options);
    sentCalls.set(call, { reads: countsAsReading(method), clearInput });
    // Silent calls run in the background and change nothing that is on the screen.
    if (!countsAsReading(method) && !options?.silent) call.then(noteSave, noteSave);
    return call;
  };
  const methods = Object.entries(service.methods as Record<string, Method>);
  const callers = methods.map(([name, method]) => [name, callerOf(method)]);
  return Object.fromEntries(callers) as Client<M, WrittenParam>;
}
