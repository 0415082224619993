/** The figures of the home's counters. The device stores them, so that they show at once the next time. */
import { examStateLetters } from '../../../../contract/services/courses.ts';
import { storage } from '../../../device/storage.ts';
import { account } from '../../../frame/session.ts';
import { quietly } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { onNewDay } from '../../../kit/new-day.ts';
import { createRefresher } from '../../../kit/refresh.ts';
import { courses } from '../courses/server.ts';

export type Stats = Awaited<ReturnType<typeof courses.figures>>;
const storageKey = `lmsfigures${account.id}`;
export const stats = store({ reply: storage.read<Stats>(storageKey) });
/** How many drafts or published exams a teacher has. The reply has letters for them, as students get a number there. */
export const examCount = ({ exams }: Stats, state: keyof typeof examStateLetters) =>
  exams.find(row => row.state === examStateLetters[state])?.count ?? 0;

export const loadStats = createRefresher(
  async () => {
    const reply = await quietly(courses.figures, {});
    if (!reply) return undefined;
    stats.reply = reply;
    storage.write(storageKey, reply);
    // `false` ends the refresh, because one call brings all figures.
    return false;
  },
  // The figures are read also while another module is on view.
  { alsoWhenHidden: true },
);
// Exams and assignments that ended yesterday are no longer counted as active.
onNewDay(loadStats);
