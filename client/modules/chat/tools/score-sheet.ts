/**
 * A sheet on which the students of a class get their scores, one subject at a time: marks of an exam, or ratings for a
 * meeting with the parents. A save sends only the changed rows, so that several colleagues can fill the same sheet.
 */
import { html } from 'lit-html';
import { ask } from '../../../kit/ask.ts';
import { readDraft, writeDraft } from '../../../kit/drafts.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { say } from '../../../kit/messages.ts';
import { noRows, notLoaded } from '../../../kit/no-rows.ts';
import { room } from '../../../kit/room.ts';
import { createScoreGrid } from '../../../kit/score-grid.ts';
import type { Pad, ScoreRow } from '../../../kit/scores.ts';
import { go, isOnTop, type Screen } from '../../../kit/screens.ts';
import { mayLeaveSheet, noStudentsYet } from './sheets.ts';

export interface Subject {
  id: string;
  name: string;
}
/** A student with the scores in one subject. `id` and `name` are the student's. */
export interface StudentRow extends ScoreRow {
  /** The id under which the server has stored these scores. Undefined while none are stored. */
  record?: string;
}
/** A row as the server sends it. */
type SavedRow = Omit<StudentRow, 'name'>;
interface Sheet<S extends Subject> {
  /** The name under which unsaved scores are kept as a draft. */
  name: string;
  title: string;
  /** Names the scores when the person leaves without saving them: "Marks of 7 B". */
  unsavedName: string;
  /** The line that explains the sheet: "7 B, out of 50". */
  purpose(subject: S | undefined): string;
  subjects: readonly S[];
  students: readonly { id: string; name: string }[];
  /** The headings of the columns for scores: one for marks, and one for each area of ratings. */
  columns: readonly string[];
  /** Loads the saved scores. Undefined when the call has failed. */
  load(subject: S, options?: { inBackground: boolean }): Promise<readonly SavedRow[] | undefined>;
  /** The keys with which the scores of a subject are typed. */
  pad(subject: S | undefined): Pad;
  save(subject: S, rows: readonly StudentRow[]): Promise<unknown>;
  /** The message after a save. */
  successText: string;
}

type Scores = Pick<ScoreRow, 'cells' | 'absent'>;
/** Scores with the id of their student. */
type ScoresWithId = Omit<ScoreRow, 'name'>;
/** A row of the draft that keeps typed scores on the device until they are saved, also when the page is closed. */
interface DraftRow extends ScoresWithId {
  /** The saved scores that the person typed over. */
  seen: Scores | undefined;
  /** The scores of a save that got no reply. */
  sent: Scores | undefined;
}
const areSameScores = (one: Scores, other: Scores | undefined) =>
  !!other && !!one.absent === !!other.absent && one.cells.join() === other.cells.join();

export function openScoreSheet<S extends Subject>(sheet: Sheet<S>) {
  const { title, subjects, students, columns } = sheet;
  if (!students.length) return go({ title, hidesMenu: true, view: () => noRows('people', noStudentsYet) });
  const noScores = columns.map(() => '');
  const grid = createScoreGrid(() => keepDraft(changedRows()));
  const state = store({
    /** The subject whose scores are on view. */
    subject: undefined as S | undefined,
    /** All students, with the scores that the server has. */
    savedRows: [] as readonly StudentRow[],
    hasLoadFailed: false,
    /**
     * A wide screen also shows the scores in other subjects. These are the texts of all scores, by the subject's id and
     * then by the student's.
     */
    textsBySubject: {} as Record<string, ReadonlyMap<string, string>>,
  });
  /**
   * The scores of a save that got no reply, by student. The server may or may not have stored these scores, so they
   * count as changed. If the next reply has them, they are not taken for the scores of a colleague.
   */
  const unanswered = new Map<string, Scores>();
  const showSaved = (saved: readonly SavedRow[]) => {
    unanswered.clear();
    state.savedRows = students.map(({ id, name }) => ({
      cells: noScores,
      ...saved.find(one => one.id === id),
      id,
      name,
    }));
    grid.fill(state.savedRows);
  };
  const changedRows = () =>
    (grid.state.rows ?? []).filter(row => unanswered.has(row.id) || !areSameScores(row, savedScoresOf(row.id)));

  const savedScoresOf = (id: string) => state.savedRows.find(one => one.id === id);
  /**
   * Shows which scores colleagues have entered for the same students meanwhile, because a save would replace them.
   * Returns whether colleagues have entered any. `seenScoresOf` returns the scores that a student had when the person
   * typed over them.
   */
  function showColleaguesScores(
    typed: readonly ScoresWithId[],
    newest: readonly ScoresWithId[],
    seenScoresOf: (studentId: string) => Scores | undefined,
  ) {
    const enteredByOthers = newest.filter(row => {
      const typedRow = typed.find(({ id }) => id === row.id);
      if (!typedRow) return false;
      // Scores that this person has typed, seen or sent were not entered by a colleague meanwhile.
      const knownScores = [typedRow, seenScoresOf(row.id) ?? { cells: noScores }, unanswered.get(row.id)];
      return !knownScores.some(scores => areSameScores(row, scores));
    });
    if (!enteredByOthers.length) return false;
    const texts = enteredByOthers.map(
      ({ id, cells, absent }) =>
        `${savedScoresOf(id)?.name} ${absent ? 'Abs' : cells.map(cell => cell || '–').join(' ')}`,
    );
    say(`Entered meanwhile: ${texts.join(', ')}. Save again to write over that.`, 'note');
    return true;
  }

  const draftName = () => `scores ${sheet.name} ${state.subject?.id}`;
  function keepDraft(rows: readonly ScoreRow[]) {
    const draft = rows.map(
      ({ id, cells, absent }): DraftRow => ({
        id,
        cells,
        absent,
        seen: savedScoresOf(id),
        sent: unanswered.get(id),
      }),
    );
    writeDraft(draftName(), draft.length ? JSON.stringify(draft) : '');
  }
  /** Fills the sheet with the typed scores, and with the saved ones where none were typed. */
  const showTyped = (typed: readonly ScoresWithId[]) =>
    grid.fill(
      state.savedRows.map(row => {
        const { cells, absent } = typed.find(({ id }) => id === row.id) ?? row;
        return { ...row, cells, absent: !!absent };
      }),
    );
  function restoreDraft() {
    const draft: DraftRow[] = JSON.parse(readDraft(draftName()) || '[]');
    if (!draft.length) return;
    for (const { id, sent } of draft) {
      if (sent) unanswered.set(id, sent);
    }
    showTyped(draft);
    showColleaguesScores(draft, state.savedRows, studentId => draft.find(({ id }) => id === studentId)?.seen);
  }

  const choice = createForm([
    {
      name: 'subject',
      label: 'Subject',
      kind: 'select',
      options: subjects.map(({ id, name }) => ({ value: id, label: name })),
      onChange: () => {
        void changeSubject();
      },
    },
  ]);
  const chosenSubject = () => subjects.find(({ id }) => id === choice.values.subject);
  const mayLeave = mayLeaveSheet({ isChanged: () => changedRows().length > 0, markSaved: () => keepDraft([]) });
  /** Shows the chosen subject, or returns to the previous one if the person wants to keep its unsaved scores. */
  async function changeSubject() {
    grid.close();
    if (await mayLeave()) await load();
    else choice.fill({ subject: state.subject?.id ?? '' });
  }
  async function load() {
    const subject = chosenSubject();
    // The previous subject's scores are removed at once, even if the call fails.
    showSaved([]);
    Object.assign(state, { subject: undefined, hasLoadFailed: false });
    if (!subject) return;
    const saved = await sheet.load(subject);
    // If the person has chosen another subject meanwhile, these scores are not shown.
    if (subject !== chosenSubject()) return;
    if (!saved) {
      state.hasLoadFailed = true;
      return;
    }
    showSaved(saved);
    state.subject = subject;
    restoreDraft();
    grid.startTyping(sheet.pad(subject));
    if (WEB && room.isWide && columns.length === 1) void loadOtherSubjects(subject, saved);
  }
  /** Fills the column that shows a subject's scores while another subject is open. */
  function fillColumnOf({ id: subjectId }: S, rows: readonly SavedRow[]) {
    const textsByStudent = new Map(rows.map(({ id, cells, absent }) => [id, absent ? 'Abs' : cells[0]!]));
    state.textsBySubject = { ...state.textsBySubject, [subjectId]: textsByStudent };
  }
  /** Fills the columns of all subjects. `saved` are the scores of the open subject, which were just loaded. */
  async function loadOtherSubjects(openSubject: S, saved: readonly SavedRow[]) {
    fillColumnOf(openSubject, saved);
    for (const subject of subjects) {
      if (subject.id in state.textsBySubject) continue;
      const loaded = await sheet.load(subject, { inBackground: true });
      if (!loaded || !isOnTop(screen)) return;
      fillColumnOf(subject, loaded);
    }
  }
  /** The columns for the scores in other subjects. */
  const otherColumns = () =>
    subjects
      .filter(({ id }) => id !== state.subject?.id && id in state.textsBySubject)
      .map(({ id, name }) => ({
        name,
        cell: (student: string) => state.textsBySubject[id]?.get(student) ?? '',
        open() {
          choice.fill({ subject: id });
          return changeSubject();
        },
      }));

  async function save() {
    const { subject } = state;
    const rows = changedRows();
    if (!subject || !rows.length) return say('Nothing to save');
    const newest = await sheet.load(subject);
    if (!newest) return;
    if (showColleaguesScores(rows, newest, savedScoresOf)) {
      showSaved(newest);
      showTyped(rows);
      keepDraft(rows);
      return;
    }
    const sent = rows.map((row): StudentRow => ({ ...row, record: savedScoresOf(row.id)?.record }));
    for (const row of rows) unanswered.set(row.id, row);
    if (!(await ask(sheet.save(subject, sent), { coversPage: true, successText: sheet.successText }))) return;
    unanswered.clear();
    keepDraft([]);
    // Scores that were stored for the first time have a record now, which the next save needs.
    if (sent.some(({ record }) => !record)) return load();
    state.savedRows = state.savedRows.map(one => ({ ...one, ...rows.find(({ id }) => id === one.id) }));
    if (subject.id in state.textsBySubject) fillColumnOf(subject, state.savedRows);
  }

  const gridView = () => grid.view(columns, sheet.pad(state.subject), WEB ? otherColumns() : []);
  showSaved([]);
  const screen: Screen = {
    title,
    unsavedName: sheet.unsavedName,
    purpose: () => sheet.purpose(state.subject),
    hidesMenu: true,
    needsWholeWidth: true,
    // The open keypad covers the bottom of the screen, so "Save" stands in the heading.
    actions: () => [{ label: 'Save', run: save, staysInHeading: grid.state.isPadOpen }],
    mayLeave,
    view: () => html`<div class="form">${choice.fields()}</div>
      ${state.hasLoadFailed ? notLoaded(load) : gridView()}`,
  };
  go(screen);
}
