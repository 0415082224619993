/**
 * The phone keeps the papers that were opened on it. So students can go on without a network until the time is over.
 */
import { readKeptReply } from '../../../../contract/replies.ts';
import type { Reply } from '../../../../contract/service.ts';
import { connection } from '../../../frame/server.ts';
import { say } from '../../../kit/messages.ts';
import { clock, noteTime } from './clock.ts';
import { keep, paperPrefix, readKept } from './kept.ts';
import { readAnswer, removeEarlierPapers } from './stored-answers.ts';

export interface KeptPaper {
  /** The title of the exam or test. */
  title: string;
  /** The server's reply with the questions. Read it with `readKeptReply`. */
  reply: object;
}
/** `name` is the id of an exam, or "test 12" for the test with the id 12. */
export function keepPaper(name: string, title: string, reply: object) {
  // If the page is opened again without a network, the server's clock goes on from this time.
  noteTime();
  removeEarlierPapers();
  return keepChangedPaper(name, title, reply);
}
/** Keeps the paper that is open in its new state. The answers that the phone keeps for it stay. */
export const keepChangedPaper = (name: string, title: string, reply: object) =>
  keep(paperPrefix + name, { title, reply } satisfies KeptPaper);

/**
 * The reply with which a paper was opened on this phone earlier. Undefined if the server can be reached, or if the time
 * of the paper is over. `shape` is the `reply` in the service's table of methods, `endsAt` a time by the server's clock.
 */
export async function keptPaper<R>(shape: R, name: string, endsAt: number): Promise<Reply<R> | undefined> {
  const kept = connection.online ? undefined : await readKept<KeptPaper>(paperPrefix + name);
  if (!kept) return undefined;
  if (clock.now() >= endsAt) {
    say('By the clock of this phone the time is over. If that is wrong, connect to the internet to go on.');
    return undefined;
  }
  return readKeptReply(shape, kept.reply);
}
/** The latest answers that were given on this phone to the questions of a kept paper, by question. */
export async function allAnswersOfPhone(questions: readonly string[]) {
  const answers = await Promise.all(questions.map(question => readAnswer(question)));
  const found = answers.filter(answer => answer !== undefined);
  return new Map(found.map(answer => [answer.question, answer]));
}
