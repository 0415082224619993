/**
 * The sheet for today's attendance of the staff, with a box for each half of the day, and tabs with reports. In a
 * branch where colleagues check in, the box of a half without a recorded time is locked. The first tap unlocks it. Once
 * the sheet is saved, the colleague is told who has marked this half.
 */
import { html } from 'lit-html';
import { commonCodes } from '../../../../contract/codes.ts';
import { letterOn, staffLetters } from '../../../../contract/days.ts';
import { type StaffSheet, toNotice } from '../../../../contract/services/attendance.ts';
import { ask } from '../../../kit/ask.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { say, texts } from '../../../kit/messages.ts';
import { createPeopleSheet, type SheetRow } from '../../../kit/people-sheet.ts';
import { go, isOnTop, type Screen } from '../../../kit/screens.ts';
import { tabBar } from '../../../kit/tabs.ts';
import type { Group } from '../state.ts';
import {
  alreadyTaken,
  attendanceParameters,
  createTodaysSheet,
  type PreparedSave,
  server,
  sheetParameters,
} from './sheets.ts';
import { createStaffReports } from './staff-reports.ts';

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
const hasCheckedIn = ({ id }: Person, { times }: StaffSheet) => times.some(one => one.id === id);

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
/** The notices for the halves that were unlocked by a tap. */
const noticesOf = (row: Row, lockedAtFirst: Row['locked']) =>
  halves
    .filter(half => lockedAtFirst?.includes(half) && !row.locked?.includes(half))
    .map(half => toNotice(row.id, half, letterOfTicks(row)));

function parametersToSave(
  { loaded, people, rows, untappedRows }: PreparedSave<StaffSheet, Person, Row>,
  { type, isCorrection }: { type: Group['type']; isCorrection: boolean },
) {
  const { session, starts } = runningSession(loaded);
  // Only the first save of a day has these lists. Later saves are corrections, and send them empty.
  const listedRows = isCorrection ? [] : rows;
  const idsIn = (listName: string) => listedRows.filter(row => listNameOf(row) === listName).map(({ id }) => id);
  /** For each row the halves that were locked before anybody tapped. */
  const lockedAtFirst = people.map(person => rowOf(person, loaded).locked);
  return {
    ...attendanceParameters(people, rows.map(letterOfTicks), starts, 'sheet'),
    session,
    type,
    untapped: untappedRows.map(({ id }) => id),
    absent: idsIn('absent'),
    present: idsIn('present'),
    late: idsIn('late'),
    first: idsIn('first'),
    second: idsIn('second'),
    notices: rows.flatMap((row, index) => noticesOf(row, lockedAtFirst[index])),
    notify: !isCorrection,
  };
}

function createScreen(group: Group) {
  const state = store({ tab: 'Take Attendance' as Tab });
  const reports = createStaffReports();
  // The boxes of both halves read "A", absent, while they have no tick.
  const sheet = createPeopleSheet({ first: 'FH', second: 'SH', late: 'L' }, halves);
  const today = createTodaysSheet<Person, StaffSheet, Row>({
    group,
    sheet,
    rowOf,
    isMarked,
    load: () => server.staffSheet(sheetParameters(group)),
    hasCheckedIn,
    afterShowing(loaded) {
      reports.months.fill(loaded.sessions);
      state.tab = 'Take Attendance';
    },
    isOnView: () => isOnTop(screen),
  });
  const checksIn = () => !!today.state.loaded?.checksIn;

  async function save() {
    const prepared = await today.prepareSave();
    if (!prepared) return;
    const parameters = parametersToSave(prepared, { type: group.type, isCorrection: today.state.taken });
    if (!(await ask(server.saveStaffSheet(parameters), { successText: texts.saved }))) return;
    prepared.markSaved();
    const saved = await ask(server.staffSheet(sheetParameters(group)), { coversPage: true });
    if (saved) today.show(saved);
  }
  /** Opens a tab. A report that could not be loaded is not opened. */
  async function choose(tab: Tab) {
    const loaded = today.state.loaded!;
    if (tab === 'In/Out' && !(await reports.loadTimes(runningSession(loaded)))) return;
    if (tab === 'Summary' && !(await reports.loadDays(loaded.sessions))) return;
    state.tab = tab;
  }

  const screen: Screen = {
    title: `Att (${group.name})`,
    hidesMenu: true,
    needsWholeWidth: true,
    subtitle: () => (state.tab === 'Take Attendance' ? 'First half, second half, late: tap what differs' : undefined),
    // The reports hide today's boxes, so there is nothing to save.
    actions: () => (state.tab === 'Take Attendance' ? [{ label: 'Save', run: save }] : []),
    mayLeave: today.mayLeave,
    afterLeaving: today.afterLeaving,
    view() {
      const { tab } = state;
      const tabs: Tab[] = checksIn() ? ['Take Attendance', 'In/Out', 'Summary'] : ['Take Attendance', 'Summary'];
      return html`${tabBar(tabs, tab, choose)}
        ${tab === 'Summary' ? reports.months.view() : ''}
        ${sheet.view({
          // Where colleagues check in, a day can have letters although nobody has taken the attendance.
          notice: today.state.taken && !checksIn() ? alreadyTaken : undefined,
          textColumns: tab === 'Take Attendance' ? undefined : reports.columns[tab],
        })}`;
    },
  };
  return { screen, show: today.show };
}

/**
 * Between two academic sessions nobody takes attendance. But the office may still have to count the absences of the last
 * month, so it gets the summary, and `reason` says why there is nothing else.
 */
async function showSummary({ name }: Group, { people, sessions }: StaffSheet, reason: string) {
  say(reason, 'note');
  const reports = createStaffReports();
  // A school without any session has no attendance yet.
  if (!sessions.length || !(await reports.loadDays(sessions))) return;
  const sheet = createPeopleSheet({});
  sheet.fill(people.map(person => ({ id: person.id, name: person.name, ticks: {} })));
  go({
    title: `Att (${name})`,
    hidesMenu: true,
    needsWholeWidth: true,
    view: () => html`${reports.months.view()}${sheet.view({ textColumns: reports.columns.Summary })}`,
  });
}

export async function takeStaffAttendance(group: Group) {
  const reply = await ask(server.staffSheet(sheetParameters(group)), {
    coversPage: true,
    onErrorCode: {
      // This refusal comes with the records of the sheet.
      [commonCodes.withReason]: refusal => showSummary(group, refusal as unknown as StaffSheet, String(refusal.reason)),
    },
  });
  if (!reply) return;
  const { screen, show } = createScreen(group);
  show(reply);
  go(screen);
}
