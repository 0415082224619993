/** Papers that were opened on this phone: they are there again without a network, for as long as their time runs. */
import { type Reply, replyFromBefore } from '../../../../contract/service.ts';
import { kept } from '../../../device/kept.ts';
import { connection } from '../../../frame/server.ts';
import { account } from '../../../frame/session.ts';
import { clock, type Entry, keep, readKept, unsent } from './answers.ts';

export interface KeptPaper {
  title: string;
  reply: object;
  /** How far the server's clock was ahead of the phone's. */
  ahead: number;
}
export const paperName = 'paper ';
export const keepPaper = (name: string, title: string, reply: object) =>
  keep(paperName + name, { title, reply, ahead: clock.now() - Date.now() } satisfies KeptPaper);

/** A clock that is set back while the page is closed gives nobody more time. */
const latest = `exmtime${account.id}`;
export const noteTime = () => kept.write(latest, clock.now());
/** Nothing when the server can be asked, or when its time is over. `shape` is the reply's in its table of methods. */
export async function keptPaper<R>(shape: R, name: string, ends: number): Promise<Reply<R> | undefined> {
  const found = connection.online ? undefined : await readKept<KeptPaper>(paperName + name);
  const time = found && Math.max(Date.now() + found.ahead, kept.read<number>(latest) ?? 0);
  if (!time || time >= ends) return undefined;
  clock.set(time);
  return replyFromBefore(shape, found.reply);
}
/** What this phone knows of the answers to a kept paper. */
export async function keptAnswers(questions: readonly string[]) {
  const answers = await Promise.all(questions.map(question => readKept<Entry>(`answer ${question}`)));
  const known = answers.flatMap((answer): [string, Entry][] => (answer ? [[answer.question, answer]] : []));
  return new Map([...known, ...(await unsent())]);
}
