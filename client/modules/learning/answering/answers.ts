/**
 * Sends the answers of exams and tests to the server. Each answer is first stored on the device and stays there until
 * the server has it, even if the network fails or the app is closed. An answer that was given in time also counts when
 * it arrives later.
 */
import { answerParts, sittingService } from '../../../../contract/services/exams.ts';
import { connection, serviceOf } from '../../../frame/server.ts';
import { draftsNamed } from '../../../kit/drafts.ts';
import { store, wait } from '../../../kit/draw.ts';
import { message, say } from '../../../kit/messages.ts';
import { CallError } from '../../../remote/call-error.ts';
import { Refused } from '../../../remote/client.ts';
import { server as testServer } from '../tests/server.ts';
import { clock } from './clock.ts';
import { keep, readAllKept, refusedPrefix } from './kept.ts';
import {
  type GivenAnswer,
  isTestQuestion,
  onJournalOfOtherWindow,
  photoDraftPrefix,
  readAllUnsent,
  readAnswer,
  readTimes,
  removeUnsent,
  storeAll,
  testQuestionKey,
  type UnsentAnswer,
  withUnchangedParts,
  writeToJournal,
} from './stored-answers.ts';

export const examServer = serviceOf(sittingService);
/** How many answers still wait to be sent, and how many refused answers the phone keeps. */
export const outbox = store({ waitingCount: 0, refusedCount: 0 });

/** When each question was last answered, by the server's clock in milliseconds. */
const lastGiven = new Map<string, number>();
/** While somebody types an answer, it is sent every two seconds. */
const sendWhileTypingMs = 2000;
let typingTimer: ReturnType<typeof setTimeout> | undefined;
/** Stores an answer on the device and sends it. */
export function saveAnswer(entry: GivenAnswer, isTyping = false) {
  // The server keeps the answer with the latest time, so each needs a time of its own, even within one millisecond.
  const previous = lastGiven.get(entry.question) ?? 0;
  const given = Math.max(previous + 1, Math.round(entry.given));
  lastGiven.set(entry.question, given);
  // The journal has the answer at once. `storeAll` then moves it to the database.
  writeToJournal({ ...entry, given });
  // The screen must not say "Saved" before the next round of sending has counted the waiting answers.
  outbox.waitingCount ||= 1;
  void storeAll();
  if (isTyping) typingTimer ??= setTimeout(flush, sendWhileTypingMs);
  else void flush();
}
const listenersToOtherWindows: ((entry: GivenAnswer) => void)[] = [];
/**
 * Adds a listener that is called with each answer that the student gives in another window, so that a paper that is open
 * here too shows what counts.
 */
export const onAnswerInOtherWindow = (listener: (typeof listenersToOtherWindows)[number]) => {
  listenersToOtherWindows.push(listener);
};
onJournalOfOtherWindow(entry => {
  // The journal also has earlier answers, which this window knows.
  if (entry.given <= (lastGiven.get(entry.question) ?? 0)) return;
  lastGiven.set(entry.question, entry.given);
  for (const listener of listenersToOtherWindows) listener(entry);
  // An upload can end in the other window while this one is used. On a phone only this one can then send the answer,
  // because only one window has the database.
  if (!WEB) void flush();
});
window.addEventListener('pagehide', () => {
  void flush();
});
document.addEventListener('visibilitychange', () => {
  if (document.hidden) void flush();
});

/* Sending */

/** Sends one answer. The reply has the server's time, and for an exam the `version` of its paper. */
async function deliver(entry: GivenAnswer, account: string) {
  const { question, sheet, answer, given, files, review } = entry;
  const options = { silent: true, keepalive: true, account, timeout: 20_000 };
  if (isTestQuestion(question)) {
    const choice = { sheet, question: testQuestionKey(question), option: answer, submits: false, givenAt: given };
    return { version: undefined, ...(await testServer.saveChoice(choice, options)) };
  }
  const changed = answerParts.filter(part => entry[part] != null).join();
  const call = { question, sheet, answer, givenAt: given, files, review: !!review, changed };
  return examServer.saveAnswer(call, options);
}
const savedListeners: ((sheet: string, version: string) => void)[] = [];
/** Adds a listener that gets the version of an exam's paper whenever the server has saved an answer on its sheet. */
export const onSaved = (listener: (typeof savedListeners)[number]) => {
  savedListeners.push(listener);
};
/**
 * The answers that were sent at least once. If an answer is sent again because the reply was lost, the server repeats
 * the old reply. The time in that reply has passed and must not set the clock.
 */
const sentBefore = new Set<string>();
async function send({ account, ...entry }: UnsentAnswer) {
  const began = performance.now();
  const name = `${entry.question} ${entry.given}`;
  const isFirst = !sentBefore.has(name);
  sentBefore.add(name);
  const { time, version } = await deliver(entry, account);
  if (!isFirst) return;
  clock.sync(time, performance.now() - began);
  if (version) for (const listener of savedListeners) listener(entry.sheet, version);
}

/** An answer that the server refused, and the error code that says why. */
export type Refusal = Omit<GivenAnswer, 'review'> & { code: number };
export const updateRefusedCount = async () => {
  outbox.refusedCount = (await readAllKept(refusedPrefix)).length;
};
/** Stores a refused answer where the student can still read it, and stops sending it. */
async function setAside(entry: UnsentAnswer, { code, message: reason }: Refused): Promise<Refusal> {
  say(reason || message(code));
  const latestAnswer = await readAnswer(entry.question, entry.account);
  const refusal = { ...withUnchangedParts(latestAnswer, entry), code };
  // If only the mark for review was refused, the student has lost no answer.
  if (entry.answer || entry.files) await keep(refusedPrefix + entry.question, refusal, entry.account);
  await removeUnsent(entry);
  return refusal;
}
const listeners: ((refusals: readonly Refusal[]) => void)[] = [];
/**
 * Adds a listener that is called when the server has refused answers, so that a screen can show that they don't count.
 */
export const onRefusals = (listener: (typeof listeners)[number]) => {
  listeners.push(listener);
};

let running: Promise<void> | undefined;
/** Whether answers were added since the last round of sending began, or could not be sent in it. */
let needsRound = false;
/** Sends all waiting answers, the oldest first, and tries again until none is left. */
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
  /** How many pauses there were since an answer was saved. */
  let pauses = 0;
  while (needsRound) {
    needsRound = false;
    const { hasSaved, hasFailed, refusals } = await sendRound();
    if (hasSaved) pauses = 0;
    if (hasFailed) needsRound = true;
    outbox.waitingCount = (await readAllUnsent()).length;
    if (refusals.length) {
      void updateRefusedCount();
      for (const listener of listeners) listener(refusals);
    }
    if (needsRound && outbox.waitingCount) {
      // The pause doubles each time, from half a second to 8 seconds, until an answer is saved.
      await wait(Math.min(500 * 2 ** pauses, 8000));
      pauses++;
    }
    while (!connection.online) await wait(300);
  }
}
/** Sends each waiting answer once. */
async function sendRound() {
  const round = { hasSaved: false, hasFailed: false, refusals: [] as Refusal[] };
  const entries = await readAllUnsent();
  outbox.waitingCount = entries.length;
  for (const entry of entries) {
    try {
      await send(entry);
      await removeUnsent(entry);
      round.hasSaved = true;
    } catch (error) {
      if (error instanceof Refused) {
        round.refusals.push(await setAside(entry, error));
        continue;
      }
      round.hasFailed = true;
      // After an error on the server, the other answers are sent all the same. Without a connection the round ends.
      const isServerError = error instanceof CallError && error.reason === 'server';
      if (!isServerError) break;
    }
  }
  return round;
}
/**
 * Sends all waiting answers and returns whether the server has them all. A person waits for this, so it returns after
 * `longestMs` at the latest; the rest is sent in the background.
 */
export async function sendAll(longestMs = 3000) {
  await Promise.race([flush(), wait(connection.online ? longestMs : 0)]);
  return !outbox.waitingCount;
}

/** Sends the answers that were left when the page was closed. `sendPhotos` uploads the photos that were left. */
export async function sendLeftAnswers(sendPhotos: () => unknown) {
  await storeAll();
  // After a reload, the page's copy of the server's clock may be a second slow. A new answer must still get a later time
  // than the answer before it, because the server keeps the one with the latest time.
  for (const { question, given } of await readTimes())
    lastGiven.set(question, Math.max(lastGiven.get(question) ?? 0, given));
  if (draftsNamed(photoDraftPrefix).length) void sendPhotos();
  void updateRefusedCount();
  await flush();
}
