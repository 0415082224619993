/**
 * Today's attendance of the staff in halves, and who was away how often. Where colleagues check in, a half without a
 * check-in is locked: the first tap opens it, and the colleague hears of what is marked there.
 */
import { html } from 'lit-html';
import { letterOn, staffLetters } from '../../../../contract/days.ts';
import type { StaffReport, StaffSheet } from '../../../../contract/services/attendance.ts';
import { ask } from '../../../kit/ask.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { texts } from '../../../kit/messages.ts';
import { createPeopleSheet, type SheetRow } from '../../../kit/people-sheet.ts';
import { go, isOnTop, type Screen } from '../../../kit/screens.ts';
import { tabBar } from '../../../kit/tabs.ts';
import type { Group } from '../state.ts';
import { alreadyTaken, asked, createMonthChoice, createToday, marksOf, server } from './sheets.ts';

type Tab = 'Take Attendance' | 'In/Out' | 'Summary';
type Row = SheetRow<'first' | 'second' | 'late'>;
type Person = StaffSheet['people'][number];

const halves = ['first', 'second'] as const;
const letterToday = (days: string | null, { sessions: [session] }: StaffSheet) => {
  const letter = letterOn(days, schoolDay(), session!.starts, 'sheet');
  return letter === 'Z' ? 'A' : letter;
};

const isMarked = ({ days }: Person, loaded: StaffSheet) => letterToday(days, loaded) in staffLetters;

function rowOf({ id, name, days }: Person, loaded: StaffSheet): Row {
  const times = loaded.times.find(one => one.id === id);
  const missing = halves.filter(half => !(half === 'first' ? times?.came : times?.left));
  // Where colleagues check in, a half is theirs once its time is recorded. What the office marked stays as it is.
  const recorded = loaded.checksIn ? halves.filter(half => !missing.includes(half)) : halves;
  const boxes = staffLetters[letterToday(days, loaded)] ?? recorded;
  return {
    id,
    name,
    ticks: Object.fromEntries(boxes.map(box => [box, true])),
    locked: loaded.checksIn ? missing : [],
  };
}
/** Late alone is a whole day. */
function codeOf({ ticks }: Row) {
  const boxes = (['first', 'second', 'late'] as const).filter(box => ticks[box]);
  const found = Object.entries(staffLetters).find(([, own]) => own.join() === boxes.join());
  return found?.[0] ?? 'P';
}
/** In which list a save names somebody. */
function listOf({ ticks: { first, second, late } }: Row) {
  if (late) return first || second ? 'late' : 'present';
  if (first && second) return 'present';
  return first ? 'first' : second ? 'second' : 'absent';
}
/** The halves that were opened by hand, as "57:fhf:fh". */
const noticesOf = (row: Row, locked: Row['locked']) =>
  halves
    .filter(half => locked?.includes(half) && !row.locked?.includes(half))
    .map(half => (half === 'first' ? ':fh' : ':sh'))
    .map(half => row.id + half + codeOf(row) + half);

const time = (text: string | null | undefined) => (text === '00:00' ? '' : text);

/** Made for this group. */
function createScreen(group: Group) {
  const state = store({
    tab: 'Take Attendance' as Tab,
    /** By the session that they are of. */
    reports: {} as Record<string, StaffReport>,
  });
  const sheet = createPeopleSheet({ first: 'FH', second: 'SH', late: 'L' }, ['first', 'second']);
  const months = createMonthChoice<StaffSheet['sessions'][number]>();
  const today = createToday<Person, StaffSheet, Row>({
    group,
    sheet,
    rowOf,
    isMarked,
    load: () => server.staffSheet(asked(group)),
    // Of whom nothing was tapped, the recorded times speak; without any, the sheet is taken as it is on view.
    isSettled: (person, loaded) => loaded.checksIn || isMarked(person, loaded),
    shown(loaded) {
      months.fill(loaded.sessions);
      state.tab = 'Take Attendance';
    },
    isOnView: () => isOnTop(screen),
  });
  const checksIn = () => !!today.state.loaded?.checksIn;

  async function save() {
    const marked = await today.toSave();
    if (!marked) return;
    const { loaded, people, rows, settle } = marked;
    const { taken } = today.state;
    const { session, starts } = loaded.sessions[0]!;
    const ids = (list: string) => (taken ? [] : rows.filter(row => listOf(row) === list).map(({ id }) => id));
    const call = server.saveStaffSheet({
      ...marksOf(people, rows.map(codeOf), starts, 'sheet'),
      session,
      type: group.type,
      absent: ids('absent'),
      present: ids('present'),
      late: ids('late'),
      first: ids('first'),
      second: ids('second'),
      notices: rows.flatMap((row, at) => noticesOf(row, rowOf(people[at]!, loaded).locked)),
      notify: !taken,
    });
    if (!(await ask(call, { done: texts.saved }))) return;
    settle();
    const saved = await ask(server.staffSheet(asked(group)), { cover: true });
    if (saved) today.show(saved);
  }

  async function choose(tab: Tab) {
    if (tab !== 'Take Attendance') {
      const { sessions } = today.state.loaded!;
      const kind = tab === 'In/Out' ? '1' : '2';
      const reports: typeof state.reports = {};
      for (const { session } of tab === 'In/Out' ? sessions.slice(0, 1) : sessions) {
        const reply = await ask(server.staffReport({ kind, session }), { cover: true });
        if (!reply) return;
        reports[session] = reply.rows;
      }
      state.reports = reports;
      months.fill(sessions);
    }
    state.tab = tab;
  }
  const timesOf = ({ id }: Row) => Object.values(state.reports)[0]?.find(({ one }) => one === id);
  const figuresOf = ({ id }: Row) =>
    months.figures(({ session }) => state.reports[session]?.find(({ three }) => three === id)?.two);
  const reports = {
    'In/Out': { In: (row: Row) => time(timesOf(row)?.two), Out: (row: Row) => time(timesOf(row)?.three) },
    Summary: { Abs: (row: Row) => figuresOf(row)?.absent, Lt: (row: Row) => figuresOf(row)?.late },
  };

  const screen: Screen = {
    title: `Att (${group.name})`,
    full: true,
    alone: true,
    purpose: () => (state.tab === 'Take Attendance' ? 'First half, second half, late: tap what differs' : undefined),
    // Who only reads a report saves nothing: today's boxes are out of sight there.
    actions: () => (state.tab === 'Take Attendance' ? [{ label: 'Save', run: save }] : []),
    mayLeave: today.leave,
    afterLeaving: today.left,
    view() {
      const { tab } = state;
      const tabs: Tab[] = checksIn() ? ['Take Attendance', 'In/Out', 'Summary'] : ['Take Attendance', 'Summary'];
      return html`${tabBar(tabs, tab, choose)}
        ${tab === 'Summary' ? months.view() : ''}
        ${sheet.view({
          notice: today.state.taken && !checksIn() ? alreadyTaken : undefined,
          ...(tab === 'Take Attendance' ? {} : { figures: reports[tab] }),
        })}`;
    },
  };
  return { screen, show: today.show };
}

export async function takeStaffAttendance(group: Group) {
  const reply = await ask(server.staffSheet(asked(group)), { cover: true });
  if (!reply) return;
  const { screen, show } = createScreen(group);
  show(reply);
  go(screen);
}
