/** The figures on top of the home; they are read only where something is counted. */
import { quietly } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { refresher } from '../../../kit/refresh.ts';
import { server } from '../server.ts';

export type Stats = Awaited<ReturnType<typeof server.figures>>;
export const stats = store({ reply: undefined as Stats | undefined });

export const loadStats = refresher(
  async () => {
    const reply = await quietly(server.figures, {});
    if (!reply) return undefined;
    stats.reply = reply;
    return false;
  },
  { always: true },
);
