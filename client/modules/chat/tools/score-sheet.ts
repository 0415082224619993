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
/** The scores of a student, whose id is `id`. `record` is the id of the stored scores, and undefined while none are stored. */
export interface Score extends ScoreRow {
  record?: string;
}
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
  columns: readonly string[];
  /** Loads the saved scores. Undefined when the call has failed. */
  load(subject: S, options?: { inBackground: boolean }): Promise<readonly Omit<Score, 'name'>[] | undefined>;
  /** The keys with which the scores of a subject are typed. */
  pad(subject: S | undefined): Pad;
  save(subject: S, rows: readonly Score[]): Promise<unknown>;
  /** The message after a save. */
  successText: string;
}

type Scores = Pick<ScoreRow, 'cells' | 'absent'>;
type ScoreOf = (student: string) => Scores | undefined;
type TypedRow = Omit<ScoreRow, 'name'>;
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
    saved: [] as readonly Score[],
    failed: false,
    /** The scores that a wide screen shows for other subjects: a text for each student, by the subject's id. */
    others: {} as Record<string, ReadonlyMap<string, string>>,
  });
  /**
   * The scores of a save that got no reply, by student. The server may or may not have stored these scores, so they
   * count as changed. If the next reply has them, they are not taken for the scores of a colleague.
   */
  const unanswered = new Map<string, Scores>();
  const show = (saved: readonly Omit<Score, 'name'>[]) => {
    unanswered.clear();
    state.saved = students.map(({ id, name }) => ({ cells: noScores, ...saved.find(one => one.id === id), id, name }));
    grid.fill(state.saved);
  };
  const changedRows = () =>
    (grid.state.rows ?? []).filter(row => unanswered.has(row.id) || !areSameScores(row, savedScoresOf(row.id)));

  const savedScoresOf = (id: string) => state.saved.find(one => one.id === id);
  /**
   * Shows which scores colleagues have entered for the same students meanwhile, because a save would replace them.
   * Returns whether colleagues have entered any. `seen` returns a student's scores from before the person typed.
   */
  function showColleaguesScores(typed: readonly TypedRow[], newest: readonly TypedRow[], seen: ScoreOf) {
    const enteredByOthers = newest.filter(row => {
      const typedRow = typed.find(({ id }) => id === row.id);
      if (!typedRow) return false;
      const known = [typedRow, seen(row.id) ?? { cells: noScores }, unanswered.get(row.id)];
      return !known.some(scores => areSameScores(row, scores));
    });
    if (!enteredByOthers.length) return false;
    const texts = enteredByOthers.map(
      ({ id, cells, absent }) =>
        `${savedScoresOf(id)?.name} ${absent ? 'Abs' : cells.map(cell => cell || '–').join(' ')}`,
    );
    say(`Entered meanwhile: ${texts.join(', ')}. Save again to write over that.`, 'note');
    return true;
  }

  /** The draft keeps typed scores on the device until they are saved, also when the page is closed. */
  const draftName = () => `scores ${sheet.name} ${state.subject?.id}`;
  function keepDraft(rows: readonly ScoreRow[]) {
    const typed = rows.map(({ id, cells, absent }) => ({
      id,
      cells,
      absent,
      // `seen` are the saved scores that the person typed over, `sent` those of a save that got no reply.
      seen: savedScoresOf(id),
      sent: unanswered.get(id),
    }));
    writeDraft(draftName(), typed.length ? JSON.stringify(typed) : '');
  }
  /** Fills the sheet with the typed scores, and with the saved ones where none were typed. */
  const showTyped = (typed: readonly TypedRow[]) =>
    grid.fill(
      state.saved.map(row => {
        const { cells, absent } = typed.find(({ id }) => id === row.id) ?? row;
        return { ...row, cells, absent: !!absent };
      }),
    );
  function restoreDraft() {
    const typed: (TypedRow & { seen?: Scores; sent?: Scores })[] = JSON.parse(readDraft(draftName()) || '[]');
    if (!typed.length) return;
    for (const { id, sent } of typed) {
      if (sent) unanswered.set(id, sent);
    }
    showTyped(typed);
    showColleaguesScores(typed, state.saved, id => typed.find(one => one.id === id)?.seen);
  }

  const choice = createForm([
    {
      name: 'subject',
      label: 'Subject',
      kind: 'select',
      options: subjects.map(({ id, name }) => ({ value: id, label: name })),
      onChange: () => {
        void choose();
      },
    },
  ]);
  const chosenSubject = () => subjects.find(({ id }) => id === choice.values.subject);
  const mayLeave = mayLeaveSheet({ isChanged: () => changedRows().length > 0, markSaved: () => keepDraft([]) });
  async function choose() {
    grid.close();
    if (await mayLeave()) await load();
    else choice.fill({ subject: state.subject?.id ?? '' });
  }
  async function load() {
    const subject = chosenSubject();
    // The previous subject's scores are removed at once, even if the call fails.
    show([]);
    Object.assign(state, { subject: undefined, failed: false });
    if (!subject) return;
    const saved = await sheet.load(subject);
    if (subject !== chosenSubject()) return;
    if (!saved) {
      state.failed = true;
      return;
    }
    show(saved);
    state.subject = subject;
    restoreDraft();
    grid.startTyping(sheet.pad(subject));
    if (WEB && room.isWide && columns.length === 1) void loadOtherSubjects(subject, saved);
  }
  async function loadOtherSubjects(open: S, saved: readonly Omit<Score, 'name'>[]) {
    const textOf = ({ id, cells, absent }: Omit<Score, 'name'>) => [id, absent ? 'Abs' : cells[0]!] as const;
    state.others = { ...state.others, [open.id]: new Map(saved.map(textOf)) };
    for (const subject of subjects) {
      if (subject.id in state.others) continue;
      const found = await sheet.load(subject, { inBackground: true });
      if (!found || !isOnTop(screen)) return;
      state.others = { ...state.others, [subject.id]: new Map(found.map(textOf)) };
    }
  }
  /** The columns for the scores in other subjects. */
  const otherColumns = () =>
    subjects
      .filter(({ id }) => id !== state.subject?.id && id in state.others)
      .map(({ id, name }) => ({
        name,
        cell: (student: string) => state.others[id]?.get(student) ?? '',
        open() {
          choice.fill({ subject: id });
          return choose();
        },
      }));

  async function save() {
    const { subject } = state;
    const rows = changedRows();
    if (!subject || !rows.length) return say('Nothing to save');
    const newest = await sheet.load(subject);
    if (!newest) return;
    if (showColleaguesScores(rows, newest, savedScoresOf)) {
      show(newest);
      showTyped(rows);
      keepDraft(rows);
      return;
    }
    const records = new Map(state.saved.map(({ id, record }) => [id, record]));
    const sent = rows.map((row): Score => {
      const record = records.get(row.id);
      return record ? { ...row, record } : row;
    });
    for (const row of rows) unanswered.set(row.id, row);
    if (!(await ask(sheet.save(subject, sent), { coversPage: true, successText: sheet.successText }))) return;
    unanswered.clear();
    keepDraft([]);
    if (sent.some(({ record }) => !record)) return load();
    state.saved = state.saved.map(one => ({ ...one, ...rows.find(({ id }) => id === one.id) }));
  }

  show([]);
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
      ${state.failed ? notLoaded(load) : grid.view(columns, sheet.pad(state.subject), WEB ? otherColumns() : [])}`,
  };
  go(screen);
}
