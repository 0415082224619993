/** What the sheets of classes and of the staff have in common. */
import { html } from 'lit-html';
import { type DaysFormat, monthFigures, monthsBetween, withLetter } from '../../../../contract/days.ts';
import { attendanceService } from '../../../../contract/services/attendance.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { say } from '../../../kit/messages.ts';
import { isLeavingDuringSave, leaveUnsaved } from '../../../kit/screens.ts';
import type { Group } from '../state.ts';

export const server = serviceOf(attendanceService);
export const alreadyTaken = 'The Attendance is already taken';
export const sheetOf = ({ key, branch, type }: Group) => ({ group: key, branch, type });

export interface SentRow {
  /** None while nothing was taken of the person. */
  record: string | null;
  days: string | null;
  id: string;
  name: string;
}
/** Today's letters as every save sends them, of those whom it changes. */
export function marksOf(rows: readonly SentRow[], codes: readonly string[], starts: string, format: DaysFormat) {
  const ids = rows.map(({ id }) => id);
  const records = rows.flatMap(({ record }) => record ?? []);
  return {
    ids,
    records,
    days: rows.map(({ days }, at) => withLetter(days, codes[at]!, schoolDay(), starts, format)),
    notified: ids,
    codes,
    known: records.length === rows.length,
    date: dateText(schoolDay()),
  };
}

/** Asks before taps are given up. */
export const leaveSheet = (sheet: { isChanged(): boolean; markSaved(): void }) => async () => {
  const sure = await leaveUnsaved(sheet.isChanged);
  // What is still being saved may have to be saved again.
  if (sure && !isLeavingDuringSave()) sheet.markSaved();
  return sure;
};

interface PeopleSheet<Row> {
  readonly state: { rows: readonly Row[] | undefined };
  fill(rows: readonly Row[] | undefined, draft?: string): void;
  changed(): readonly Row[];
  isChanged(): boolean;
  markUnconfirmed(): void;
  markSaved(rows?: readonly Row[]): void;
}
/** What the two sheets differ in. */
interface Today<Loaded, Person, Row> {
  group: Group;
  sheet: PeopleSheet<Row>;
  load(): Promise<Loaded>;
  /** Somebody's boxes as the server has them. */
  rowOf(person: Person, loaded: Loaded): Row;
  /** Something was taken of this person today. */
  isMarked(person: Person, loaded: Loaded): boolean;
  /** Who stays as they are, unless somebody taps there; else those who are marked. */
  isSettled?(person: Person, loaded: Loaded): boolean;
  /** The subject of which the sheet is, where a group has several: its taps are kept by themselves. */
  subject?(): string;
  /** Runs whenever a sheet comes to be on view. */
  afterShowing?(loaded: Loaded): void;
  isOnView(): boolean;
}
/**
 * Today's sheet of a group, with the taps that are not saved over what the server has. Taps belong to their day: whatever
 * ends the page, they are there when the sheet is opened again.
 */
export function createToday<Person, Loaded extends { people: readonly Person[] }, Row>(
  today: Today<Loaded, Person, Row>,
) {
  const {
    group,
    sheet,
    load,
    rowOf,
    isMarked,
    isSettled = isMarked,
    subject = () => '',
    afterShowing,
    isOnView,
  } = today;
  const state = store({
    loaded: undefined as Loaded | undefined,
    /** The day on which the sheet was loaded. */
    day: '',
    /** Somebody had a mark of today when the sheet was opened. */
    taken: false,
  });
  function fill(loaded: Loaded) {
    const rows = loaded.people.map(person => rowOf(person, loaded));
    sheet.fill(rows, `attendance ${schoolDay()} ${group.id} ${subject()}`);
    Object.assign(state, { loaded, day: schoolDay() });
  }
  function show(loaded: Loaded) {
    fill(loaded);
    state.taken = loaded.people.some(person => isMarked(person, loaded));
    afterShowing?.(loaded);
  }

  /** Whoever takes up the phone in the morning finds the sheet of that day. */
  async function renewOvernight() {
    if (document.hidden || !state.loaded || state.day === schoolDay() || !isOnView()) return;
    const loaded = await ask(load(), { cover: true, quiet: true });
    if (loaded) show(loaded);
  }
  document.addEventListener('visibilitychange', renewOvernight);

  return {
    state,
    show,
    clear() {
      sheet.fill(undefined);
      Object.assign(state, { loaded: undefined, taken: false });
    },
    /**
     * What a save begins with: the sheet as colleagues left it meanwhile, so that only the own taps go over theirs. One
     * that stayed open overnight has yesterday's boxes, which say nothing of today: the new day is shown instead.
     */
    async toSave() {
      if (!state.loaded || !sheet.state.rows?.length) return say('No data to save');
      const { day } = state;
      const loaded = await ask(load(), { cover: true });
      if (!loaded) return undefined;
      if (day !== schoolDay()) {
        show(loaded);
        return say('A new day has begun: this is its sheet');
      }
      fill(loaded);
      const tapped = sheet.changed();
      const all = sheet.state.rows;
      sheet.markUnconfirmed();
      const isSaved = (person: Person, at: number) => tapped.includes(all[at]!) || !isSettled(person, loaded);
      return {
        loaded,
        /** Those whom the save changes, as the server has them and as they are on the sheet. */
        people: loaded.people.filter(isSaved),
        rows: all.filter((_, at) => isSaved(loaded.people[at]!, at)),
        markSaved: () => sheet.markSaved(all),
      };
    },
    /** For the screen of the sheet. */
    mayLeave: leaveSheet(sheet),
    afterLeaving: () => document.removeEventListener('visibilitychange', renewOvernight),
  };
}

/** The choice of a month of some sessions. */
export function createMonthChoice<Session extends { starts: string; ends: string }>() {
  const state = store({ sessions: [] as readonly Session[] });
  const form = createForm([
    {
      name: 'month',
      label: 'Select Month',
      kind: 'select',
      options: () =>
        state.sessions
          .flatMap(({ starts, ends }) => monthsBetween(starts, ends))
          .map(value => ({ value, label: dateText(`${value}-01`, 'Mmm - yyyy') })),
    },
  ]);
  return {
    fill(sessions: readonly Session[]) {
      state.sessions = sessions;
      form.reset();
    },
    view: () => html`<div class="form">${form.fields()}</div>`,
    /** `daysIn` answers somebody's days of a session, as a sheet has them. */
    figures(daysIn: (session: Session) => string | null | undefined) {
      const { month } = form.values;
      const session = state.sessions.find(
        ({ starts, ends }) => starts.slice(0, 7) <= month && month <= ends.slice(0, 7),
      );
      return session && monthFigures(daysIn(session) ?? '', month, session.starts);
    },
  };
}
