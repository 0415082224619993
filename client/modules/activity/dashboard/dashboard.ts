/**
 * The tiles at the top of the home: the account's attendance, the calendar and the fee. Each reply of the server is
 * stored on the device. The tiles are drawn from this stored data, so they can be read without a connection.
 */
import { html, type TemplateResult } from 'lit-html';
import { absencesIn, lastAbsence, letterOn, monthsBetween, presencePercentage } from '../../../../contract/days.ts';
import { recordFromWire, recordToWire } from '../../../../contract/replies.ts';
import {
  type CalendarEntry,
  type DashboardSummary,
  entryType,
  feedService,
  feeType,
  onlinePayment,
} from '../../../../contract/services/feed.ts';
import {
  attendance as attendanceTable,
  calendar as calendarTable,
  fees as feeTable,
} from '../../../../contract/tables.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account, isAdmin, isSchool, isStudent } from '../../../frame/session.ts';
import { amount } from '../../../kit/amounts.ts';
import { quietly } from '../../../kit/ask.ts';
import { sql } from '../../../kit/cache.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { openViaMenu } from '../../../kit/menu.ts';
import { say } from '../../../kit/messages.ts';
import { onNewDay } from '../../../kit/new-day.ts';
import { createRefresher } from '../../../kit/refresh.ts';
import { ownRows, replaceOwn } from '../cache.ts';
import { showTopFolders, storeTopFolders } from '../drive/open-folder.ts';
import { institute } from '../institute.ts';
import { wayTo } from '../ways.ts';
import { type FeeLine, feeLineTable } from './fee-lines.ts';
import { lessonsTile } from './lessons.ts';
import { attendanceTitle, createMonthView, dayAndMonth, firstShownMonth, monthTitle, tile } from './tiles.ts';

const server = serviceOf(feedService);

/** The account's one row in the device's table "attendance", which has the fee as well. */
type Summary = { [Name in keyof DashboardSummary]: DashboardSummary[Name] | null };
type CalendarRow = Omit<CalendarEntry, 'id'>;
// These columns of the device's tables store a letter for each of our words, as "H" for `holiday`, because other pages
// and earlier versions of the app read them too. The words and letters are written as in the method tables.
const summaryLetters = { payment: `payment:${onlinePayment}` };
const entryLetters = { type: `type:${entryType}` };
const feeLetters = { type: `type:${feeType}` };
const state = store({
  summary: undefined as Summary | undefined,
  calendar: [] as CalendarRow[],
  fees: [] as readonly FeeLine[],
});

/** Shows what is stored on the device. `answered` says whether the server's reply is stored already. */
async function showStored({ answered }: { answered: boolean }) {
  const [[summary], calendar, fees] = await Promise.all([
    ownRows<object>(attendanceTable),
    ownRows<object>(calendarTable, { sql: 'ORDER BY rowid' }),
    ownRows<object>(feeTable, { sql: 'ORDER BY rowid' }),
    showTopFolders({ answered }),
  ]);
  state.summary = summary && recordFromWire<Summary>(summary, summaryLetters);
  state.calendar = calendar.map(row => recordFromWire<CalendarRow>(row, entryLetters));
  state.fees = fees.map(row => recordFromWire<FeeLine>(row, feeLetters));
}

async function load() {
  const reply = await quietly(server.dashboard, { part: 'all' });
  if (!reply) return undefined;
  const { calendar, folders, fees, polls } = reply;
  const { attendance, starts, ends, payment, owed, owedKey } = reply.summary;
  const summaryRow = recordToWire({ attendance, starts, ends, payment, owed, owedKey }, summaryLetters);
  // The device's table repeats the outstanding fee in each row.
  const feeRows = (fees ?? []).map(({ name, day, amount, type }) =>
    recordToWire({ name, day, amount, type, owed: owed ?? '0' }, feeLetters),
  );
  const calendarRows = calendar?.map(({ id, name, starts, ends, type }) =>
    recordToWire({ id, name, starts, ends, type }, entryLetters),
  );
  // Without a calendar or folders in the reply, the stored ones stay. `fees` is null for staff, who have none.
  await sql([
    ...(calendarRows ? replaceOwn(calendarTable, calendarRows) : []),
    ...(folders ? storeTopFolders(folders) : []),
    ...replaceOwn(feeTable, feeRows),
    ...replaceOwn(attendanceTable, [summaryRow]),
  ]);
  await showStored({ answered: true });
  const [poll] = polls;
  if (poll && !poll.answered) (await import('../polls/polls.ts')).offerPoll(poll);
  // With false `createRefresher` knows that there is nothing more to fetch.
  return false;
}
const refresh = createRefresher(load, { alsoWhenHidden: true });
// The server sends the attendance only up to the end of the present month or session.
onNewDay(refresh);

/** Shows what is stored on the device, then the server's reply. */
export async function refreshDashboard() {
  if (!state.summary) await showStored({ answered: false });
  await refresh();
}

/** The text for the letter that today has in a student's attendance. The letters are listed in `contract/days.ts`. */
const todayTexts: Partial<Record<string, string>> = { P: 'Present today', L: 'Late today', A: 'Absent today' };
/** Whether the calendar has a holiday today, and no working day that replaces it. */
function isHolidayToday() {
  const today = schoolDay();
  const types = state.calendar.filter(({ starts, ends }) => starts <= today && today <= ends).map(({ type }) => type);
  return types.includes('holiday') && !types.includes('workingDay');
}
const attendanceMonthView = createMonthView();
function attendanceTile({ attendance: storedAttendance, starts, ends }: Summary) {
  // An institute without an academic session has no attendance yet.
  if (!starts || !ends) return undefined;
  const attendance = storedAttendance ?? '';
  if (!isSchool) return lessonsTile(attendance, starts, ends);
  const lastMissedDay = lastAbsence(attendance, starts, schoolDay());
  const percent = presencePercentage(attendance, account.role);
  const absences = (month: string) => {
    const missedDays = absencesIn(attendance, starts, month);
    return missedDays.length
      ? html`<ul class="days" aria-label="Absent on">${missedDays.map(day => html`<li>${day}</li>`)}</ul>`
      : html`<p class="none">No Absent</p>`;
  };
  const months = monthsBetween(starts, ends).map(key => ({ key, title: monthTitle(key), view: () => absences(key) }));
  const notTaken = isHolidayToday() ? 'Holiday today' : 'Not taken yet today';
  const todayText = todayTexts[letterOn(attendance, schoolDay(), starts)] ?? notTaken;
  return tile({
    name: 'Attendance',
    icon: 'present',
    title: attendanceTitle(lastMissedDay),
    about: isStudent ? todayText : undefined,
    note: percent && `${percent} %`,
    details: () => attendanceMonthView(months, firstShownMonth(ends)),
  });
}

const typeNames = { holiday: 'Holiday', workingDay: 'Working', event: 'Event' } as const;
const calendarMonthView = createMonthView();
function calendarTile(entries: readonly CalendarRow[]) {
  const nextEntry = entries.find(({ starts }) => starts >= schoolDay());
  /** The months that have entries, as "2026-07". */
  const months = [...new Set(entries.map(({ starts }) => starts.slice(0, 7)))];
  const tableOf = (month: string) => html`<table>
    <thead><tr>${['Name', 'From', 'To', 'Type'].map(head => html`<th scope="col">${head}</th>`)}</tr></thead>
    <tbody>${entries
      .filter(({ starts }) => starts.startsWith(month))
      .map(
        ({ name, starts, ends, type }) =>
          html`<tr><td>${name}</td><td>${dayAndMonth(starts)}</td><td>${dayAndMonth(ends)}</td><td>${typeNames[type]}</td></tr>`,
      )}</tbody></table>`;
  return tile({
    name: 'Calendar',
    icon: 'calendar',
    title: nextEntry ? `${nextEntry.name} on ${dayAndMonth(nextEntry.starts)}` : 'No upcoming event',
    note: nextEntry && typeNames[nextEntry.type],
    details: () =>
      calendarMonthView(
        months.map(month => ({ key: month, title: monthTitle(month), view: () => tableOf(month) })),
        // The current month is shown first, or the next one that has entries. If there is none, the calendar's first
        // month is shown.
        months.find(month => month >= schoolDay().slice(0, 7)) ?? '',
      ),
  });
}

/** Something that a student can pay for beside the fee, such as a trip. */
type Activity = (typeof institute.payables)[number];
/** Starts an online payment: for an activity or, without one, for the outstanding fee. `key` names what is paid for. */
async function payOnline(key: string | null, activity?: Activity) {
  const { payment, owed } = state.summary!;
  if (payment !== 'active') return say('Online payment is not activated');
  const isOwed = !!activity || Number(owed) > 0;
  if (!isOwed || !key) return say('You have no outstanding fees', 'note');
  await (await import('../fees/payment.ts')).pay(key, activity);
}
function feeTile({ owed, owedKey }: Summary) {
  const receipts = isSchool && wayTo('receipts');
  return tile({
    name: 'Fee',
    icon: 'money',
    title: `Fee : ${amount(owed ?? '0')}`,
    actions: [
      { label: 'Pay Now', main: Number(owed) > 0, run: () => payOnline(owedKey) },
      ...(receipts ? [{ label: 'Fee Summary', run: openViaMenu(receipts) }] : []),
    ],
    details: () => feeLineTable(state.fees, owed ?? '0'),
  });
}
/** Teachers look for attendance, homework and marks at the top of the home. This tile leads them to the chat. */
const classWorkTile = () =>
  tile({ name: 'Class', icon: 'people', title: 'Attendance, homework, marks', go: wayTo('classWork') });
const activityTile = (activity: Activity) => {
  // `item` is the activity's id, and `key` the one with which its payment begins.
  const { item, name, about, amount: price, key } = activity;
  return tile({
    name: 'To pay',
    icon: 'ticket',
    key: item,
    title: name,
    actions: [
      {
        label: `Rs. ${amount(price)}`,
        spoken: `Pay Rs. ${amount(price)}, ${name}`,
        run: () => payOnline(key, activity),
      },
    ],
    details: about ? () => html`<p class="about">${about}</p>` : undefined,
  });
};

export function dashboardView(): TemplateResult {
  const { summary, calendar } = state;
  // Staff of a coaching institute have none of these tiles.
  if (!isSchool && !isStudent) return html``;
  /** Draws a tile once its data has loaded. Until then "Loading..." takes its place, so that nothing below it jumps. */
  const onceLoaded = (draw: (summary: Summary) => unknown) =>
    summary ? draw(summary) : tile({ name: '', title: 'Loading...' });
  return html`<div class="tiles">
    ${isStudent || isAdmin ? '' : classWorkTile()}
    ${isAdmin ? '' : onceLoaded(attendanceTile)}
    ${isSchool ? onceLoaded(() => calendarTile(calendar)) : ''}
    ${isStudent ? onceLoaded(feeTile) : ''}
    ${isSchool && isStudent ? institute.payables.map(activityTile) : ''}
  </div>`;
}
