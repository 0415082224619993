/** Papers that were opened on this phone: they are there again without a network, for as long as their time runs. */
import { kept } from '../../../device/kept.ts';
import { connection } from '../../../frame/server.ts';
import { account } from '../../../frame/session.ts';
import { clock, type Entry, keep, readKept, unsent } from './answers.ts';

export interface KeptPaper<Reply = unknown> {
  title: string;
  reply: Reply;
  /** How far the server's clock was ahead of the phone's. */
  ahead: number;
}
export const paperName = 'paper ';
export const keepPaper = (name: string, title: string, reply: unknown) =>
  keep(paperName + name, { title, reply, ahead: clock.now() - Date.now() } satisfies KeptPaper);

/** A clock that is set back while the page is closed gives nobody more time. */
const latest = `exmtime${account.accountid}`;
export const noteTime = () => kept.write(latest, clock.now());
/** Nothing when the server can be asked, or when its time is over. */
export async function keptPaper<Reply>(name: string, ends: number) {
  const found = connection.online ? undefined : await readKept<KeptPaper<Reply>>(paperName + name);
  const time = found && Math.max(Date.now() + found.ahead, kept.read<number>(latest) ?? 0);
  if (!time || time >= ends) return undefined;
  clock.set(time);
  return found.reply;
}
/** What this phone knows of the answers to a kept paper. */
export async function keptAnswers(questions: readonly string[]) {
  const answers = await Promise.all(questions.map(question => readKept<Entry>(`answer ${question}`)));
  const known = answers.flatMap((answer): [string, Entry][] => (answer ? [[answer.question, answer]] : []));
  return new Map([...known, ...(await unsent())]);
}
