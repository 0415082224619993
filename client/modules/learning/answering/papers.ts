/** Papers that were opened on this phone: they are there again without a network, for as long as their time runs. */

import { replyFromBefore } from '../../../../contract/replies.ts';
import type { Reply } from '../../../../contract/service.ts';
import { connection } from '../../../frame/server.ts';
import { say } from '../../../kit/messages.ts';
import { clock, noteTime } from './clock.ts';
import { keep, paperName, readKept } from './kept.ts';
import { type Entry, makeRoom, readAnswer } from './stored-answers.ts';

export interface KeptPaper {
  title: string;
  reply: object;
}
export function keepPaper(name: string, title: string, reply: object) {
  noteTime();
  makeRoom();
  return keep(paperName + name, { title, reply } satisfies KeptPaper);
}

/**
 * A paper as it was opened on this phone. Nothing when the server can be asked, or when the paper's time is over.
 * `shape` is the reply's in its table of methods.
 */
export async function keptPaper<R>(shape: R, name: string, ends: number): Promise<Reply<R> | undefined> {
  const found = connection.online ? undefined : await readKept<KeptPaper>(paperName + name);
  if (!found) return undefined;
  if (clock.now() >= ends) {
    say('By the clock of this phone the time is over. If that is wrong, connect to the internet to go on.');
    return undefined;
  }
  return replyFromBefore(shape, found.reply);
}
/** What this phone knows of the answers to a kept paper. */
export async function keptAnswers(questions: readonly string[]) {
  const answers = await Promise.all(questions.map(question => readAnswer(question)));
  return new Map(answers.flatMap((answer): [string, Entry][] => (answer ? [[answer.question, answer]] : [])));
}
