/** Papers that were opened on this phone: they are there again without a network, for as long as their time runs. */
import { connection } from '../../../frame/server.ts';
import { clock, type Entry, keep, readKept, unsent } from './answers.ts';

interface Kept<Reply> {
  reply: Reply;
  /** How far the server's clock was ahead of the phone's. */
  ahead: number;
}
export const keepPaper = (name: string, reply: unknown) =>
  keep(`paper ${name}`, { reply, ahead: clock.now() - Date.now() } satisfies Kept<unknown>);
/** Nothing when the server can be asked, or when its time is over. */
export async function keptPaper<Reply>(name: string, ends: number) {
  const kept = connection.online ? undefined : await readKept<Kept<Reply>>(`paper ${name}`);
  if (!kept || Date.now() + kept.ahead >= ends) return undefined;
  clock.set(Date.now() + kept.ahead);
  return kept.reply;
}
/** What this phone knows of the answers to a kept paper. */
export async function keptAnswers(questions: readonly string[]) {
  const answers = await Promise.all(questions.map(question => readKept<Entry>(`answer ${question}`)));
  const known = answers.flatMap((answer): [string, Entry][] => (answer ? [[answer.question, answer]] : []));
  return new Map([...known, ...(await unsent())]);
}
