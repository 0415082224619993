/**
 * The sheet for today's attendance of the staff, with a box for each half of the day, and reports of earlier days. In a
 * branch where colleagues check in, the box of a half without a recorded time is locked. The first tap unlocks it. Once
 * the sheet is saved, the colleague is told who has marked this half.
 */
import { html } from 'lit-html';
import { letterOn, staffLetters } from '../../../../contract/days.ts';
import { readReport, type StaffReport, type StaffSheet, toNotice } from '../../../../contract/services/attendance.ts';
import { ask } from '../../../kit/ask.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { texts } from '../../../kit/messages.ts';
import { createPeopleSheet, type SheetRow } from '../../../kit/people-sheet.ts';
import { go, isOnTop, type Screen } from '../../../kit/screens.ts';
import { tabBar } from '../../../kit/tabs.ts';
import type { Group } from '../state.ts';
import {
  alreadyTaken,
  attendanceParameters,
  createMonthChoice,
  createTodaysSheet,
  server,
  sheetParameters,
} from './sheets.ts';

type Tab = 'Take Attendance' | 'In/Out' | 'Summary';
type Row = SheetRow<'first' | 'second' | 'late'>;
type Person = StaffSheet['people'][number];

const halves = ['first', 'second'] as const;
/** The sheet is sent with the running session first. The previous one follows, for the summary. */
const runningSession = ({ sessions }: StaffSheet) => sessions[0]!;
/** Today's letter in a colleague's attendance text. `contract/days.ts` explains the letters. */
const letterToday = (days: string | null, loaded: StaffSheet) => {
  const letter = letterOn(days, schoolDay(), runningSession(loaded).starts, 'sheet');
  // "Z" is a day that is not counted. The sheet shows it as absent.
  return letter === 'Z' ? 'A' : letter;
};

/** Whether today's attendance of a colleague is taken. */
const isMarked = ({ days }: Person, loaded: StaffSheet) => letterToday(days, loaded) in staffLetters;

function rowOf({ id, name, days }: Person, loaded: StaffSheet): Row {
  const times = loaded.times.find(one => one.id === id);
  // The check-in counts for the first half of the day, and the check-out for the second.
  const timeOfHalf = { first: times?.came, second: times?.left };
  const halvesWithTime = halves.filter(half => timeOfHalf[half]);
  const halvesWithoutTime = halves.filter(half => !timeOfHalf[half]);
  // Until today's attendance is taken, the colleague counts as present. Where colleagues check in, the times decide.
  const boxesBeforeTaken = loaded.checksIn ? halvesWithTime : halves;
  const boxes = staffLetters[letterToday(days, loaded)] ?? boxesBeforeTaken;
  return {
    id,
    name,
    ticks: Object.fromEntries(boxes.map(box => [box, true])),
    locked: loaded.checksIn ? halvesWithoutTime : [],
  };
}
/** The letter that stands for the ticked boxes. */
function letterOfTicks({ ticks }: Row) {
  const ticked = (['first', 'second', 'late'] as const).filter(box => ticks[box]);
  const letters = Object.keys(staffLetters);
  const letter = letters.find(one => staffLetters[one]!.join() === ticked.join());
  // Only "late" alone has no letter. The colleague then gets "P": late, and there for the whole day.
  return letter ?? 'P';
}
/**
 * A save also sends the ids of the staff in five lists, such as `absent`. Returns the name of the list for a colleague.
 * When only "late" is ticked, this is `present`.
 */
function listNameOf({ ticks: { first, second, late } }: Row) {
  if (late) return first || second ? 'late' : 'present';
  if (first) return second ? 'present' : 'first';
  return second ? 'second' : 'absent';
}
/** The notices for the halves that were unlocked by a tap. `lockedAtFirst` are the halves that were locked before. */
const noticesOf = (row: Row, lockedAtFirst: Row['locked']) =>
  halves
    .filter(half => lockedAtFirst?.includes(half) && !row.locked?.includes(half))
    .map(half => toNotice(row.id, half, letterOfTicks(row)));

/** Some servers send "00:00" when no time is recorded. */
const timeText = (time: string | null | undefined) => (time === '00:00' ? '' : time);

function createScreen(group: Group) {
  const state = store({
    tab: 'Take Attendance' as Tab,
    /** The reply for the tab "In/Out": when colleagues came and left today. */
    times: [] as readonly StaffReport[],
    /** The replies for the tab "Summary": the attendance texts of all colleagues, by the session's id. */
    days: {} as Record<string, readonly StaffReport[]>,
  });
  // A half without a tick reads "A", absent.
  const sheet = createPeopleSheet({ first: 'FH', second: 'SH', late: 'L' }, halves);
  const months = createMonthChoice<StaffSheet['sessions'][number]>();
  const today = createTodaysSheet<Person, StaffSheet, Row>({
    group,
    sheet,
    rowOf,
    isMarked,
    load: () => server.staffSheet(sheetParameters(group)),
    // Where colleagues check in, a save changes only the rows that were tapped: the recorded times say the rest.
    // In other branches a save also includes everybody who has no letter for today yet.
    isSettled: (person, loaded) => loaded.checksIn || isMarked(person, loaded),
    afterShowing(loaded) {
      months.fill(loaded.sessions);
      state.tab = 'Take Attendance';
    },
    isOnView: () => isOnTop(screen),
  });
  const checksIn = () => !!today.state.loaded?.checksIn;

  async function save() {
    const prepared = await today.prepareSave();
    if (!prepared) return;
    const { loaded, people, rows, markSaved } = prepared;
    const { taken } = today.state;
    const { session, starts } = runningSession(loaded);
    // Only the first save of a day has these lists. Later saves are corrections, and send them empty.
    const idsIn = (listName: string) =>
      taken ? [] : rows.filter(row => listNameOf(row) === listName).map(({ id }) => id);
    const call = server.saveStaffSheet({
      ...attendanceParameters(people, rows.map(letterOfTicks), starts, 'sheet'),
      session,
      type: group.type,
      absent: idsIn('absent'),
      present: idsIn('present'),
      late: idsIn('late'),
      first: idsIn('first'),
      second: idsIn('second'),
      notices: rows.flatMap((row, index) => noticesOf(row, rowOf(people[index]!, loaded).locked)),
      notify: !taken,
    });
    if (!(await ask(call, { successText: texts.saved }))) return;
    markSaved();
    const saved = await ask(server.staffSheet(sheetParameters(group)), { coversPage: true });
    if (saved) today.show(saved);
  }

  /** Loads when colleagues came and left today. Returns false when the call has failed. */
  async function loadTimes() {
    const { session } = runningSession(today.state.loaded!);
    const reply = await ask(server.staffReport({ kind: 'times', session }), { coversPage: true });
    if (reply) state.times = readReport.times(reply.rows);
    return !!reply;
  }
  /** Loads the attendance of all sessions. Returns false when a call has failed. */
  async function loadDays() {
    const { sessions } = today.state.loaded!;
    const days: typeof state.days = {};
    for (const { session } of sessions) {
      const reply = await ask(server.staffReport({ kind: 'days', session }), { coversPage: true });
      if (!reply) return false;
      days[session] = readReport.days(reply.rows);
    }
    state.days = days;
    months.fill(sessions);
    return true;
  }
  async function choose(tab: Tab) {
    if (tab === 'In/Out' && !(await loadTimes())) return;
    if (tab === 'Summary' && !(await loadDays())) return;
    state.tab = tab;
  }
  const timesOf = ({ id }: Row) => state.times.find(({ account }) => account === id);
  /** How often the colleague was absent or late in the chosen month. */
  const figuresOf = ({ id }: Row) =>
    months.figures(({ session }) => state.days[session]?.find(({ account }) => account === id)?.days);
  /** The columns that the two reports show in place of the boxes, by their heading. */
  const reportColumns = {
    'In/Out': { In: (row: Row) => timeText(timesOf(row)?.came), Out: (row: Row) => timeText(timesOf(row)?.left) },
    Summary: { Abs: (row: Row) => figuresOf(row)?.absent, Lt: (row: Row) => figuresOf(row)?.late },
  };

  const screen: Screen = {
    title: `Att (${group.name})`,
    hidesMenu: true,
    needsWholeWidth: true,
    purpose: () => (state.tab === 'Take Attendance' ? 'First half, second half, late: tap what differs' : undefined),
    // The reports hide today's boxes, so there is nothing to save.
    actions: () => (state.tab === 'Take Attendance' ? [{ label: 'Save', run: save }] : []),
    mayLeave: today.mayLeave,
    afterLeaving: today.afterLeaving,
    view() {
      const { tab } = state;
      const tabs: Tab[] = checksIn() ? ['Take Attendance', 'In/Out', 'Summary'] : ['Take Attendance', 'Summary'];
      return html`${tabBar(tabs, tab, choose)}
        ${tab === 'Summary' ? months.view() : ''}
        ${sheet.view({
          // Where colleagues check in, a day can have letters although nobody has taken the attendance.
          notice: today.state.taken && !checksIn() ? alreadyTaken : undefined,
          textColumns: tab === 'Take Attendance' ? undefined : reportColumns[tab],
        })}`;
    },
  };
  return { screen, show: today.show };
}

export async function takeStaffAttendance(group: Group) {
  const reply = await ask(server.staffSheet(sheetParameters(group)), { coversPage: true });
  if (!reply) return;
  const { screen, show } = createScreen(group);
  show(reply);
  go(screen);
}
