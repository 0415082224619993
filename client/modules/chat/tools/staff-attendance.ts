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
import { say, texts } from '../../../kit/messages.ts';
import { createPeopleSheet, type SheetRow } from '../../../kit/people-sheet.ts';
import { go, isOnTop, type Screen } from '../../../kit/screens.ts';
import { tabBar } from '../../../kit/tabs.ts';
import type { Group } from '../state.ts';
import { createMonthChoice, draftOf, leaveSheet, marksOf, newestOf, renewOvernight, server, taken } from './sheets.ts';

type Tab = 'Take Attendance' | 'In/Out' | 'Summary';
const state = store({
  group: undefined as Group | undefined,
  name: '',
  loaded: undefined as StaffSheet | undefined,
  /** On which it was loaded. */
  day: '',
  taken: false,
  tab: 'Take Attendance' as Tab,
  report: [] as StaffReport,
});
const sheet = createPeopleSheet({ first: 'FH', second: 'SH', late: 'L' }, ['first', 'second']);
type Row = SheetRow<'first' | 'second' | 'late'>;
const months = createMonthChoice();

const halves = ['first', 'second'] as const;
const checksIn = () => !!state.loaded?.checksIn;
const letterToday = (days: string | null, { sessions: [session] }: StaffSheet) => {
  const letter = letterOn(days, schoolDay(), session!.starts, 'sheet');
  return letter === 'Z' ? 'A' : letter;
};

function rowOf({ id, name, days }: StaffSheet['people'][number], loaded: StaffSheet): Row {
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
/** With the taps that are not saved. */
function fill(loaded: StaffSheet) {
  sheet.fill(
    loaded.people.map(row => rowOf(row, loaded)),
    draftOf(state.group!),
  );
  Object.assign(state, { loaded, day: schoolDay() });
}
function show(loaded: StaffSheet) {
  fill(loaded);
  months.fill(loaded.sessions[0]!);
  const isTaken = loaded.people.some(({ days }) => letterToday(days, loaded) in staffLetters);
  Object.assign(state, { taken: isTaken, tab: 'Take Attendance' });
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

const asked = (group: Group) => ({ group: group.key, branch: group.branch, type: group.type });
const askSheet = () => server.staffSheet(asked(state.group!));
renewOvernight(() => (state.loaded && isOnTop(screen) ? state.day : ''), askSheet, show);
async function save() {
  const { group, day, loaded: opened } = state;
  if (!opened || !sheet.state.rows?.length) return say('No data to save');
  const loaded = await newestOf(day, askSheet, show);
  if (!loaded) return;
  if (loaded !== opened) fill(loaded);
  // Of whom nothing was tapped, the recorded times speak; without any, the sheet is taken as it is on view.
  const tapped = sheet.changed();
  const isSaved = (row: Row, { days }: StaffSheet['people'][number]) =>
    tapped.includes(row) || !(checksIn() || letterToday(days, loaded) in staffLetters);
  const all = sheet.state.rows;
  const before = loaded.people.filter((sent, at) => isSaved(all[at]!, sent));
  const rows = all.filter((_, at) => before.includes(loaded.people[at]!));
  const people = (list: string) => (state.taken ? [] : rows.filter(row => listOf(row) === list).map(({ id }) => id));
  const call = server.saveStaffSheet({
    ...marksOf(before, rows.map(codeOf), loaded.sessions[0]!.starts, 'sheet'),
    session: loaded.sessions[0]!.session,
    type: group!.type,
    absent: people('absent'),
    present: people('present'),
    late: people('late'),
    first: people('first'),
    second: people('second'),
    notices: rows.flatMap((row, at) => noticesOf(row, rowOf(before[at]!, loaded).locked)),
    notify: state.taken ? 'N' : 'Y',
  });
  if (!(await ask(call, { done: texts.saved }))) return;
  sheet.settle(all);
  await takeStaffAttendance(group!, 'Staff');
}

async function choose(tab: Tab) {
  if (tab !== 'Take Attendance') {
    const { session, starts, ends } = state.loaded!.sessions[0]!;
    const reply = await ask(server.staffReport({ kind: tab === 'In/Out' ? '1' : '2', session }), { cover: true });
    if (!reply) return;
    state.report = reply.rows;
    months.fill({ starts, ends });
  }
  state.tab = tab;
}
const time = (text: string | null | undefined) => (text === '00:00' ? '' : text);
const timesOf = ({ id }: Row) => state.report.find(({ one }) => one === id);
const figuresOf = ({ id }: Row) => months.figures(state.report.find(({ three }) => three === id)?.two);
const reports = {
  'In/Out': { In: (row: Row) => time(timesOf(row)?.two), Out: (row: Row) => time(timesOf(row)?.three) },
  Summary: { Abs: (row: Row) => figuresOf(row)?.absent, Lt: (row: Row) => figuresOf(row)?.late },
};

const screen: Screen = {
  title: () => `Att (${state.name})`,
  full: true,
  alone: true,
  purpose: () => (state.tab === 'Take Attendance' ? 'First half, second half, late: tap what differs' : undefined),
  // Who only reads a report saves nothing: today's boxes are out of sight there.
  actions: () => (state.tab === 'Take Attendance' ? [{ label: 'Save', run: save }] : []),
  leave: leaveSheet(sheet),
  view() {
    const { tab } = state;
    const tabs: Tab[] = checksIn() ? ['Take Attendance', 'In/Out', 'Summary'] : ['Take Attendance', 'Summary'];
    return html`${tabBar(tabs, tab, choose)}
      ${tab === 'Summary' ? months.view() : ''}
      ${sheet.view({
        notice: state.taken && !checksIn() ? taken : undefined,
        ...(tab === 'Take Attendance' ? {} : { figures: reports[tab] }),
      })}`;
  },
};

export async function takeStaffAttendance(group: Group, name: string) {
  const reply = await ask(server.staffSheet(asked(group)), { cover: true });
  if (!reply) return;
  Object.assign(state, { group, name });
  show(reply);
  if (!isOnTop(screen)) go(screen);
}
