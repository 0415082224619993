/** Tells a monitor whether the server works. */
import { statfs } from 'node:fs/promises';
import type { FastifyInstance } from 'fastify';
import { isFlooded } from './domain/attempts.ts';
import { outboxState } from './domain/outbox.ts';
import { log } from './log.ts';
import { settings } from './settings.ts';
import { store } from './store/store.ts';

/** Bytes; less than this is soon used up. */
const leastDiskSpace = 500_000_000;

async function findProblems() {
  const problems: string[] = [];
  let works = true;
  try {
    // A server that can read and not save doesn't work either.
    store.upsert('setting', { name: 'health' }, { value: new Date().toISOString() });
    const { waiting, failing } = outboxState();
    if (isFlooded()) {
      problems.push(
        'One address asks for passwords without end, and SMS cost money. The log of your proxy says which.',
      );
    }
    if (failing)
      problems.push(`The last message could not be sent: ${failing.replace(/\.$/, '')}. Waiting: ${waiting}.`);
  } catch (error) {
    log('failed', { where: 'health', error });
    works = false;
    problems.push('The database does not save.');
  }
  const { bavail, bsize } = await statfs(settings.data);
  if (bavail * bsize < leastDiskSpace) problems.push('The disk is nearly full.');
  return { works, problems };
}

let lastLook: ReturnType<typeof findProblems> | undefined;
export async function serveHealth(server: FastifyInstance) {
  server.get('/health', async (_, reply) => {
    // Anybody may ask, and as often as they like: one look is good for some seconds.
    if (!lastLook) {
      lastLook = findProblems();
      setTimeout(() => {
        lastLook = undefined;
      }, 5000).unref();
    }
    const state = await lastLook;
    return reply
      .code(state.works ? 200 : 503)
      .header('Cache-Control', 'no-store')
      .send(state);
  });
}
