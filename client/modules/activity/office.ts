/**
 * What the server knows of this account's office: rights, counters, academic sessions, dues and timetable. The last
 * answer is kept on the device, so that the home is complete at once and without a connection.
 */
import type { Reply } from '../../../contract/service.ts';
import { coachingHome, schoolHome } from '../../../contract/services/office.ts';
import { kept } from '../../device/kept.ts';
import { serviceOf } from '../../frame/server.ts';
import { account, isSchool } from '../../frame/session.ts';
import { ask } from '../../kit/ask.ts';
import { rows, sql } from '../../kit/cache.ts';
import { store } from '../../kit/draw.ts';

type SchoolReply = Reply<(typeof schoolHome)['methods']['getSlots']['reply']>;
type CoachingReply = Reply<(typeof coachingHome)['methods']['getSlots']['reply']>;
export type Counter = keyof SchoolReply['maxList'][number];

export const office = store({
  loading: false,
  role: account.role,
  access: account.accesslist,
  counters: undefined as SchoolReply['maxList'][number] | undefined,
  sessions: [] as SchoolReply['subLst'],
  /** The academic session that the administration works in; it stays until the person picks another. */
  session: undefined as SchoolReply['subLst'][number] | undefined,
  /** Classes that something can be limited to. */
  classes: [] as SchoolReply['subMrk'],
  /** A student's outstanding fee, with the form in which a payment carries it, and what can be paid for beside it. */
  balance: '',
  sealedBalance: '',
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

/** The device's date, "YYYY-MM-DD". */
export function today() {
  const now = new Date();
  return new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString().slice(0, 10);
}

const school = serviceOf(schoolHome);
const coaching = serviceOf(coachingHome);

function takeSchool(reply: SchoolReply) {
  const { role, sa, bal, xbal, access, maxList, subLst, subMrk, schRes } = reply;
  // The shell keeps a student who is held back for dues on this page.
  kept.set('astu', sa ?? 'Y');
  Object.assign(office, {
    role,
    access,
    counters: maxList[0],
    sessions: subLst,
    session: office.session ?? subLst.find(({ current }) => current === '1') ?? subLst[0],
    classes: subMrk,
    balance: bal ?? '',
    sealedBalance: xbal ?? '',
    payable: schRes,
  });
}
function takeCoaching({ access, xl, maxList, schRes }: CoachingReply, day: string, newWeek: boolean) {
  Object.assign(office, { access, counters: maxList[0], slots: schRes, day });
  if (newWeek) office.week = { from: day, weekday: Number(xl) };
}

/** What the device keeps of the last answer: the reply as it came, and its day. */
const keep = (reply: SchoolReply | CoachingReply, day: string) =>
  sql([
    {
      sql: 'INSERT OR REPLACE INTO Home(account, day, reply) VALUES(?, ?, ?)',
      values: [account.accountid, day, JSON.stringify(reply)],
    },
  ]);
/** The server's own answer is newer than the kept one, whichever comes first. */
let answered = false;
async function takeKept() {
  await sql([{ sql: 'CREATE TABLE IF NOT EXISTS Home(account char(30) primary key, day char(10), reply text)' }]);
  const [found] = await rows<{ day: string; reply: string }>(
    'SELECT day, reply FROM Home WHERE account = ?',
    account.accountid,
  );
  if (!found || answered) return;
  const reply = JSON.parse(found.reply);
  if (isSchool) takeSchool(reply);
  else takeCoaching(reply, found.day, true);
}

async function askSchool(day: string) {
  const session = `${office.session?.id ?? 'null'}@@${account.sid ?? ''}`;
  const reply = await ask(school.getSlots({ day, session }));
  if (reply) takeSchool(reply);
  return reply;
}
async function askCoaching(day: string, newWeek: boolean) {
  const reply = await ask(coaching.getSlots({ day, session: 'null' }));
  if (reply) takeCoaching(reply, day, newWeek);
  return reply;
}

/** Asks anew, for today. */
export async function loadOffice() {
  office.loading = true;
  const day = today();
  const reply = await (isSchool ? askSchool(day) : askCoaching(day, true));
  office.loading = false;
  answered ||= Boolean(reply);
  if (reply) await keep(reply, day);
}
/** Another day of the timetable; its week stays. */
export const loadDay = (day: string) => askCoaching(day, false);

export const startOffice = () => Promise.all([loadOffice(), takeKept()]);
