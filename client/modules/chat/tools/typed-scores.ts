/**
 * The scores of one subject on a sheet: those that the server has, and what the person has typed over them. Typed scores
 * are kept on the device as a draft until they are saved, also when the page is closed.
 */
import { readDraft, writeDraft } from '../../../kit/drafts.ts';
import { say } from '../../../kit/messages.ts';
import { createScoreGrid } from '../../../kit/score-grid.ts';
import { type ScoreRow, scoreText } from '../../../kit/scores.ts';

/** A student with the scores in one subject. `id` and `name` are the student's. */
export interface StudentRow extends ScoreRow {
  /** The id under which the server has stored these scores. Undefined while none are stored. */
  record?: string | undefined;
}
/** A row to save. Only the scores in its `changedColumns` are new; the others may have been changed by colleagues. */
export interface ChangedRow extends StudentRow {
  changedColumns: readonly number[];
}
/** A row as the server sends it. */
export type SavedRow = Omit<StudentRow, 'name'>;

type Scores = Pick<ScoreRow, 'cells' | 'absent'>;
/**
 * The typed scores of a student, as the draft has them. For example, a teacher sees that Meera has 40 marks, types 45 and
 * saves. The reply is lost, and the teacher types 40 again. Then `seen` is 40, `sent` 45 and the typed score 40. It has to
 * be saved, because the server may have 45 now. If the server has 43, a colleague has entered that.
 */
interface TypedRow extends Scores {
  /** The student's id. */
  id: string;
  /** The saved scores that the person typed over. */
  seen: Scores | undefined;
  /** The scores of a save that got no reply. */
  sent: Scores | undefined;
}

const noScores: Scores = { cells: [] };
const areSameScores = (one: Scores, other: Scores | undefined) =>
  !!other && !!one.absent === !!other.absent && one.cells.join() === other.cells.join();
/** The three texts of a score that the person knows. Without an unanswered save, `sent` is the same as `seen`. */
function knownTexts(row: TypedRow, column: number) {
  const seen = scoreText(row.seen ?? noScores, column);
  const sent = row.sent ? scoreText(row.sent, column) : seen;
  return { seen, sent, typed: scoreText(row, column) };
}
/** Whether this score has to be saved: the person has changed it, or the server may have got another one. */
function isUnsaved(row: TypedRow, column: number) {
  const { seen, sent, typed } = knownTexts(row, column);
  return typed !== seen || sent !== seen;
}
/** Whether a colleague has entered the score that the server has now, where the person has typed another one. */
const isFromColleague = (newest: Scores, row: TypedRow, column: number) =>
  isUnsaved(row, column) && !Object.values(knownTexts(row, column)).includes(scoreText(newest, column));
/** The rows of `newest` with scores of colleagues that the next save would replace. */
const enteredByColleagues = (newest: readonly SavedRow[], typedRows: readonly TypedRow[]) =>
  newest.filter(row => {
    const typed = typedRows.find(({ id }) => id === row.id);
    return !!typed && row.cells.some((_, column) => isFromColleague(row, typed, column));
  });
const unsavedColumns = (row: TypedRow) => [...row.cells.keys()].filter(column => isUnsaved(row, column));
/** The saved row with the typed scores in these columns. */
function withTyped(saved: StudentRow, typed: Scores, columns: readonly number[]): StudentRow {
  const scoresOf = (column: number) => (columns.includes(column) ? typed : saved);
  return {
    ...saved,
    cells: saved.cells.map((_, column) => scoresOf(column).cells[column] ?? ''),
    // An absence is typed and shown in the first column.
    absent: !!scoresOf(0).absent,
  };
}

/** `columns` are the headings of the scores. `draftName` returns the name of the draft for the subject on view. */
export function createTypedScores(
  students: readonly { id: string; name: string }[],
  columns: readonly string[],
  draftName: () => string,
) {
  const grid = createScoreGrid(() => keepDraft(changedRows()));
  /** All students, with the scores that the server has. */
  let savedRows: readonly StudentRow[] = [];
  const savedRowOf = ({ id }: { id: string }) => savedRows.find(row => row.id === id);
  /** The scores of a save that got no reply, by student. */
  const unanswered = new Map<string, Scores>();

  /** The rows to save. */
  const changedRows = (): ChangedRow[] =>
    (grid.state.rows ?? [])
      .filter(row => unanswered.has(row.id) || !areSameScores(row, savedRowOf(row)))
      .map(row => ({
        ...row,
        record: savedRowOf(row)?.record,
        changedColumns: unsavedColumns(toTypedRow(row)),
      }));
  const toTypedRow = ({ id, cells, absent }: ScoreRow): TypedRow => ({
    id,
    cells,
    absent,
    seen: savedRowOf({ id }),
    sent: unanswered.get(id),
  });
  function keepDraft(rows: readonly ScoreRow[]) {
    writeDraft(draftName(), rows.length ? JSON.stringify(rows.map(toTypedRow)) : '');
  }

  /** The rows of all students. Those without saved scores have empty cells. */
  function rowsOfAll(saved: readonly SavedRow[]): readonly StudentRow[] {
    const emptyCells = columns.map(() => '');
    return students.map(({ id, name }) => ({ cells: emptyCells, ...saved.find(row => row.id === id), id, name }));
  }
  function showSaved(saved: readonly SavedRow[]) {
    unanswered.clear();
    savedRows = rowsOfAll(saved);
    grid.fill(savedRows);
  }
  /** The typed scores, and the saved ones where none were typed. */
  const withTypedRows = (typedRows: readonly TypedRow[]) =>
    savedRows.map(row => {
      const typed = typedRows.find(({ id }) => id === row.id);
      return typed ? withTyped(row, typed, unsavedColumns(typed)) : row;
    });
  const showTyped = (typedRows: readonly TypedRow[]) => grid.fill(withTypedRows(typedRows));
  /** Tells the person what colleagues have entered meanwhile, because the next save replaces it. */
  function tellEntered(rows: readonly SavedRow[]) {
    const texts = rows.map(row => {
      const scores = row.absent ? 'Abs' : row.cells.map(cell => cell || '–').join(' ');
      return `${savedRowOf(row)?.name} ${scores}`;
    });
    say(`Entered meanwhile: ${texts.join(', ')}. Save again to write over that.`, 'note');
  }

  return {
    grid,
    savedRows: () => savedRows,
    changedRows,
    /** Shows the scores that the server has sent, without any typed ones. */
    showSaved,
    /** Adds the typed scores of the draft to the saved ones on view. */
    restoreDraft() {
      const draft: TypedRow[] = JSON.parse(readDraft(draftName()) || '[]');
      if (!draft.length) return;
      for (const { id, sent } of draft) {
        if (sent) unanswered.set(id, sent);
      }
      showTyped(draft);
      const entered = enteredByColleagues(savedRows, draft);
      if (entered.length) tellEntered(entered);
    },
    removeDraft: () => keepDraft([]),
    /**
     * Compares the rows that are to be saved with the newest ones of the server. Returns true if colleagues have entered
     * scores for the same students meanwhile. The person is then told, and the sheet takes over the newest scores where
     * the person has typed none.
     */
    warnOfColleagues(rows: readonly StudentRow[], newest: readonly SavedRow[]) {
      const typedRows = rows.map(toTypedRow);
      const entered = enteredByColleagues(newest, typedRows);
      if (!entered.length) return false;
      tellEntered(entered);
      showSaved(newest);
      showTyped(typedRows);
      keepDraft(changedRows());
      return true;
    },
    /** Has to be called before a save sends these rows. */
    markSent(rows: readonly StudentRow[]) {
      for (const row of rows) unanswered.set(row.id, row);
    },
    /**
     * Called after a save, with the rows as they were sent. `newest` are the scores that the server had just before: the
     * sheet now also shows what colleagues have entered since it was opened.
     */
    markSaved(rows: readonly ChangedRow[], newest: readonly SavedRow[]) {
      const sentRowOf = ({ id }: { id: string }) => rows.find(row => row.id === id);
      // The person may have gone on typing during the save. Only what differs from the sent scores is still unsaved.
      const typedSince = (grid.state.rows ?? []).map(row => ({
        ...toTypedRow(row),
        seen: sentRowOf(row) ?? savedRowOf(row),
        sent: undefined,
      }));
      unanswered.clear();
      savedRows = rowsOfAll(newest).map(row => {
        const sent = sentRowOf(row);
        return sent ? withTyped(row, sent, sent.changedColumns) : row;
      });
      // `grid.fill` would close the keypad.
      grid.state.rows = withTypedRows(typedSince);
      keepDraft(changedRows());
    },
  };
}
