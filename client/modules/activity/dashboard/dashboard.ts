/**
 * What an account sees of itself at the top of its home: absences, the institute's calendar, the fee. The server's
 * answer replaces what the device keeps, and the tiles are drawn from there, with or without a connection.
 */
import { html, type TemplateResult } from 'lit-html';
import { absencesIn, indexOn, lastAbsence, monthsBetween, presence } from '../../../../contract/days.ts';
import { feedService } from '../../../../contract/services/feed.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account, isAdmin, isSchool, isStudent } from '../../../frame/session.ts';
import { amount } from '../../../kit/amounts.ts';
import { quietly } from '../../../kit/ask.ts';
import { sql } from '../../../kit/cache.ts';
import { dateText, schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { say } from '../../../kit/messages.ts';
import { refresher } from '../../../kit/refresh.ts';
import { ownRows, replaceOwn } from '../cache.ts';
import { keepFolders, showDrive } from '../drive/open-folder.ts';
import { institute } from '../institute.ts';
import { createMonths, tile } from './tiles.ts';

const server = serviceOf(feedService);

interface AttendanceRow {
  att: string | null;
  sdt: string | null;
  edt: string | null;
  /** Online payment: "A" active, "I" not activated. */
  astat: string | null;
  /** The outstanding fee, and the form in which a payment names it. */
  bal: string | null;
  xbal: string | null;
}
interface CalendarRow {
  name: string;
  sdt: string;
  edt: string;
  type: string;
}
const state = store({
  attendance: undefined as AttendanceRow | undefined,
  calendar: [] as CalendarRow[],
});

async function show(answered: boolean) {
  const [[attendance], calendar] = await Promise.all([
    ownRows<AttendanceRow>('Attendance'),
    ownRows<CalendarRow>('Calendar', { sql: 'ORDER BY id' }),
    showDrive(answered),
  ]);
  Object.assign(state, { attendance, calendar });
}

async function load() {
  const reply = await quietly(() => server.dashboard({ part: 'D' }));
  if (!reply) return undefined;
  const { calendar, folders, fees, state, polls } = reply;
  const { days, starts, ends, payment, owed, sum } = state;
  await sql([
    ...(calendar
      ? replaceOwn(
          'Calendar',
          calendar.map(({ id, name, starts, ends, type }) => ({
            holid: id,
            name,
            sdt: starts,
            edt: ends,
            type,
          })),
        )
      : []),
    ...(folders ? keepFolders(folders) : []),
    ...replaceOwn(
      'Unbilled',
      (fees ?? []).map(({ name, day, amount, type }) => ({
        name,
        dt: day,
        amt: amount,
        ttype: type,
        bal: owed ?? '0',
      })),
    ),
    ...replaceOwn('Attendance', [{ att: days, sdt: starts, edt: ends, astat: payment, bal: owed, xbal: sum }]),
  ]);
  await show(true);
  const [poll] = polls;
  if (poll?.answered === '0') (await import('../polls/polls.ts')).offerPoll(poll);
  return false;
}
const refresh = refresher(load, { always: true });

/** Shows what the device has, then what the server says. */
export async function refreshDashboard() {
  if (!state.attendance) await show(false);
  await refresh();
}

/** "05 Mar" of a text that ends in "MM-DD". */
const dayAndMonth = (date: string) => dateText(`2000-${date.slice(-5)}`, 'dd Mmm');
const monthTitle = (key: string) => dateText(`${key}-01`, 'Mmm - yyyy');

const todays: Partial<Record<string, string>> = { P: 'Present today', L: 'Late today', A: 'Absent today' };
const attendanceMonths = createMonths();
function attendanceTile({ att, sdt, edt }: AttendanceRow) {
  if (!sdt || !edt) return undefined;
  const days = att ?? '';
  const last = lastAbsence(days, sdt, schoolDay());
  const share = presence(days, account.role);
  const absences = (key: string) => {
    const found = absencesIn(days, sdt, key);
    return found.length
      ? html`<ul class="days" aria-label="Absent on">${found.map(day => html`<li>${day}</li>`)}</ul>`
      : html`<p class="none">No Absent</p>`;
  };
  const months = monthsBetween(sdt, edt).map(key => ({ key, title: monthTitle(key), view: () => absences(key) }));
  return tile({
    name: 'Attendance',
    icon: 'present',
    title: last ? `Last Absent on ${dayAndMonth(last)}` : 'No absents',
    about: isStudent ? (todays[days[indexOn(schoolDay(), sdt)] ?? ''] ?? 'Not taken yet today') : undefined,
    note: share && `${share} %`,
    details: () => attendanceMonths(months, schoolDay().slice(0, 7)),
  });
}

const entryTypes: Record<string, string> = { H: 'Holiday', W: 'Working', E: 'Event' };
const calendarMonths = createMonths();
function calendarTile(entries: readonly CalendarRow[]) {
  const next = entries.find(({ sdt }) => sdt.slice(0, 10) >= schoolDay());
  const day = (date: string) => dayAndMonth(date.slice(0, 10));
  const keys = [...new Set(entries.map(({ sdt }) => sdt.slice(0, 7)))];
  const table = (key: string) => html`<table>
    <thead><tr>${['Name', 'From', 'To', 'Type'].map(head => html`<th scope="col">${head}</th>`)}</tr></thead>
    <tbody>${entries
      .filter(({ sdt }) => sdt.startsWith(key))
      .map(
        ({ name, sdt, edt, type }) =>
          html`<tr><td>${name}</td><td>${day(sdt)}</td><td>${day(edt)}</td><td>${entryTypes[type]}</td></tr>`,
      )}</tbody></table>`;
  return tile({
    name: 'Calendar',
    icon: 'calendar',
    title: next ? `${next.name} on ${day(next.sdt)}` : 'No upcoming event',
    note: next && entryTypes[next.type],
    details: () =>
      calendarMonths(
        keys.map(key => ({ key, title: monthTitle(key), view: () => table(key) })),
        schoolDay().slice(0, 7),
      ),
  });
}

async function payOnline(sum: string | null, activity?: (typeof institute.payable)[number]) {
  const { astat, bal } = state.attendance!;
  if (astat === 'I') return say('Online payment is not activated');
  if (!activity && !(Number(bal) > 0)) return say('You have no outstanding fees', 'note');
  if (astat === 'A' && sum) await (await import('../fees/payment.ts')).pay(sum, activity);
}
const feeTile = ({ bal, xbal }: AttendanceRow) =>
  tile({
    name: 'Fee',
    icon: 'money',
    title: `Fee : ${amount(bal)}`,
    actions: [
      { label: 'Pay Now', main: Number(bal) > 0, run: () => payOnline(xbal) },
      ...(isSchool
        ? [{ label: 'Fee Summary', run: async () => (await import('../fees/receipts.ts')).showOwnReceipts() }]
        : []),
    ],
  });
/** What a student can pay for beside the fee. */
const payableTile = (activity: (typeof institute.payable)[number]) => {
  const { item, name, about, amount: price, sum } = activity;
  return tile({
    name: 'To pay',
    icon: 'ticket',
    key: item,
    title: name,
    actions: [{ label: `Rs. ${amount(price)}`, run: () => payOnline(sum, activity) }],
    details: about ? () => html`<p class="about">${about}</p>` : undefined,
  });
};

export function dashboardView(): TemplateResult {
  const { attendance, calendar } = state;
  if (!isSchool && !isStudent) return html``;
  /** A tile has its place before the first answer. */
  const known = (draw: (attendance: AttendanceRow) => unknown) =>
    attendance ? draw(attendance) : tile({ name: '', title: 'Loading...' });
  return html`<div class="tiles">
    ${isSchool && !isAdmin ? known(attendanceTile) : ''}
    ${isSchool ? known(() => calendarTile(calendar)) : ''}
    ${isStudent ? known(feeTile) : ''}
    ${isSchool && isStudent ? institute.payable.map(payableTile) : ''}
  </div>`;
}
