/**
 * What the server knows of this account's institute: rights, figures, academic sessions, dues and timetable. The last
 * answer is kept on the device, so that the home is complete at once and without a connection.
 */

import { replyFromBefore } from '../../../contract/replies.ts';
import { holds, type Right } from '../../../contract/rights.ts';
import {
  type CoachingHome,
  coachingHome,
  noneChosen,
  type SchoolHome,
  schoolHome,
  toSessionText,
} from '../../../contract/services/home.ts';
import * as keys from '../../device/keys.ts';
import { storage } from '../../device/storage.ts';
import { serviceOf } from '../../frame/server.ts';
import { account, addToContext, isSchool } from '../../frame/session.ts';
import { tell } from '../../frame/shell.ts';
import { askNewest } from '../../kit/ask.ts';
import { sql } from '../../kit/cache.ts';
import { schoolDay } from '../../kit/dates.ts';
import { store } from '../../kit/draw.ts';
import { onNewDay } from '../../kit/new-day.ts';
import { createRefresher } from '../../kit/refresh.ts';

type HomeReply = SchoolHome | CoachingHome;
export type Figure = keyof SchoolHome['figures'][number];

export const institute = store({
  loading: false,
  role: account.role,
  access: account.access,
  figures: undefined as SchoolHome['figures'][number] | undefined,
  sessions: [] as SchoolHome['sessions'],
  /** The academic session that the administration works in, and whose figures these are. */
  session: undefined as SchoolHome['sessions'][number] | undefined,
  /** The classes of the session that runs, or the courses with the number of their batches. */
  classes: [] as (Pick<SchoolHome['classes'][number], 'id' | 'name'> & {
    subjects?: string;
    untaught?: string;
    batches?: string;
  })[],
  /** A head branch whose students are all in others. */
  isOffice: false,
  /** Students who should be in this year's classes by now, for who promotes them. */
  waiting: 0,
  /** What a student can pay for beside the fee. */
  payable: [] as SchoolHome['payables'],
  /** The day of the timetable on view and its lessons; the week of its day buttons begins on `from`. */
  day: '',
  slots: [] as CoachingHome['lessons'],
  week: { from: '', weekday: 0 },
});

/** Whether this account has a right, or one of several. */
export const may = (right: Right | readonly Right[]) => holds(institute, right);
// Before the first answer the server takes the session that runs.
addToContext({ session: () => institute.session?.id ?? (isSchool ? 'null' : 'X') });

const school = serviceOf(schoolHome);
const coaching = serviceOf(coachingHome);

/** Between two academic sessions none runs: then the first one is shown. */
const runningSession = ({ sessions }: SchoolHome) => sessions.find(({ current }) => current) ?? sessions[0];
function applySchoolReply(reply: SchoolHome, session?: string) {
  const { role, access, figures, sessions, classes, payables } = reply;
  Object.assign(institute, {
    role,
    access,
    figures: figures[0],
    sessions,
    session: sessions.find(({ id }) => id === session) ?? runningSession(reply),
    classes,
    payable: payables,
    waiting: reply.waiting ?? 0,
  });
}
const applyLessons = ({ lessons }: CoachingHome, day: string) => Object.assign(institute, { slots: lessons, day });
function applyCoachingReply(reply: CoachingHome, day: string) {
  applyLessons(reply, day);
  Object.assign(institute, {
    access: reply.access,
    figures: reply.figures[0],
    classes: reply.courses ?? [],
    week: { from: day, weekday: reply.weekday },
  });
}

function applyReply(reply: HomeReply, day: string, session?: string) {
  institute.isOffice = !!reply.isOffice;
  if ('sessions' in reply) applySchoolReply(reply, session);
  else applyCoachingReply(reply, day);
}

/** The shell keeps a student who is held back for dues on this page. */
function applyHold({ mayEnter }: HomeReply) {
  storage.set(keys.isLetIn, mayEnter === false ? 'N' : 'Y');
  tell('followDues');
}

/** Once the server has answered, the reply that the device keeps is out of date, even if it is read later. */
let hasAnswered = false;
/** Shows the last answer, which the device keeps as it came, with its day. */
async function showStoredReply() {
  const [, home] = await sql([
    { sql: 'CREATE TABLE IF NOT EXISTS Home(account char(30) primary key, day char(10), reply text)' },
    { sql: 'SELECT day, reply FROM Home WHERE account = ?', values: [account.id] },
  ]);
  const found = home?.rows[0];
  const before = found && JSON.parse(String(found.reply));
  // An earlier version of the app kept the answer under other names: then only the server's own is shown.
  if (!before?.figures || hasAnswered) return;
  const { home: service } = (isSchool ? schoolHome : coachingHome).methods;
  const reply: HomeReply = replyFromBefore(service.reply, before);
  applyReply(reply, String(found!.day));
  // Since then a login may have said whether the student is let in.
  if (!storage.get(keys.isLetIn)) applyHold(reply);
}
const storeReply = (reply: HomeReply, day: string) =>
  sql([
    {
      sql: 'INSERT OR REPLACE INTO Home(account, day, reply) VALUES(?, ?, ?)',
      values: [account.id, day, JSON.stringify(reply)],
    },
  ]);

/** Whoever has picked another session than the one that runs stays in it; everybody else goes on to the next year. */
const pickedSession = () => (hasAnswered && !institute.session?.current ? institute.session?.id : undefined);
/** Asks the server anew, for today. */
export async function loadInstitute(session = pickedSession()) {
  institute.loading = true;
  const day = schoolDay();
  const reply = await askNewest<HomeReply>('home', () =>
    isSchool
      ? school.home({ day, session: toSessionText(session, account.section) })
      : coaching.home({ day, session: noneChosen }),
  );
  institute.loading = false;
  if (!reply) return undefined;
  hasAnswered = true;
  applyReply(reply, day, session);
  applyHold(reply);
  // The next start shows the running session again.
  if (!('sessions' in reply) || institute.session?.id === runningSession(reply)?.id) await storeReply(reply, day);
  return false;
}
/** Another day of the timetable. Its week stays, and so do the figures, which are today's. */
export async function loadDay(day: string) {
  const reply = await askNewest('day', options => coaching.home({ day, session: noneChosen }, options));
  if (reply) applyLessons(reply, day);
}

export const refreshInstitute = createRefresher(() => loadInstitute(), { always: true });
/** The timetable from today on. */
export const loadWeek = () => (institute.week.from === schoolDay() ? loadDay(schoolDay()) : refreshInstitute());
export const startInstitute = () => Promise.all([refreshInstitute(), showStoredReply()]);

// Whoever comes to an office where the home stayed open overnight finds the figures of that day.
onNewDay(refreshInstitute);
