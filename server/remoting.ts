/** Answers calls: decodes a request, checks session and rights of each call, runs its handler and encodes the reply. */
import { toMarkup } from '../contract/markup.ts';
import { type OrgType, orgTypes } from '../contract/records.ts';
import { refusalToWire, replyToWire } from '../contract/replies.ts';
import { holds } from '../contract/rights.ts';
import {
  accountNotOpen,
  type Context,
  type Handlers,
  lateCallCode,
  type Method,
  type Service,
  travelsAsMarkup,
} from '../contract/service.ts';
import {
  decodeRequest,
  encodeAnswer,
  encodeReply,
  joinAnswers,
  tooMuchAsked,
  type WireCall,
  WireError,
} from '../contract/wire.ts';
import { BrokenCall, findRecords, namesOwnBranch, readArguments, readValues } from './arguments.ts';
import type { Caller } from './domain/accounts.ts';
import type { Asker } from './domain/attempts.ts';
import { longestReply, waitForTurn } from './domain/budget.ts';
import { accountInAddress, callerByAccount, callerOfCall } from './domain/callers.ts';
import { removeUnusedFiles } from './domain/files.ts';
import type { Kinds } from './domain/records.ts';
import { invalid, isRefusal, notAllowed } from './domain/refusals.ts';
import { answerOnce } from './domain/replies.ts';
import { noteCallFrom } from './domain/seats.ts';
import { randomKey } from './domain/secrets.ts';
import { type Session, sessionByKey } from './domain/signin.ts';
import { log } from './log.ts';
import { isDiskFull, store } from './store/store.ts';

/** The caller of a public method, who may not have signed in yet. */
export interface Visitor {
  session: Session | undefined;
  /** The visitor's device and IP address, by which wrong passwords are counted. */
  asker: Asker;
  /** Signs the visitor in and returns the key of the new session. */
  signIn(phone: string, how: { byOtp: boolean }): string;
}

/** Thrown when the caller has no open account. Pages know the error by its name and let the person open one. */
class NotOpen extends BrokenCall {
  readonly name = accountNotOpen;
}

interface ServedMethod {
  method: Method;
  context: Context;
  /**
   * All methods of its service that change something, as "noticeService.showOnWebsite". Once one of them was called, a
   * reply that was stored for this method may no longer be true.
   */
  related: readonly string[];
  /** The method's handler. */
  run: (caller: never, args: never) => unknown;
}
/**
 * All methods by their addresses, as "Orvell noticeService.addNotice". The address of a method that only schools have
 * ends in " S", that of a method for coaching institutes alone in " C".
 */
const methodsByAddress = new Map<string, ServedMethod>();
/** The addresses that a method for people from institutes of these types can have. */
const possibleAddresses = (address: string, types: readonly OrgType[]) => [
  address,
  ...types.map(type => `${address} ${type}`),
];

function register(service: Service<unknown>, handlers: unknown) {
  const methods = Object.entries(service.methods as Record<string, Method>);
  const related = methods.flatMap(([, { wire, effect }]) => (effect === 'reads' ? [] : `${service.name}.${wire}`));
  for (const [name, method] of methods) {
    const address = `${service.context} ${service.name}.${method.wire}`;
    const fullAddress = service.onlyFor ? `${address} ${service.onlyFor}` : address;
    // Schools and coaching institutes can each have a method with this address, but nobody may have two.
    const callersTypes = service.onlyFor ? [service.onlyFor] : Object.values(orgTypes);
    if (possibleAddresses(address, callersTypes).some(other => methodsByAddress.has(other)))
      throw new Error(`Two methods are called ${address}.`);
    methodsByAddress.set(fullAddress, {
      method,
      context: service.context,
      related,
      run: (handlers as Record<string, ServedMethod['run']>)[name]!,
    });
  }
}
/** Every method with its address, for tests that try them all. */
export const servedMethods = () => [...methodsByAddress].map(([address, { method }]) => ({ address, method }));
/** Registers the handlers of a service that only people with an open account may call. */
export const serve = <M>(service: Service<M>, handlers: Handlers<Service<M>, Caller, Kinds>) =>
  register(service, handlers);
/** Registers the handlers of a service that anybody may call. They get the visitor instead of an account. */
export const servePublic = <M>(service: Service<M>, handlers: Handlers<Service<M>, Visitor>) =>
  register(service, handlers);

/** Escapes all texts within a reply, however deep they lie, for pages that show them as markup. */
const textsToMarkup = (value: unknown): unknown => {
  if (typeof value === 'string') return /[<>&]/.test(value) ? toMarkup(value) : value;
  if (Array.isArray(value)) return value.map(textsToMarkup);
  if (!value || typeof value !== 'object' || value instanceof Date) return value;
  const record: Record<string, unknown> = {};
  for (const name of Object.keys(value)) record[name] = textsToMarkup((value as typeof record)[name]);
  return record;
};

/** What a request's cookies, headers and network address say about its sender. */
export interface Sender {
  /** The key of the session. */
  session?: string;
  /** The key of the open account. */
  login?: string;
  device?: string;
  address?: string;
  /**
   * The request's own key. A phone that didn't get the reply sends the request again with the same key, and gets the
   * first reply.
   */
  requestKey?: string;
}

/** Finds a method that all institutes have, or one that only institutes of the given types have. */
function findMethod({ service, method }: WireCall, context: string, types: readonly OrgType[]) {
  const findFor = (callersTypes: readonly OrgType[]) =>
    possibleAddresses(`${context} ${service}.${method}`, callersTypes)
      .map(address => methodsByAddress.get(address))
      .find(Boolean);
  const servedMethod = findFor(types);
  if (servedMethod) return servedMethod;
  // The institute's file had named the wrong kind, and the app was open while somebody corrected it.
  if (findFor(Object.values(orgTypes))) throw new BrokenCall('Your institute has changed. Please open the app again.');
  throw new BrokenCall(`There is no method ${service}.${method}.`);
}
/**
 * Checks the arguments, runs the handler and returns the reply for the wire. A handler that has to wait returns a
 * promise of its reply, or of a function that saves something and returns the reply. `handle` then does the same.
 */
function handle(served: ServedMethod, sentArgs: WireCall['args'], caller: Caller) {
  const { method, context } = served;
  if (!namesOwnBranch(method, sentArgs, caller)) return notAllowed;
  const texts = readArguments(served, sentArgs);
  const records = findRecords(method, sentArgs, texts, caller);
  if (isRefusal(records)) return refusalToWire(records);
  const values = readValues(method, texts);
  if (!values) return invalid;
  const args = { ...texts, ...records, ...values };
  const toWire = (reply: unknown) => {
    const wire = replyToWire(method.reply, reply);
    // In replies with markup, `errorCode` is null when the call was not refused.
    return travelsAsMarkup(context) ? textsToMarkup({ errorCode: null, ...(wire as object) }) : wire;
  };
  const reply = served.run(caller as never, args as never);
  if (!(reply instanceof Promise)) return toWire(reply);
  return reply.then(result => (typeof result === 'function' ? () => toWire(result()) : toWire(result)));
}

/** What all calls of one request share. */
interface SharedByCalls {
  batchId: number;
  /** The key of the request, if it has one. */
  requestKey: string | undefined;
  errors: RequestErrors;
  context: string;
  visitor: Visitor;
  /** Returns the account that is open. It is looked up when the first call needs it. */
  findOpenAccount(): Caller | undefined;
  /** The account for which the page was opened, as the page's address says. */
  accountOfPage: number | undefined;
}
function openAccountFinder(page: string, session: Session | undefined, login: string | undefined) {
  let isLookedUp = false;
  let openAccount: Caller | undefined;
  return () => {
    if (isLookedUp) return openAccount;
    isLookedUp = true;
    openAccount = callerOfCall(page, session, login);
    // After an exam, a phone that was offline has some minutes for sending its answers, counted from its first call.
    if (openAccount) noteCallFrom(openAccount.sessionHash);
    return openAccount;
  };
}
/**
 * Returns the account that makes a call, if there is one. A call is late when the person has opened another account
 * since the page was opened. It is still made by the account of the page.
 */
function findCaller({ visitor: { session }, findOpenAccount, accountOfPage }: SharedByCalls) {
  const openAccount = findOpenAccount();
  const isLate = !!openAccount && !!accountOfPage && accountOfPage !== openAccount.account;
  return { isLate, caller: isLate ? session && callerByAccount(session, accountOfPage) : openAccount };
}
/** Answers one call. `key` is the call's own key, if the request has one. */
async function answer(call: WireCall, shared: SharedByCalls, key: string | undefined) {
  const { context, visitor } = shared;
  // A device asks for this id before its first call.
  if (call.service === '__System' && call.method === 'generateId') return randomKey();
  const { caller, isLate } = findCaller(shared);
  // Without an open account the type of institute is unknown. Methods of both types are then found, so that the caller
  // gets the error `NotOpen` and not the one for an unknown method.
  const served = findMethod(call, context, caller ? [caller.type] : Object.values(orgTypes));
  const { right, late, effect, reply: fields } = served.method;
  if (right === 'public') {
    // Public methods need no account. They take only plain texts, so there are no records to find or values to check.
    const args = readArguments(served, call.args);
    return replyToWire(fields, await served.run(visitor as never, args as never));
  }
  // Arguments can be large, so they are read only once it is clear that the caller may call the method.
  if (isLate && !(late && caller)) return { errorCode: lateCallCode };
  if (!caller) throw new NotOpen('Please open your account again.');
  if (!holds(caller, right)) return notAllowed;
  const run = () => handle(served, call.args, caller);
  if (effect === 'reads') return store.transaction(run);
  const writingCall = {
    key: key && `${key} ${context} ${call.service}.${call.method}`,
    effect,
    related: served.related,
  };
  const reply = await answerOnce(caller, writingCall, run);
  removeUnusedFiles();
  return reply;
}

/** Answers one call with a line of the reply. `isReplyFull` says that the lines before are already too long together. */
async function answerWithLine(call: WireCall, id: number, isReplyFull: boolean, shared: SharedByCalls) {
  const { batchId, requestKey, errors } = shared;
  try {
    if (isReplyFull) throw new BrokenCall(tooMuchAsked);
    const result = await answer(call, shared, requestKey && `${requestKey} ${id}`);
    return encodeAnswer(batchId, { id, result });
  } catch (error) {
    const message = errors.add(error, `${call.service}.${call.method}`);
    return encodeAnswer(batchId, { id, error: error instanceof NotOpen ? { name: error.name, message } : { message } });
  }
}

/** Answers all calls of a request. Errors are never thrown: they are part of the reply, in the wire's own format. */
export async function answerRequest(body: string, context: string, sender: Sender, signIn: Visitor['signIn']) {
  const session = sessionByKey(sender.session);
  const phoneOrAddress = session?.phone ?? sender.address ?? '';
  const errors = new RequestErrors();
  // The reply needs the request's `batchId` even when the rest of the request can't be decoded.
  const batchId = Number(/^batchId=(\d{1,9})\r?$/m.exec(body)?.[1] ?? 0);
  try {
    const request = decodeRequest(body);
    const asker = { device: sender.device ?? '', address: sender.address ?? '' };
    const shared: SharedByCalls = {
      batchId,
      requestKey: sender.requestKey,
      errors,
      context,
      visitor: { session, asker, signIn },
      findOpenAccount: openAccountFinder(request.page, session, sender.login),
      accountOfPage: accountInAddress(request.page),
    };
    const lines: string[] = [];
    let length = 0;
    // The calls run one after another, because a call may need what the one before has saved. In between, the calls of
    // other people get their turn.
    for (const [id, call] of request.calls.entries()) {
      const isFirst = id === 0;
      if (!isFirst) await waitForTurn(phoneOrAddress);
      const line = await answerWithLine(call, id, length > longestReply, shared);
      length += line.length;
      lines.push(line);
    }
    return joinAnswers(lines);
  } catch (error) {
    return encodeReply({ batchId, answers: [], failed: { message: errors.add(error, 'request') } });
  } finally {
    errors.log();
  }
}

/** What people read when the server itself has failed, as while the database can't be reached. */
export const serverFailed = 'Something went wrong on the server. Please try again.';

/**
 * Collects the errors of one request for the log. All refused calls share one line, and each method that failed has
 * one, so that a request with a hundred calls can't fill the log.
 */
class RequestErrors {
  readonly #lines = new Map<string, { event: string; where: string; error: unknown; times: number }>();

  /** Returns the message for the caller. `where` is the method; the log never gets what was sent to it. */
  add(error: unknown, where: string) {
    const isRefused = error instanceof BrokenCall || error instanceof WireError;
    const lineKey = isRefused ? 'refused' : where;
    const line = this.#lines.get(lineKey);
    if (line) line.times++;
    else {
      this.#lines.set(lineKey, {
        event: isRefused ? 'refused' : 'failed',
        where: where.slice(0, 100),
        error: isRefused ? error.message.slice(0, 200) : error,
        times: 1,
      });
    }
    if (isDiskFull(error)) return 'The server has no room left, so nothing was saved. Please tell your institute.';
    return isRefused ? error.message : serverFailed;
  }
  log() {
    for (const { event, times, ...details } of this.#lines.values())
      log(event, times > 1 ? { ...details, times } : details);
  }
}
