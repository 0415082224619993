/** Answers monitoring services that ask at /health whether the server works. */
import { statfs } from 'node:fs/promises';
import type { FastifyInstance } from 'fastify';
import { isFlooded } from './domain/attempts.ts';
import { outboxState } from './domain/outbox.ts';
import { log } from './log.ts';
import { settings } from './settings.ts';
import { store } from './store/store.ts';

/** With fewer free bytes than this, the disk counts as nearly full. */
const leastDiskSpace = 500_000_000;
/** With fewer free bytes than this, most calls can't save. Smaller records may still find room in the SQLite file. */
const leastRoomToSave = 1_000_000;

async function findProblems() {
  const problems: string[] = [];
  let works = true;
  try {
    // This saves something, because a server that can only read doesn't work either.
    store.upsert('setting', { name: 'health' }, { value: new Date().toISOString() });
    if (isFlooded()) {
      problems.push(
        'One address asks for passwords without end, and SMS cost money. The log of your proxy says which. If the proxy is on another machine and ORVELLIUM_PROXIES does not name it, all people count as one address.',
      );
    }
    for (const [channel, name] of [
      ['sms', 'SMS'],
      ['mail', 'mail'],
    ] as const) {
      const { waiting, lastError } = outboxState(channel);
      if (lastError)
        problems.push(`The last ${name} could not be sent: ${lastError.replace(/\.$/, '')}. Waiting: ${waiting}.`);
    }
  } catch (error) {
    log('failed', { where: 'health', error });
    works = false;
    problems.push('The database does not save.');
  }
  const { bavail, bsize } = await statfs(settings.data);
  const freeBytes = bavail * bsize;
  const isFull = freeBytes < leastRoomToSave;
  // A PostgreSQL server has a disk of its own.
  if (isFull && !settings.database) works = false;
  if (freeBytes < leastDiskSpace) problems.push(isFull ? 'The disk is full.' : 'The disk is nearly full.');
  return { works, problems };
}

let cachedState: ReturnType<typeof findProblems> | undefined;
export async function serveHealth(server: FastifyInstance) {
  server.get('/health', async (_, reply) => {
    // Anybody can ask as often as they like, so the result is cached for five seconds.
    if (!cachedState) {
      cachedState = findProblems();
      setTimeout(() => {
        cachedState = undefined;
      }, 5000).unref();
    }
    const state = await cachedState;
    return reply
      .code(state.works ? 200 : 503)
      .header('Cache-Control', 'no-store')
      .send(state);
  });
}
