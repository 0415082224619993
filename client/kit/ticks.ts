/**
 * The rows of a sheet with boxes to tick, and which of them differ from the server's. The device keeps the unsaved taps
 * as a draft.
 */
import { readDraft, writeDraft } from './drafts.ts';
import { store } from './draw.ts';

export interface SheetRow<Box extends string> {
  id: string;
  name: string;
  ticks: Partial<Record<Box, boolean>>;
  /** Why the person is away. The row is then tinted, and the person is listed above the rows with this reason. */
  awayReason?: string | undefined;
  /** Locked boxes: a first tap unlocks one, the next tap changes it. */
  locked?: readonly Box[];
}

/** The unsaved taps on the boxes of one person. Phones keep them in drafts, so the names of the fields stay. */
interface Taps<Box extends string> {
  /** Whether each tapped box is ticked now. */
  ticks: Partial<Record<Box, boolean>>;
  /** The locked boxes that a tap has unlocked. */
  opened?: readonly Box[];
}
const withTaps = <Box extends string>(row: SheetRow<Box>, { ticks, opened = [] }: Taps<Box>): SheetRow<Box> => ({
  ...row,
  ticks: { ...row.ticks, ...ticks },
  ...(row.locked && { locked: row.locked.filter(box => !opened.includes(box)) }),
});

/**
 * With `areOneValue`, the boxes of a row stand for a single value, such as present, late or absent. A tap on one of them
 * then also decides about the others, whatever colleagues have saved there meanwhile. A tick includes the boxes before
 * it: who is late is present, and who is absent is not late.
 */
export function createTicks<Box extends string>(boxes: readonly Box[], { areOneValue = false } = {}) {
  type Row = SheetRow<Box>;
  const state = store({ rows: undefined as readonly Row[] | undefined });
  /** The rows as the server has them. */
  let savedRows: readonly Row[] = [];
  /**
   * The boxes that a save has sent, by the id of their row, until the server confirms them. If no answer comes, the server
   * may have saved them all the same. So a box that the person then sets back still counts as changed, and the next save
   * sends it again.
   */
  const unconfirmed = new Map<string, readonly Box[]>();
  let draftName = '';

  /** The boxes of which one tick is enough to tick this box. */
  const boxesFrom = (box: Box) => (areOneValue ? boxes.slice(boxes.indexOf(box)) : [box]);
  const isTicked = (row: Row | undefined, box: Box) => boxesFrom(box).some(one => row?.ticks[one]);

  const savedRowOf = ({ id }: Row) => savedRows.find(row => row.id === id);
  /** Whether a row is as the server has it. A box that was unlocked counts as a change, even without a new tick. */
  const isSame = (row: Row, saved: Row | undefined) =>
    row === saved ||
    (row.locked?.length === saved?.locked?.length && boxes.every(box => isTicked(row, box) === isTicked(saved, box)));
  const changedRows = () => (state.rows ?? []).filter(row => !isSame(row, savedRowOf(row)) || unconfirmed.has(row.id));
  function tappedBoxes(row: Row) {
    const savedRow = savedRowOf(row);
    const sent = unconfirmed.get(row.id);
    const tapped = boxes.filter(box => isTicked(row, box) !== isTicked(savedRow, box) || sent?.includes(box));
    return areOneValue && tapped.length ? boxes : tapped;
  }

  /** The draft has only the boxes that the person has decided about: colleagues may change the others meanwhile. */
  function keepDraft() {
    if (!draftName) return;
    const rows = changedRows().map(row => {
      // As they were tapped: who was absent and is not late after all is absent again.
      const ticks = Object.fromEntries(tappedBoxes(row).map(box => [box, !!row.ticks[box]]));
      const opened = savedRowOf(row)?.locked?.filter(box => !row.locked?.includes(box)) ?? [];
      return [row.id, { ticks, opened }];
    });
    writeDraft(draftName, rows.length ? JSON.stringify(Object.fromEntries(rows)) : '');
  }
  function change(row: Row, values: Partial<Row>) {
    state.rows = state.rows?.map(one => (one.id === row.id ? { ...one, ...values } : one));
    keepDraft();
  }

  function markSaved(rows: readonly Row[]) {
    savedRows = rows;
    unconfirmed.clear();
    keepDraft();
  }

  return {
    state,
    isTicked,
    tap(row: Row, box: Box) {
      if (row.locked?.includes(box)) {
        change(row, { locked: row.locked.filter(one => one !== box) });
        return;
      }
      const unticked = Object.fromEntries(boxesFrom(box).map(one => [one, false]));
      change(row, { ticks: { ...row.ticks, ...unticked, [box]: !isTicked(row, box) } });
    },
    /** Shows these rows, with the unsaved taps of the draft `name`. */
    fill(rows: readonly Row[] | undefined, name = '') {
      draftName = name;
      savedRows = rows ?? [];
      unconfirmed.clear();
      const draft = name && readDraft(name);
      const taps: Record<string, Taps<Box>> = draft ? JSON.parse(draft) : {};
      state.rows = rows?.map(row => (taps[row.id] ? withTaps(row, taps[row.id]!) : row));
      // Some of these taps may have been saved although no answer came: the draft drops them.
      if (rows) keepDraft();
    },
    /** The rows with unsaved taps. */
    changedRows,
    isChanged: () => changedRows().length > 0,
    /** Has to be called before a save sends the taps. */
    markUnconfirmed() {
      for (const row of changedRows()) unconfirmed.set(row.id, tappedBoxes(row));
    },
    /** Has to be called after a save, with the rows as they were sent. The draft keeps only later taps. */
    markSaved,
    /**
     * Called when the person leaves without saving, which empties the draft. The rows keep their ticks, because the sheet
     * closes and is filled anew when it is opened again.
     */
    dropChanges: () => markSaved(state.rows ?? []),
  };
}
