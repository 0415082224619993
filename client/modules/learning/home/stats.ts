/** The figures on top of the home; they are read only where something is counted. */
import { quietly } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { refresher } from '../../../kit/refresh.ts';
import { courses } from '../courses/server.ts';

export type Stats = Awaited<ReturnType<typeof courses.figures>>;
export const stats = store({ reply: undefined as Stats | undefined });

export const loadStats = refresher(
  async () => {
    const reply = await quietly(courses.figures, {});
    if (!reply) return undefined;
    stats.reply = reply;
    return false;
  },
  { always: true },
);
