/** A colleague's own attendance: checking in and out at the branch, and the absences of a month. */
import './own-attendance.css';
import { html } from 'lit-html';
import { commonCodes } from '../../../../contract/codes.ts';
import { withLetter } from '../../../../contract/days.ts';
import type { OwnAttendance } from '../../../../contract/services/attendance.ts';
import { distance, findPosition } from '../../../device/position.ts';
import { account } from '../../../frame/session.ts';
import { tell } from '../../../frame/shell.ts';
import { ask } from '../../../kit/ask.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { say, texts } from '../../../kit/messages.ts';
import { go, isOnTop, type Screen } from '../../../kit/screens.ts';
import { createMonthChoice } from './month-choice.ts';
import { server } from './sheets.ts';

const state = store({
  loaded: undefined as OwnAttendance | undefined,
  /** The day on which `loaded` was loaded. */
  day: '',
  /** Says why nobody can check in today, as between two academic sessions. */
  closedText: '',
  /** Whether the phone is finding out where it is. */
  locating: false,
});
const months = createMonthChoice<OwnAttendance['sessions'][number]>();

/** A colleague within 150 metres can always check in, because positions are not more exact than that. */
const nearEnough = 150;
/** Shown when the office has not entered where the staff check in. */
const noPlaceText = 'Please contact admin';

/** Says why the colleague can't check in from here. Returns undefined when checking in is possible. */
async function checkInProblem({ latitude, longitude, range }: OwnAttendance['checkIn'][number]) {
  const here = await findPosition();
  if (!here) return 'Please turn on location';
  const away = distance(here, { latitude: Number.parseFloat(latitude), longitude: Number.parseFloat(longitude) });
  if (Number.isNaN(away)) return noPlaceText;
  return away > nearEnough && away > range ? 'You are not in range' : undefined;
}
type Direction = 'in' | 'out';
async function checkInOrOut(direction: Direction) {
  const { records, checkIn, sessions } = state.loaded!;
  // A colleague without any attendance in the running session has no row yet.
  const row = records[0];
  const rules = checkIn[0]!;
  const session = sessions[0]!;
  state.locating = true;
  // The shell shows its progress bar until `endOperation`.
  tell('startOperation');
  const problem = await checkInProblem(rules).finally(() => {
    state.locating = false;
    tell('endOperation');
  });
  if (problem) return say(problem);
  // The server uses only `direction`. The other values belong to the format of this call.
  const call = server.checkIn({
    starts: rules.starts,
    latest: rules.latest,
    ends: rules.ends,
    session: session.session,
    sessionStarts: session.starts,
    sessionEnds: session.ends,
    // "Q" is the letter of a day on which a colleague has checked in, but not out yet. Schools send attendance in the
    // format "sheet".
    days: withLetter(row?.days, 'Q', schoolDay(), session.starts, 'sheet'),
    record: row?.record,
    id: row?.id ?? account.member,
    came: row?.came,
    left: row?.left,
    direction,
  });
  if (await ask(call, { successText: texts.saved })) await showOwnAttendance();
}

const screen: Screen = {
  title: 'Attendance',
  cssClass: 'own-attendance',
  view() {
    const { locating, loaded, closedText } = state;
    const { records, before, checkIn, sessions } = loaded!;
    const [row] = records;
    const [rowOfLastSession] = before;
    const rules = checkIn[0]!;
    const runningId = sessions[0]!.session;
    const daysOf = ({ session }: { session: string }) => (session === runningId ? row : rowOfLastSession)?.days;
    const figures = months.figures(daysOf);
    const button = (direction: Direction, time: string | null | undefined, isPossible: boolean) =>
      html`<div><button class="main" ?disabled=${!isPossible || locating || !!closedText}
          @click=${() => checkInOrOut(direction)}>${direction.toUpperCase()}</button>
        <b>${time ?? ''}</b></div>`;
    const hoursText = `In until ${rules.latest}, out from ${rules.ends}`;
    return html`
      <section class="card">
        <div class="ways">${button('in', row?.came, !row?.came)}${button('out', row?.left, !!row?.came && !row.left)}</div>
        <p role="status">${locating ? 'Looking where you are ...' : closedText || hoursText}</p>
      </section>
      <section class="card">${months.view()}
        <dl><div><dt>Total Absent</dt><dd>${figures?.absent ?? 0}</dd></div>
          <div><dt>Total Late</dt><dd>${figures?.late ?? 0}</dd></div></dl></section>`;
  },
};

function show(loaded: OwnAttendance, closedText = '') {
  if (!loaded.checkIn.length) return say(closedText || noPlaceText);
  Object.assign(state, { loaded, closedText, day: schoolDay() });
  months.fill(loaded.sessions);
  if (!isOnTop(screen)) go(screen);
}
export async function showOwnAttendance() {
  const loaded = await ask(server.ownAttendance(), {
    coversPage: true,
    // Between two academic sessions, colleagues can still read their absences of the last one. The refusal comes with
    // the records for that.
    onErrorCode: {
      [commonCodes.withReason]: refusal => show(refusal as unknown as OwnAttendance, String(refusal.reason)),
    },
  });
  if (loaded) show(loaded);
}
// A phone that shows this screen overnight has yesterday's times, so they are loaded again in the morning.
document.addEventListener('visibilitychange', () => {
  if (!document.hidden && isOnTop(screen) && state.day !== schoolDay()) void showOwnAttendance();
});
