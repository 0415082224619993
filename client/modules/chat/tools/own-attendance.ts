/** A colleague checks in and out where the branch stands, and sees the own absences of a month. */
import './own-attendance.css';
import { html } from 'lit-html';
import { withLetter } from '../../../../contract/days.ts';
import type { OwnAttendance } from '../../../../contract/services/attendance.ts';
import { distance, position } from '../../../device/position.ts';
import { account } from '../../../frame/session.ts';
import { tell } from '../../../frame/shell.ts';
import { ask } from '../../../kit/ask.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { say, texts } from '../../../kit/messages.ts';
import { go, isOnTop, type Screen } from '../../../kit/screens.ts';
import { createMonthChoice, server } from './sheets.ts';

const state = store({
  loaded: undefined as OwnAttendance | undefined,
  /** The day on which that was loaded: its times are of no other. */
  day: '',
  /** The phone looks where it is. */
  locating: false,
});
const months = createMonthChoice<OwnAttendance['sessions'][number]>();

/** In metres. A position is never exact enough to send somebody away who is this near. */
const nearEnough = 150;
const noPlace = 'Please contact admin';

/** Why somebody can't check in from here, or nothing when they can. */
async function problemWith({ latitude, longitude, range }: OwnAttendance['checkIn'][number]) {
  const here = await position();
  if (!here) return 'Please turn on location';
  const away = distance(here, { latitude: Number.parseFloat(latitude), longitude: Number.parseFloat(longitude) });
  if (Number.isNaN(away)) return noPlace;
  return away > nearEnough && away > range ? 'You are not in range' : undefined;
}
type Direction = 'in' | 'out';
async function check(direction: Direction) {
  const { records, checkIn, sessions } = state.loaded!;
  const own = records[0];
  const place = checkIn[0]!;
  const session = sessions[0]!;
  state.locating = true;
  tell('startOperation', false);
  const problem = await problemWith(place).finally(() => {
    state.locating = false;
    tell('endOperation');
  });
  if (problem) return say(problem);
  const call = server.checkIn({
    starts: place.starts,
    latest: place.latest,
    ends: place.ends,
    session: session.session,
    sessionStarts: session.starts,
    sessionEnds: session.ends,
    days: withLetter(own?.days, 'Q', schoolDay(), session.starts, 'sheet'),
    record: own?.record,
    id: own?.id ?? account.member,
    came: own?.came,
    left: own?.left,
    direction,
  });
  if (await ask(call, { done: texts.saved })) await showOwnAttendance();
}

const screen: Screen = {
  title: 'Attendance',
  look: 'own-attendance',
  view() {
    const { locating, loaded } = state;
    const own = loaded!.records[0];
    const place = loaded!.checkIn[0]!;
    const running = loaded!.sessions[0]!.session;
    const figures = months.figures(({ session }) => (session === running ? own : loaded!.before[0])?.days);
    const button = (direction: Direction, time: string | null | undefined, may: boolean) =>
      html`<div><button class="main" ?disabled=${!may || locating} @click=${() => check(direction)}>${direction.toUpperCase()}</button>
        <b>${time ?? ''}</b></div>`;
    return html`
      <section class="card">
        <div class="ways">${button('in', own?.came, !own?.came)}${button('out', own?.left, !!own?.came && !own.left)}</div>
        <p role="status">${locating ? 'Looking where you are ...' : `In until ${place.latest}, out from ${place.ends}`}</p>
      </section>
      <section class="card">${months.view()}
        <dl><div><dt>Total Absent</dt><dd>${figures?.absent ?? 0}</dd></div>
          <div><dt>Total Late</dt><dd>${figures?.late ?? 0}</dd></div></dl></section>`;
  },
};

export async function showOwnAttendance() {
  const loaded = await ask(server.ownAttendance(), { cover: true });
  if (!loaded) return;
  if (!loaded.checkIn.length) return say(noPlace);
  Object.assign(state, { loaded, day: schoolDay() });
  months.fill(loaded.sessions);
  if (!isOnTop(screen)) go(screen);
}
// Whoever takes up the phone in the morning has not come yet, whatever stood there in the evening.
document.addEventListener('visibilitychange', () => {
  if (!document.hidden && isOnTop(screen) && state.day !== schoolDay()) void showOwnAttendance();
});
