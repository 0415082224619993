/** The calls to the website's server. The ticks say which parts of the website are filled in. */
import { websiteService } from '../../../contract/services/website.ts';
import { readTicks, type Tick } from '../../../contract/website.ts';
import { remoteOf } from '../../frame/server.ts';
import { context } from '../../frame/session.ts';
import { ask } from '../../kit/ask.ts';
import { store } from '../../kit/draw.ts';
import { texts } from '../../kit/messages.ts';
import { type Call, connect } from '../../remote/client.ts';
import { policies } from '../../remote/policy.ts';

/** `serviceOf` would call the account's server, but the websites can have one of their own. */
export const server = connect(websiteService, remoteOf(policies.website), context);

/** The reply to every call that changes the website. */
export interface Saved {
  /** "YNN...": a letter for each tick. */
  ticks: string;
}
const state = store({ ticks: readTicks('') });
export const isDone = (tick: Tick) => state.ticks.has(tick);
export const isWebsiteEmpty = () => state.ticks.size === 0;
export async function loadTicks() {
  const reply = await ask(server.ticks(), { coversPage: true });
  if (reply) state.ticks = readTicks(reply.ticks);
  return !!reply;
}
/** Waits for a call that changes the website, and shows the new ticks from its reply. */
export async function save<Reply extends Saved>(call: Call<Reply>, successText: string = texts.saved) {
  const reply = await ask(call, { coversPage: true, successText });
  if (reply) state.ticks = readTicks(reply.ticks);
  return reply;
}
