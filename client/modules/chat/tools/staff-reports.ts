/**
 * The reports beside today's attendance of the staff: when colleagues came and left today, and how often each was
 * absent or late in a month.
 */
import { readReport, type StaffReport, type StaffSheet } from '../../../../contract/services/attendance.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { createMonthChoice } from './month-choice.ts';
import { server } from './sheets.ts';

type Sessions = StaffSheet['sessions'];
/** A row of the sheet. Its `id` is that of the colleague's account. */
interface Colleague {
  id: string;
}

/** Some servers send "00:00" when no time is recorded. */
const timeText = (time: string | null | undefined) => (time === '00:00' ? '' : time);

export function createStaffReports() {
  const state = store({
    /** When colleagues came and left today. */
    times: [] as readonly StaffReport[],
    /** The attendance texts of all colleagues, by the id of the academic session. */
    days: {} as Record<string, readonly StaffReport[]>,
  });
  const months = createMonthChoice<Sessions[number]>();

  const timesOf = ({ id }: Colleague) => state.times.find(({ account }) => account === id);
  /** How often the colleague was absent or late in the chosen month. */
  const figuresOf = ({ id }: Colleague) =>
    months.figures(({ session }) => state.days[session]?.find(({ account }) => account === id)?.days);

  return {
    months,
    /** The columns that each report shows in place of the boxes in which attendance is marked, by their heading. */
    columns: {
      'In/Out': {
        In: (row: Colleague) => timeText(timesOf(row)?.came),
        Out: (row: Colleague) => timeText(timesOf(row)?.left),
      },
      Summary: { Abs: (row: Colleague) => figuresOf(row)?.absent, Lt: (row: Colleague) => figuresOf(row)?.late },
    },
    /** Loads when colleagues came and left today. Returns false when the call has failed. */
    async loadTimes({ session }: Sessions[number]) {
      const reply = await ask(server.staffReport({ kind: 'times', session }), { coversPage: true });
      if (reply) state.times = readReport.times(reply.rows);
      return !!reply;
    },
    /** Loads the attendance of these sessions. Returns false when a call has failed. */
    async loadDays(sessions: Sessions) {
      const days: typeof state.days = {};
      for (const { session } of sessions) {
        const reply = await ask(server.staffReport({ kind: 'days', session }), { coversPage: true });
        if (!reply) return false;
        days[session] = readReport.days(reply.rows);
      }
      state.days = days;
      months.fill(sessions);
      return true;
    },
  };
}
