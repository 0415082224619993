/**
 * Answers on their way. Each is on the device the moment it is given, and stays there until the server has it: through
 * a reload, an empty battery, a lost network, and until the next start of the app. What was given in time counts when
 * it arrives later.
 */
import { answerParts, sittingService } from '../../../../contract/services/exams.ts';
import { connection, serviceOf } from '../../../frame/server.ts';
import { draftsNamed } from '../../../kit/drafts.ts';
import { store, wait } from '../../../kit/draw.ts';
import { message, say } from '../../../kit/messages.ts';
import { Refused } from '../../../remote/client.ts';
import { CallError } from '../../../remote/remote.ts';
import { server as tests } from '../tests/server.ts';
import { clock } from './clock.ts';
import { keep, readAllKept, refusedName } from './kept.ts';
import {
  type Entry,
  isInTest,
  joined,
  photoDraft,
  readAnswer,
  readTimes,
  readWaiting,
  removeWaiting,
  storeAll,
  testKey,
  type Waiting,
  writeDown,
} from './stored-answers.ts';

export const service = serviceOf(sittingService);
export const outbox = store({ waiting: 0, refused: 0 });

/** When each question was answered last. */
const lastGiven = new Map<string, number>();
/** An answer that is being typed is sent every other second. */
const typingPauseMs = 2000;
let typingTimer: ReturnType<typeof setTimeout> | undefined;
/** Keeps an answer and sends it. */
export function save(entry: Entry, isTyping = false) {
  // The server takes the newest: two answers of one millisecond are still two.
  const given = Math.max((lastGiven.get(entry.question) ?? 0) + 1, Math.round(entry.given));
  lastGiven.set(entry.question, given);
  writeDown({ ...entry, given });
  outbox.waiting ||= 1;
  void storeAll();
  if (isTyping) typingTimer ??= setTimeout(flush, typingPauseMs);
  else void flush();
}
window.addEventListener('pagehide', () => {
  void flush();
});
document.addEventListener('visibilitychange', () => {
  if (document.hidden) void flush();
});

/* Sending */

/** Answers the server's time. */
async function deliver(entry: Entry, account: string) {
  const { question, sheet, answer, given, files, review } = entry;
  const options = { silent: true, keepalive: true, account, timeout: 20_000 };
  if (isInTest(question)) {
    const choice = { sheet, question: testKey(question), option: answer, last: false, given };
    return (await tests.saveChoice(choice, options)).time;
  }
  const changed = answerParts.filter(part => entry[part] != null).join();
  const call = { question, sheet, answer, given, files, review: !!review, changed };
  return (await service.saveAnswer(call, options)).time;
}
/** Answers that were sent before. A reply that was lost comes as it was then, with the time of then. */
const tried = new Set<string>();
async function send({ account, ...entry }: Waiting) {
  const began = performance.now();
  const name = `${entry.question} ${entry.given}`;
  const isFirst = !tried.has(name);
  tried.add(name);
  const time = await deliver(entry, account);
  if (isFirst) clock.hear(time, performance.now() - began);
}

/** An answer that the server did not take, and the code that says why. */
export type Refusal = Omit<Entry, 'review'> & { code: number };
export const countRefused = async () => {
  outbox.refused = (await readAllKept(refusedName)).length;
};
/** Keeps a refused answer on the phone, and takes it out of what waits. */
async function setAside(entry: Waiting, { code, message: reason }: Refused): Promise<Refusal> {
  say(reason || message(code));
  const known = await readAnswer(entry.question, entry.account);
  const refusal = { ...joined(known, entry), code };
  if (entry.answer || entry.files) await keep(refusedName + entry.question, refusal, entry.account);
  await removeWaiting(entry);
  return refusal;
}
const listeners: ((refusals: readonly Refusal[]) => void)[] = [];
/** Who shows answers hears when the server has refused some: they don't count, whatever is on the screen. */
export const hearRefusals = (listener: (typeof listeners)[number]) => {
  listeners.push(listener);
};

let running: Promise<void> | undefined;
/** Something has come to wait since the last round began, or could not be sent in it. */
let needsRound = false;
/** Sends what waits, the oldest first, until nothing does. */
export function flush(): Promise<void> {
  clearTimeout(typingTimer);
  typingTimer = undefined;
  needsRound = true;
  running ??= sendRounds().finally(() => {
    running = undefined;
  });
  return running;
}
async function sendRounds() {
  let failures = 0;
  while (needsRound) {
    needsRound = false;
    const refusals: Refusal[] = [];
    const entries = await readWaiting();
    outbox.waiting = entries.length;
    for (const entry of entries) {
      try {
        await send(entry);
        await removeWaiting(entry);
        failures = 0;
      } catch (error) {
        if (error instanceof Refused) {
          refusals.push(await setAside(entry, error));
          continue;
        }
        needsRound = true;
        // What the server stumbles over must not keep the others.
        if (!(error instanceof CallError && error.reason === 'server')) break;
      }
    }
    outbox.waiting = (await readWaiting()).length;
    if (refusals.length) {
      void countRefused();
      for (const listener of listeners) listener(refusals);
    }
    if (needsRound && outbox.waiting) await wait(Math.min(500 * 2 ** failures++, 8000));
    while (!connection.online) await wait(300);
  }
}
/** Sends what waits, for as long as somebody can be made to wait for it. Answers whether the server has all. */
export async function sendAll(longestMs = 3000) {
  await Promise.race([flush(), wait(connection.online ? longestMs : 0)]);
  return !outbox.waiting;
}

/** Sends what an earlier run of the page left. Photos go a way of their own. */
export async function sendLeft(sendPhotos: () => unknown) {
  await storeAll();
  // The clock starts anew with the page, and may be a second behind the one before.
  for (const { question, given } of await readTimes())
    lastGiven.set(question, Math.max(lastGiven.get(question) ?? 0, given));
  if (draftsNamed(photoDraft).length) void sendPhotos();
  void countRefused();
  await flush();
}
