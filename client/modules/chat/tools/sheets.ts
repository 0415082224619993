/** What the attendance sheets of classes and of the staff have in common. */
import { type DaysFormat, withLetter } from '../../../../contract/days.ts';
import { attendanceService } from '../../../../contract/services/attendance.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { say } from '../../../kit/messages.ts';
import { isLeavingDuringSave, leaveUnsaved } from '../../../kit/screens.ts';
import type { Call } from '../../../remote/client.ts';
import type { Group } from '../state.ts';

export const server = serviceOf(attendanceService);
export const alreadyTaken = 'The Attendance is already taken';
/** Shown on the sheets of a class without students, as in April before last year's students are promoted. */
export const noStudentsYet = {
  text: 'No students yet',
  hint: 'The office admits students, and promotes those of last year.',
};
/** The parameters that name the sheet of a group in a call. */
export const sheetParameters = ({ key, branch, type }: Group) => ({ group: key, branch, type });

/** The attendance of one person, as the server has sent it. */
export interface SentRow {
  /** The id of the stored attendance; null until any was taken for this person. */
  record: string | null;
  /** The attendance text, with a letter for each day. */
  days: string | null;
  /** The id of the person's account. */
  id: string;
  name: string;
}
/**
 * The parameters that all saves of attendance share. `letters` has today's letter for each of the rows, and `starts` is
 * the first day of their attendance texts.
 */
export function attendanceParameters(
  rows: readonly SentRow[],
  letters: readonly string[],
  starts: string,
  format: DaysFormat,
) {
  const ids = rows.map(({ id }) => id);
  const records = rows.map(({ record }) => record).filter(record => record !== null);
  // Of these lists, our server reads only `marked` and `letters`. The others are a part of the call all the same.
  return {
    ids,
    records,
    days: rows.map(({ days }, index) => withLetter(days, letters[index]!, schoolDay(), starts, format)),
    marked: ids,
    letters,
    allHaveRecords: records.length === rows.length,
    date: dateText(schoolDay()),
  };
}

/** Returns a `mayLeave` for the screen of a sheet, which asks before unsaved changes are lost. */
export const mayLeaveSheet = (sheet: { isChanged(): boolean; dropChanges(): void }) => async () => {
  const mayLeave = await leaveUnsaved(sheet.isChanged);
  // While a save is running, the changes are kept: if it fails, they have to be saved again.
  if (mayLeave && !isLeavingDuringSave()) sheet.dropChanges();
  return mayLeave;
};

/** What this file uses of a sheet that was made by `createPeopleSheet`. `draft` names the draft of unsaved changes. */
interface PeopleSheet<Row> {
  readonly state: { rows: readonly Row[] | undefined };
  /** Shows these rows, with the unsaved changes of the draft. */
  fill(rows: readonly Row[] | undefined, draft?: string): void;
  /** The rows with unsaved changes. */
  changedRows(): readonly Row[];
  isChanged(): boolean;
  /**
   * Called before a save, because its answer may be lost. Until `markSaved` is called, the boxes that the save sends
   * count as changed, even if the person sets them back.
   */
  markUnconfirmed(): void;
  /** Called after a save, with all rows of the sheet as they were when the save began. */
  markSaved(rows: readonly Row[]): void;
  /** Empties the draft when the person leaves without saving. */
  dropChanges(): void;
}
/** How the sheet of a group is loaded and read, which differs between classes and the staff. */
interface SheetOptions<Loaded, Person, Row> {
  group: Group;
  sheet: PeopleSheet<Row>;
  load(): Call<Loaded>;
  /** The row of a person. Its boxes are ticked as the server has saved them. */
  rowOf(person: Person, loaded: Loaded): Row;
  /** Whether today's attendance of this person is stored. */
  isMarked(person: Person, loaded: Loaded): boolean;
  /** Whether this person has checked in today, as only the staff can. */
  hasCheckedIn?(person: Person, loaded: Loaded): boolean;
  /** The subject of the sheet, in a coaching institute. Each subject has a draft of its own. */
  subject?(): string;
  /** Called each time a loaded sheet is shown. */
  afterShowing?(loaded: Loaded): void;
  isOnView(): boolean;
}
/** What a save of today's sheet sends. `people` and `rows` have the same order. */
export interface PreparedSave<Loaded, Person, Row> {
  loaded: Loaded;
  /** The people whom the save changes, as the server has them. */
  people: readonly Person[];
  /** The same people, as the sheet shows them. */
  rows: readonly Row[];
  /** The rows that are saved only because these people are not marked yet. */
  untappedRows: readonly Row[];
  /** Has to be called once the server has saved the rows. */
  markSaved(): void;
}
/**
 * Creates today's sheet of a group. Unsaved changes are kept on the device as a draft for the day: when the page was
 * closed, the changes are on the sheet again when it is opened the next time.
 */
export function createTodaysSheet<Person, Loaded extends { people: readonly Person[] }, Row>({
  group,
  sheet,
  load,
  rowOf,
  isMarked,
  hasCheckedIn = () => false,
  subject = () => '',
  afterShowing,
  isOnView,
}: SheetOptions<Loaded, Person, Row>) {
  const state = store({
    loaded: undefined as Loaded | undefined,
    /** The day on which the sheet was loaded. */
    day: '',
    /** Whether everybody's attendance of today was taken already when the sheet was shown. */
    taken: false,
  });
  function fill(loaded: Loaded) {
    const rows = loaded.people.map(person => rowOf(person, loaded));
    sheet.fill(rows, `attendance ${schoolDay()} ${group.id} ${subject()}`);
    Object.assign(state, { loaded, day: schoolDay() });
  }
  function show(loaded: Loaded) {
    fill(loaded);
    // A student who has changed classes today can be marked already, although nobody has taken the attendance here.
    state.taken = loaded.people.length > 0 && loaded.people.every(person => isMarked(person, loaded));
    afterShowing?.(loaded);
  }

  /**
   * Whether the day is still missing in the person's attendance. A save then includes the row even if nobody has tapped
   * on it. For those who have checked in, their times decide.
   */
  const needsMark = (person: Person, loaded: Loaded) => !isMarked(person, loaded) && !hasCheckedIn(person, loaded);

  /** Loads the sheet of the new day when the page comes back on view the next morning. */
  async function renewOvernight() {
    if (document.hidden || !state.loaded || state.day === schoolDay() || !isOnView()) return;
    const loaded = await ask(load(), { coversPage: true, quiet: true });
    if (loaded) show(loaded);
  }
  document.addEventListener('visibilitychange', renewOvernight);

  return {
    state,
    show,
    /** Shows what the server has now, after a save that left a colleague's letters as they were. */
    async renew() {
      const loaded = await ask(load(), { coversPage: true });
      if (loaded) fill(loaded);
    },
    clear() {
      sheet.fill(undefined);
      Object.assign(state, { loaded: undefined, taken: false });
    },
    /**
     * Prepares a save, and returns undefined when there is nothing to save. It loads the sheet again, so that what
     * colleagues have saved meanwhile is only replaced where the person has tapped. A sheet that was open overnight has
     * yesterday's boxes: it is replaced by the new day's sheet, and nothing is saved.
     */
    async prepareSave() {
      if (!state.loaded || !sheet.state.rows?.length) return say('No data to save');
      const { day } = state;
      const loaded = await ask(load(), { coversPage: true });
      if (!loaded) return undefined;
      if (day !== schoolDay()) {
        show(loaded);
        return say('A new day has begun: this is its sheet');
      }
      // This also puts the person's unsaved changes on the new rows.
      fill(loaded);
      const tapped = sheet.changedRows();
      /** One row for each of `loaded.people`, in the same order. */
      const allRows = sheet.state.rows;
      sheet.markUnconfirmed();
      const changed = loaded.people
        .map((person, index) => ({ person, row: allRows[index]! }))
        .filter(({ person, row }) => tapped.includes(row) || needsMark(person, loaded));
      const prepared: PreparedSave<Loaded, Person, Row> = {
        loaded,
        people: changed.map(({ person }) => person),
        rows: changed.map(({ row }) => row),
        untappedRows: changed.map(({ row }) => row).filter(row => !tapped.includes(row)),
        markSaved: () => sheet.markSaved(allRows),
      };
      return prepared;
    },
    /** The screen of the sheet needs `mayLeave` and `afterLeaving`. */
    mayLeave: mayLeaveSheet(sheet),
    afterLeaving: () => document.removeEventListener('visibilitychange', renewOvernight),
  };
}
