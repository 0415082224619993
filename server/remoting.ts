/** Decodes a call, finds session and rights, runs the handler, encodes the reply. */
import { toMarkup } from '../contract/markup.ts';
import { type OrgType, orgTypes } from '../contract/records.ts';
import { refusalToWire, replyToWire } from '../contract/replies.ts';
import { holds } from '../contract/rights.ts';
import {
  type Context,
  type Handlers,
  lateCall,
  type Method,
  notOpen,
  type Service,
  travelsAsMarkup,
} from '../contract/service.ts';
import {
  type Answer,
  decodeRequest,
  encodeAnswer,
  encodeReply,
  joinAnswers,
  tooMuchAsked,
  type WireCall,
  WireError,
} from '../contract/wire.ts';
import { BrokenCall, findRecords, namesOwnPlaces, readArguments, readValues } from './arguments.ts';
import type { Caller } from './domain/accounts.ts';
import type { Asker } from './domain/attempts.ts';
import { longestReply, waitForTurn } from './domain/budget.ts';
import { accountIn, callerAt, callerWith } from './domain/callers.ts';
import { removeUnusedFiles } from './domain/files.ts';
import type { Kinds } from './domain/records.ts';
import { invalid, notAllowed } from './domain/refusals.ts';
import { answerOnce } from './domain/replies.ts';
import { hearFrom } from './domain/seats.ts';
import { randomKey } from './domain/secrets.ts';
import { type Session, sessionByKey } from './domain/signin.ts';
import { log } from './log.ts';
import { isDiskFull, store } from './store/store.ts';

/** Whoever calls a public method, signed in or not. */
export interface Visitor {
  session: Session | undefined;
  asker: Asker;
  /** Signs the visitor in, and answers the key of the new session. */
  signIn(phone: string, byOtp: boolean): string;
}

class NotOpen extends BrokenCall {
  readonly name = notOpen;
}

interface Served {
  method: Method;
  context: Context;
  /** All methods of the same service that change something, as "noticeService.showOnWebsite". */
  related: readonly string[];
  run: (caller: never, args: never) => unknown;
}
const served = new Map<string, Served>();

function register(service: Service<unknown>, handlers: unknown) {
  const methods = Object.entries(service.methods as Record<string, Method>);
  const related = methods.flatMap(([, { wire, effect }]) => (effect === 'reads' ? [] : `${service.name}.${wire}`));
  for (const [name, method] of methods) {
    const address = `${service.context} ${service.name}.${method.wire}`;
    const key = service.only ? `${address} ${service.only}` : address;
    const others = service.only ? [address, key] : [address, `${address} S`, `${address} C`];
    if (others.some(other => served.has(other))) throw new Error(`Two methods are called ${address}.`);
    served.set(key, {
      method,
      context: service.context,
      related,
      run: (handlers as Record<string, Served['run']>)[name]!,
    });
  }
}
/** Every method, for tests that try them all. Where one is only for "S" or "C", its address ends in that. */
export const servedMethods = () => [...served].map(([address, { method }]) => ({ address, method }));
/** A service for people with an open account. */
export const serve = <M>(service: Service<M>, handlers: Handlers<Service<M>, Caller, Kinds>) =>
  register(service, handlers);
/** A service that is open to the public: its handlers get the visitor. */
export const servePublic = <M>(service: Service<M>, handlers: Handlers<Service<M>, Visitor>) =>
  register(service, handlers);

const textsToMarkup = (value: unknown): unknown => {
  if (typeof value === 'string') return /[<>&]/.test(value) ? toMarkup(value) : value;
  if (Array.isArray(value)) return value.map(textsToMarkup);
  if (!value || typeof value !== 'object' || value instanceof Date) return value;
  const record: Record<string, unknown> = {};
  for (const name of Object.keys(value)) record[name] = textsToMarkup((value as typeof record)[name]);
  return record;
};

/** What a request says about its sender, beside its body. */
export interface Sender {
  session?: string;
  login?: string;
  device?: string;
  address?: string;
  /** Names a writing request: one that comes again, because its reply was lost, gets the reply of the first time. */
  key?: string;
}

/** A method of this name, or one that only the institutes of these types have. */
function findMethod({ service, method }: WireCall, context: string, types: readonly OrgType[]) {
  const name = `${context} ${service}.${method}`;
  const addresses = [name, ...types.map(type => `${name} ${type}`)];
  const found = addresses.map(address => served.get(address)).find(Boolean);
  if (!found) throw new BrokenCall(`There is no method ${service}.${method}.`);
  return found;
}
/** Runs the handler with the records that the arguments name, and answers as the wire has it. */
function handle(found: Served, sent: WireCall['args'], caller: Caller) {
  if (!namesOwnPlaces(found.method, sent, caller)) return notAllowed;
  const args = readArguments(found, sent);
  const refusal = findRecords(found.method, sent, args, caller);
  if (refusal) return refusalToWire(refusal);
  if (!readValues(found.method, args)) return invalid;
  const toWire = (reply: unknown) => {
    const wire = replyToWire(found.method.reply, reply);
    return travelsAsMarkup(found.context) ? textsToMarkup({ errorCode: null, ...(wire as object) }) : wire;
  };
  const reply = found.run(caller as never, args as never);
  if (!(reply instanceof Promise)) return toWire(reply);
  return reply.then(late => (typeof late === 'function' ? () => toWire(late()) : toWire(late)));
}

/** What the calls of one request have in common. */
interface RequestState {
  context: string;
  visitor: Visitor;
  /** Finds the open account, when the first call needs it. */
  findCaller(): Caller | undefined;
  /** The account for which the page was opened, as its address says. */
  page: number | undefined;
}
async function answer(call: WireCall, { context, visitor, findCaller, page }: RequestState, key: string | undefined) {
  if (call.service === '__System' && call.method === 'generateId') return randomKey();
  const open = findCaller();
  // The person has opened another account since: what was written in the one before is still on its way.
  const isLate = !!open && !!page && page !== open.account;
  const writer = isLate ? visitor.session && callerWith(visitor.session, page) : open;
  // Without a session the institute is unknown, and any kind will do: the caller is told to open the account again.
  const found = findMethod(call, context, writer ? [writer.type] : Object.values(orgTypes));
  const { right, late, effect, reply: fields } = found.method;
  if (right === 'public')
    return replyToWire(fields, await found.run(visitor as never, readArguments(found, call.args) as never));
  // Arguments are read last: they can be large, and whoever is refused has no say in what the server does.
  if (!open) throw new NotOpen('Please open your account again.');
  if (!writer || (isLate && !late)) return { errorCode: lateCall };
  if (!holds(writer, right)) return notAllowed;
  const run = () => handle(found, call.args, writer);
  if (effect === 'reads') return store.transaction(run);
  const asked = { key: key && `${key} ${context} ${call.service}.${call.method}`, effect, related: found.related };
  const reply = await answerOnce(writer, asked, run);
  removeUnusedFiles();
  return reply;
}

/** Answers one request; whatever is wrong with it is told in the wire's own format. */
export async function answerRequest(body: string, context: string, sender: Sender, signIn: Visitor['signIn']) {
  const session = sessionByKey(sender.session);
  const who = session?.phone ?? sender.address ?? '';
  const troubles = new RequestErrors();
  const batchId = Number(/^batchId=(\d{1,9})\r?$/m.exec(body)?.[1] ?? 0);
  try {
    const request = decodeRequest(body);
    const asker = { device: sender.device ?? '', address: sender.address ?? '' };
    const visitor: Visitor = { session, asker, signIn };
    let hasLooked = false;
    let caller: Caller | undefined;
    function findCaller() {
      if (hasLooked) return caller;
      hasLooked = true;
      caller = callerAt(request.page, session, sender.login);
      if (caller) hearFrom(caller.device);
      return caller;
    }
    const calling: RequestState = { context, visitor, findCaller, page: accountIn(request.page) };
    const lines: string[] = [];
    let length = 0;
    const add = (answer: Answer) => {
      const line = encodeAnswer(batchId, answer);
      length += line.length;
      lines.push(line);
    };
    // One after another: a batch's calls may build on each other.
    for (const [id, call] of request.calls.entries()) {
      if (id) await waitForTurn(who);
      try {
        if (length > longestReply) throw new BrokenCall(tooMuchAsked);
        add({ id, result: await answer(call, calling, sender.key && `${sender.key} ${id}`) });
      } catch (error) {
        const message = troubles.tell(error, `${call.service}.${call.method}`);
        add({ id, error: error instanceof NotOpen ? { name: error.name, message } : { message } });
      }
    }
    return joinAnswers(lines);
  } catch (error) {
    return encodeReply({ batchId, answers: [], failed: { message: troubles.tell(error, 'request') } });
  } finally {
    troubles.log();
  }
}

/** What callers read of an error that is ours, as while the database is away. */
export const serverFailed = 'Something went wrong on the server. Please try again.';

/** What went wrong in one request. The log gets a line for all that was refused, and one for each method that failed. */
class RequestErrors {
  readonly #found = new Map<string, { event: string; where: string; error: unknown; times: number }>();

  /** Answers what the caller reads; the log gets where it happened, never what was sent. */
  tell(error: unknown, where: string) {
    const isRefused = error instanceof BrokenCall || error instanceof WireError;
    // All refusals of a request share one line.
    const line = isRefused ? '' : where;
    const found = this.#found.get(line);
    if (found) found.times++;
    else {
      this.#found.set(line, {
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
    for (const { event, times, ...details } of this.#found.values())
      log(event, times > 1 ? { ...details, times } : details);
  }
}
