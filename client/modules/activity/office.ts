/**
 * What the server knows of this account's office: rights, counters, academic sessions, dues and timetable. The last
 * answer is kept on the device, so that the home is complete at once and without a connection.
 */
import type { Reply } from '../../../contract/service.ts';
import { coachingHome, schoolHome } from '../../../contract/services/office.ts';
import { kept } from '../../device/kept.ts';
import { serviceOf } from '../../frame/server.ts';
import { account, isSchool } from '../../frame/session.ts';
import { newest } from '../../kit/ask.ts';
import { rows, sql } from '../../kit/cache.ts';
import { today } from '../../kit/dates.ts';
import { store } from '../../kit/draw.ts';
import { refresher } from '../../kit/refresh.ts';

type SchoolReply = Reply<(typeof schoolHome)['methods']['getSlots']['reply']>;
type CoachingReply = Reply<(typeof coachingHome)['methods']['getSlots']['reply']>;
type HomeReply = SchoolReply | CoachingReply;
export type Counter = keyof SchoolReply['maxList'][number];

export const office = store({
  loading: false,
  role: account.role,
  access: account.accesslist,
  counters: undefined as SchoolReply['maxList'][number] | undefined,
  sessions: [] as SchoolReply['subLst'],
  /** The academic session that the administration works in, and whose figures these are. */
  session: undefined as SchoolReply['subLst'][number] | undefined,
  /** What a student can pay for beside the fee. */
  payable: [] as SchoolReply['schRes'],
  /** The day of the timetable on view and its lessons; the week of its day buttons begins on `from`. */
  day: '',
  slots: [] as CoachingReply['schRes'],
  week: { from: '', weekday: 0 },
});

/** Whether this account has a right: "everyone", "student", or a token of the access string. */
export function may(right: string) {
  if (right === 'everyone') return true;
  if (right === 'student' || office.role === 'S') return right === 'student' && office.role === 'S';
  return office.role === 'A' || (office.access ?? '').split(/[@,]/).includes(right);
}

const school = serviceOf(schoolHome);
const coaching = serviceOf(coachingHome);

const runningSession = ({ subLst }: SchoolReply) => subLst.find(({ current }) => current === '1') ?? subLst[0];
function takeSchool(reply: SchoolReply, session?: string) {
  const { role, sa, access, maxList, subLst, schRes } = reply;
  // The shell keeps a student who is held back for dues on this page.
  kept.set('astu', sa ?? 'Y');
  Object.assign(office, {
    role,
    access,
    counters: maxList[0],
    sessions: subLst,
    session: subLst.find(({ id }) => id === session) ?? runningSession(reply),
    payable: schRes,
  });
}
const takeSlots = ({ schRes }: CoachingReply, day: string) => Object.assign(office, { slots: schRes, day });
function takeCoaching(reply: CoachingReply, day: string) {
  takeSlots(reply, day);
  Object.assign(office, {
    access: reply.access,
    counters: reply.maxList[0],
    week: { from: day, weekday: Number(reply.xl) },
  });
}

function take(reply: HomeReply, day: string, session?: string) {
  if ('subLst' in reply) takeSchool(reply, session);
  else takeCoaching(reply, day);
}

/** The server's own answer is newer than the kept one, whichever comes first. */
let answered = false;
/** What the device keeps of the last answer: the reply as it came, and its day. */
async function takeKept() {
  await sql([{ sql: 'CREATE TABLE IF NOT EXISTS Home(account char(30) primary key, day char(10), reply text)' }]);
  const [found] = await rows<{ day: string; reply: string }>(
    'SELECT day, reply FROM Home WHERE account = ?',
    account.accountid,
  );
  if (found && !answered) take(JSON.parse(found.reply), found.day);
}
const keep = (reply: HomeReply, day: string) =>
  sql([
    {
      sql: 'INSERT OR REPLACE INTO Home(account, day, reply) VALUES(?, ?, ?)',
      values: [account.accountid, day, JSON.stringify(reply)],
    },
  ]);

/** Asks anew, for today: for the academic session on view, which stays until the person picks another. */
export async function loadOffice(session = answered ? office.session?.id : undefined) {
  office.loading = true;
  const day = today();
  const reply = await newest<HomeReply>('home', () =>
    isSchool
      ? school.getSlots({ day, session: `${session ?? 'null'}@@${account.sid ?? ''}` })
      : coaching.getSlots({ day, session: 'null' }),
  );
  office.loading = false;
  if (!reply) return undefined;
  answered = true;
  take(reply, day, session);
  // The next start shows the running session again.
  if (!('subLst' in reply) || office.session?.id === runningSession(reply)?.id) await keep(reply, day);
  return false;
}
/** Another day of the timetable. Its week stays, and so do the figures, which are today's. */
export async function loadDay(day: string) {
  const reply = await newest('day', () => coaching.getSlots({ day, session: 'null' }));
  if (reply) takeSlots(reply, day);
}

export const startOffice = () => Promise.all([refresher(() => loadOffice(), { always: true })(), takeKept()]);
