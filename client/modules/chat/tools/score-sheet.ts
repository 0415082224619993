/**
 * A sheet on which the students of a class get their scores, one subject at a time: marks of an exam, ratings for a
 * meeting. What is saved are the rows that were changed: those of colleagues who write on the same sheet stay.
 */
import { html } from 'lit-html';
import { ask } from '../../../kit/ask.ts';
import { readDraft, writeDraft } from '../../../kit/drafts.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { say } from '../../../kit/messages.ts';
import { notLoaded } from '../../../kit/no-rows.ts';
import { room } from '../../../kit/room.ts';
import { createScoreGrid } from '../../../kit/score-grid.ts';
import type { Pad, ScoreRow } from '../../../kit/scores.ts';
import { go, isOnTop, type Screen } from '../../../kit/screens.ts';
import { leaveSheet } from './sheets.ts';

export interface Subject {
  id: string;
  name: string;
}
/** What the server has of somebody; `record` once it has anything. */
export interface Score extends ScoreRow {
  record?: string;
}
interface Sheet<S extends Subject> {
  /** Names what is typed and not saved yet. */
  name: string;
  title: string;
  /** What is lost when the sheet is left unsaved. */
  unsavedName: string;
  /** Whose scores, and what there is to know about them. */
  purpose(subject: S | undefined): string;
  subjects: readonly S[];
  students: readonly { id: string; name: string }[];
  columns: readonly string[];
  /** The saved scores, or nothing when they could not be had. */
  load(subject: S, isBackground?: boolean): Promise<readonly Omit<Score, 'name'>[] | undefined>;
  pad(subject: S | undefined): Pad;
  save(subject: S, rows: readonly Score[]): Promise<unknown>;
  /** Said after a save. */
  done: string;
}

type Scores = Pick<ScoreRow, 'cells' | 'absent'>;
type ScoreOf = (student: string) => Scores | undefined;
type TypedRow = Omit<ScoreRow, 'name'>;
const isSame = (one: Scores, other: Scores | undefined) =>
  !!other && !!one.absent === !!other.absent && one.cells.join() === other.cells.join();

export function openScoreSheet<S extends Subject>(sheet: Sheet<S>) {
  const { title, subjects, students, columns } = sheet;
  const noScores = columns.map(() => '');
  const grid = createScoreGrid(() => keepDraft(changed()));
  const state = store({
    /** Whose scores are on view. */
    subject: undefined as S | undefined,
    saved: [] as readonly Score[],
    failed: false,
    /** The other subjects' scores, where there is room to read them. */
    others: {} as Record<string, ReadonlyMap<string, string>>,
  });
  /**
   * Scores that went out with a save that had no answer, by their students. They may be stored: so they count as changed,
   * and where the server has them, no colleague has written there.
   */
  const unanswered = new Map<string, Scores>();
  const show = (saved: readonly Omit<Score, 'name'>[]) => {
    unanswered.clear();
    state.saved = students.map(({ id, name }) => ({ cells: noScores, ...saved.find(one => one.id === id), id, name }));
    grid.fill(state.saved);
  };
  const changed = () => (grid.state.rows ?? []).filter(row => unanswered.has(row.id) || !isSame(row, savedOf(row.id)));

  const savedOf = (id: string) => state.saved.find(one => one.id === id);
  /**
   * Tells what colleagues have entered since for students whose scores were typed here: a save would write over it.
   * `seen`: what stood there when they were typed. Answers whether there was anything to tell.
   */
  function tellOthers(typed: readonly TypedRow[], newest: readonly TypedRow[], seen: ScoreOf) {
    const others = newest.filter(one => {
      const own = typed.find(({ id }) => id === one.id);
      const known = [own, seen(one.id) ?? { cells: noScores }, unanswered.get(one.id)];
      return own && !known.some(scores => isSame(one, scores));
    });
    if (!others.length) return false;
    const texts = others.map(
      ({ id, cells, absent }) => `${savedOf(id)?.name} ${absent ? 'Abs' : cells.map(cell => cell || '–').join(' ')}`,
    );
    say(`Entered meanwhile: ${texts.join(', ')}. Save again to write over that.`, 'note');
    return true;
  }

  /** What was typed is still there when the page comes back. */
  const draftName = () => `scores ${sheet.name} ${state.subject?.id}`;
  function keepDraft(rows: readonly ScoreRow[]) {
    const typed = rows.map(({ id, cells, absent }) => ({
      id,
      cells,
      absent,
      seen: savedOf(id),
      sent: unanswered.get(id),
    }));
    writeDraft(draftName(), typed.length ? JSON.stringify(typed) : '');
  }
  /** Shows what was typed over what is saved. */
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
    tellOthers(typed, state.saved, id => typed.find(one => one.id === id)?.seen);
  }

  const choice = createForm([
    {
      name: 'subject',
      label: 'Subject',
      kind: 'select',
      options: subjects.map(({ id, name }) => ({ value: id, label: name })),
      changed: () => {
        void choose();
      },
    },
  ]);
  const chosen = () => subjects.find(({ id }) => id === choice.values.subject);
  const mayLeave = leaveSheet({ isChanged: () => changed().length > 0, markSaved: () => keepDraft([]) });
  async function choose() {
    grid.close();
    if (await mayLeave()) await load();
    else choice.fill({ subject: state.subject?.id ?? '' });
  }
  async function load() {
    const subject = chosen();
    // The scores of the subject before go, whatever the server answers.
    show([]);
    Object.assign(state, { subject: undefined, failed: false });
    if (!subject || !students.length) return;
    const saved = await sheet.load(subject);
    if (subject !== chosen()) return;
    if (!saved) {
      state.failed = true;
      return;
    }
    show(saved);
    state.subject = subject;
    restoreDraft();
    grid.startTyping(sheet.pad(subject));
    if (WEB && room.isWide && columns.length === 1) void readOthers(subject, saved);
  }
  async function readOthers(open: S, saved: readonly Omit<Score, 'name'>[]) {
    const textOf = ({ id, cells, absent }: Omit<Score, 'name'>) => [id, absent ? 'Abs' : cells[0]!] as const;
    state.others = { ...state.others, [open.id]: new Map(saved.map(textOf)) };
    for (const subject of subjects) {
      if (subject.id in state.others) continue;
      const found = await sheet.load(subject, true);
      if (!found || !isOnTop(screen)) return;
      state.others = { ...state.others, [subject.id]: new Map(found.map(textOf)) };
    }
  }
  /** The scores in the other subjects, beside those that are open. */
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
    const rows = changed();
    if (!subject || !rows.length) return say('Nothing to save');
    const newest = await sheet.load(subject);
    if (!newest) return;
    if (tellOthers(rows, newest, savedOf)) {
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
    if (!(await ask(sheet.save(subject, sent), { cover: true, done: sheet.done }))) return;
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
    full: true,
    needsWholeWidth: true,
    // The pad takes the place at the foot.
    actions: () => [{ label: 'Save', run: save, staysInHeading: grid.state.isPadOpen }],
    mayLeave,
    view: () => html`<div class="form">${choice.fields()}</div>
      ${state.failed ? notLoaded(load) : grid.view(columns, sheet.pad(state.subject), WEB ? otherColumns() : [])}`,
  };
  go(screen);
}
