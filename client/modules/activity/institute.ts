/**
 * What the server says about this account's institute: rights, figures, academic sessions, dues and timetable. The last
 * reply is stored on the device, so the home is complete at once, also without a connection.
 */
import { readKeptReply } from '../../../contract/replies.ts';
import { holds, type Right } from '../../../contract/rights.ts';
import {
  type CoachingHome,
  coachingHome,
  joinSessionAndSection,
  noneChosen,
  type SchoolHome,
  schoolHome,
} from '../../../contract/services/home.ts';
import * as keys from '../../device/keys.ts';
import { storage } from '../../device/storage.ts';
import { serviceOf } from '../../frame/server.ts';
import { account, addToContext, isSchool } from '../../frame/session.ts';
import { tell } from '../../frame/shell.ts';
import { ask, askNewest, inBackground } from '../../kit/ask.ts';
import { sql } from '../../kit/cache.ts';
import { schoolDay } from '../../kit/dates.ts';
import { store } from '../../kit/draw.ts';
import { onNewDay } from '../../kit/new-day.ts';
import { createRefresher } from '../../kit/refresh.ts';
import { markAllOutdated } from '../../remote/client.ts';

type HomeReply = SchoolHome | CoachingHome;
export type Figure = keyof SchoolHome['figures'][number];

export const institute = store({
  loading: false,
  role: account.role,
  /** The text with the account's rights, which `may` reads. */
  access: account.access,
  figures: undefined as SchoolHome['figures'][number] | undefined,
  sessions: [] as SchoolHome['sessions'],
  /** The academic session that the office has chosen to work in. The figures are those of this session. */
  session: undefined as SchoolHome['sessions'][number] | undefined,
  /** The classes of a school's current session, or the courses of a coaching institute with their number of batches. */
  classes: [] as {
    id: string;
    name: string;
    subjects?: number;
    /** The number of the class's chat groups that have no teacher yet. */
    untaught?: number;
    batches?: number;
  }[],
  /** Whether this is a head branch whose students are all in other branches. */
  isOffice: false,
  /** How many students still have to be promoted to this year's classes. 0 for people who can't promote students. */
  unpromoted: 0,
  /** What a student can pay for online beside the fee, such as a trip. */
  payables: [] as SchoolHome['payables'],
  /** The day of the timetable that is shown, and its lessons. */
  day: '',
  lessons: [] as CoachingHome['lessons'],
  /** The timetable has buttons for seven days. The first is for the date `from`, whose `weekday` is 0 for Sunday. */
  week: { from: '', weekday: 0 },
});

/** Whether this account has a right, or one of several. */
export const may = (right: Right | readonly Right[]) => holds(institute, right);
// Calls also send the academic session in which the page works. Before the first reply a school sends `noneChosen`, and
// the server takes the current session. A coaching institute has no sessions and always sends "X".
addToContext({ session: () => institute.session?.id ?? (isSchool ? noneChosen : 'X') });

const school = serviceOf(schoolHome);
const coaching = serviceOf(coachingHome);

/** The current session. Between two academic sessions there is none, and the latest is taken, which is listed first. */
const currentSession = ({ sessions }: SchoolHome) => sessions.find(({ current }) => current) ?? sessions[0];
function applySchoolReply(reply: SchoolHome, chosenId?: string) {
  const { role, access, figures, sessions, classes, payables } = reply;
  Object.assign(institute, {
    role,
    access,
    figures: figures[0],
    sessions,
    session: sessions.find(({ id }) => id === chosenId) ?? currentSession(reply),
    classes,
    payables,
    // `waiting` is the number of students who wait for their promotion.
    unpromoted: reply.waiting ?? 0,
  });
}
const applyLessons = ({ lessons }: CoachingHome, day: string) => Object.assign(institute, { lessons, day });
function applyCoachingReply(reply: CoachingHome, day: string) {
  // Somebody may be looking at another day of the timetable, whose lessons are then loaded again. When a new day has
  // begun, the timetable goes back to today.
  if (institute.week.from === day && institute.day !== day) void inBackground(() => loadDay(institute.day));
  else applyLessons(reply, day);
  Object.assign(institute, {
    access: reply.access,
    figures: reply.figures[0],
    classes: reply.courses ?? [],
    week: { from: day, weekday: reply.weekday },
  });
}

/** `day` is the day for which the reply was loaded, and `chosenId` the id of the session that the office has chosen. */
function applyReply(reply: HomeReply, day: string, chosenId?: string) {
  institute.isOffice = !!reply.isOffice;
  if ('sessions' in reply) applySchoolReply(reply, chosenId);
  else applyCoachingReply(reply, day);
}

/**
 * Tells the shell whether a student has to stay on this page because of unpaid dues. The `mayEnter` of staff is null.
 */
function followDues({ mayEnter }: HomeReply) {
  storage.writeText(keys.mayOpenModules, mayEnter === false ? 'N' : 'Y');
  tell('followDues');
}

/** Whether the server has answered since the page started. From then on the stored reply is out of date. */
let hasAnswered = false;
/** Shows the server's last reply, which is stored on the device together with its day. */
async function showStoredReply() {
  const [, result] = await sql([
    { sql: 'CREATE TABLE IF NOT EXISTS Home(account char(30) primary key, day char(10), reply text)' },
    { sql: 'SELECT day, reply FROM Home WHERE account = ?', values: [account.id] },
  ]);
  const row = result?.rows[0];
  const storedReply = row && JSON.parse(String(row.reply));
  // Earlier versions of the app stored the reply with other field names. Such a reply can't be shown.
  if (!storedReply?.figures || hasAnswered) return;
  const { home } = (isSchool ? schoolHome : coachingHome).methods;
  // The version before stored the `key` of a payable as `sum`.
  const payables = storedReply.payables?.map((payable: { sum?: string }) => ({ key: payable.sum, ...payable }));
  const reply: HomeReply = readKeptReply(home.reply, { ...storedReply, payables });
  applyReply(reply, String(row!.day));
  // The sign-in has already stored whether the student has to stay on this page, unless there was no connection.
  if (!storage.readText(keys.mayOpenModules)) followDues(reply);
}
const storeReply = (reply: HomeReply, day: string) =>
  sql([
    {
      sql: 'INSERT OR REPLACE INTO Home(account, day, reply) VALUES(?, ?, ?)',
      values: [account.id, day, JSON.stringify(reply)],
    },
  ]);

/**
 * The academic session that the office has chosen on the home. Undefined while it works in the current one: the server
 * then takes the session of the day, so the home moves on when a new one begins.
 */
let chosenSessionId: string | undefined;
/** The next call of `loadInstitute` loads this session. */
export function chooseSession({ id, current }: SchoolHome['sessions'][number]) {
  chosenSessionId = current ? undefined : id;
}
/** The value of `chosenSessionId` for which the reply on view was loaded. */
let loadedSessionId: string | undefined;
/**
 * Loads the home of today. For `createRefresher` it returns undefined if the call has failed, and otherwise false,
 * because there is no more to load.
 */
export async function loadInstitute(): Promise<false | undefined> {
  institute.loading = true;
  const day = schoolDay();
  const sessionId = chosenSessionId;
  const reply = await ask<HomeReply>(
    isSchool
      ? school.home({ day, session: joinSessionAndSection(sessionId, account.section) }, { isRetried: true })
      : coaching.home({ day, session: noneChosen }, { isRetried: true }),
  );
  institute.loading = false;
  if (!reply) return undefined;
  // Another session was chosen before the reply came.
  if (sessionId !== chosenSessionId) return loadInstitute();
  hasAnswered = true;
  const sessionIdBefore = institute.session?.id;
  applyReply(reply, day, sessionId);
  followDues(reply);
  const isSameChoice = sessionId === loadedSessionId;
  loadedSessionId = sessionId;
  const hasSessionChanged = !!sessionIdBefore && sessionIdBefore !== institute.session?.id;
  // Nobody has chosen another session, so a new school year has begun. Screens that stayed open overnight still list the
  // records of last year, but would save new ones in the new year. So they read their lists again. After a choice no
  // such screen is open, because the choice is made on the home.
  if (hasSessionChanged && isSameChoice) markAllOutdated();
  // Only a reply for the current session is stored, because the next start shows that session again.
  if (!('sessions' in reply) || institute.session?.id === currentSession(reply)?.id) await storeReply(reply, day);
  return false;
}
/** Loads the lessons of another day of the timetable. The day buttons and the home's figures don't change. */
export async function loadDay(day: string) {
  const reply = await askNewest('day', options => coaching.home({ day, session: noneChosen }, options));
  if (reply) applyLessons(reply, day);
}

let isFirstLoad = true;
/** Only the first failure is told. Nobody has asked for the later calls, which repeat it or follow a save. */
function loadForRefresh() {
  const isAwaited = isFirstLoad;
  isFirstLoad = false;
  return isAwaited ? loadInstitute() : inBackground(loadInstitute);
}
// The reply also says whether a student may open the other modules. So it is loaded while one of these is open too.
export const refreshInstitute = createRefresher(loadForRefresh, { alsoWhenHidden: true });
/** Shows today's lessons, under buttons for the seven days from today on. */
export const loadWeek = () => (institute.week.from === schoolDay() ? loadDay(schoolDay()) : refreshInstitute());
export const startInstitute = () => Promise.all([refreshInstitute(), showStoredReply()]);

// The home can stay open overnight in an office: the next morning it shows the figures of the new day.
onNewDay(refreshInstitute);
