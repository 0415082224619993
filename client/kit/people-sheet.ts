/**
 * A sheet of people with today's boxes: who is present, who came late.
 *
 *   const sheet = createPeopleSheet({ present: 'A/P', late: 'L' }, ['present']);   // an empty "A/P" reads "A"
 *   sheet.fill(students.map(one => ({ id: one.id, name: one.name, ticks: { present: true } })));
 *   // sheet.view() draws it, sheet.state.rows has what is ticked.
 */
import './people-sheet.css';
import { html } from 'lit-html';
import { readDraft, writeDraft } from './drafts.ts';
import { store } from './draw.ts';
import { icon } from './icons.ts';
import { type EmptyNote, noRowsYet } from './no-rows.ts';
import { room } from './room.ts';

export interface SheetRow<Box extends string> {
  id: string;
  name: string;
  ticks: Partial<Record<Box, boolean>>;
  /** Why the person is away: the row is tinted, and the reason can be read. */
  away?: string | undefined;
  /** Boxes that a first tap only opens. */
  locked?: readonly Box[];
}
interface Looks<Box extends string> {
  /** Above the rows, as "The Attendance is already taken". */
  notice?: string | undefined;
  /** The boxes that are shown; all when it is left out. */
  boxes?: readonly Box[];
  /** Before the boxes, where there is room: what was on other days. */
  earlier?: Record<string, (row: SheetRow<Box>) => string>;
  /** In place of the boxes: what there is to read about each person. */
  figures?: Record<string, (row: SheetRow<Box>) => unknown>;
  /** What is said where nobody is listed. */
  none?: EmptyNote;
}

/** What was tapped and not saved: boxes as they are now, and those that were opened. */
interface Taps<Box extends string> {
  ticks: Partial<Record<Box, boolean>>;
  opened?: readonly Box[];
}

/** `presence`: the boxes that stand for somebody's presence, so that an empty one says "absent". */
export function createPeopleSheet<const Boxes extends Record<string, string>>(
  boxes: Boxes,
  presence: readonly (keyof Boxes & string)[] = [],
) {
  type Box = keyof Boxes & string;
  type Row = SheetRow<Box>;
  const state = store({
    rows: undefined as readonly Row[] | undefined,
    /** Whose reason is open. */
    reason: '',
    /** The box that a keyboard comes to, as row and column; arrow keys lead to the others. */
    at: [0, 0] as readonly [number, number],
  });
  /** The rows as they were filled in, or saved; what differs is kept on the device under a name. */
  let before: readonly Row[] = [];
  /** Boxes that went out with a save, by their rows: until it is known to have ended well they count as tapped. */
  const doubted = new Map<string, readonly Box[]>();
  let draft = '';
  const isSame = (row: Row, other: Row | undefined) =>
    row === other ||
    (row.locked?.length === other?.locked?.length &&
      Object.keys(boxes).every(box => !row.ticks[box as Box] === !other?.ticks[box as Box]));
  const changed = () => (state.rows ?? []).filter((row, at) => !isSame(row, before[at]) || doubted.has(row.id));
  /** Only what was tapped: the other boxes of a person may be somebody else's meanwhile. */
  function tappedIn({ id, ticks }: Row) {
    const stood = before.find(row => row.id === id);
    const isTapped = (box: Box) => !ticks[box] !== !stood?.ticks[box] || doubted.get(id)?.includes(box);
    return (Object.keys(boxes) as Box[]).filter(isTapped);
  }
  function tapsOf(row: Row) {
    const { id, ticks, locked } = row;
    const opened = before.find(row => row.id === id)?.locked?.filter(box => !locked?.includes(box)) ?? [];
    return [id, { ticks: Object.fromEntries(tappedIn(row).map(box => [box, !!ticks[box]])), opened }];
  }
  function keep() {
    const rows = changed().map(tapsOf);
    if (draft) writeDraft(draft, rows.length ? JSON.stringify(Object.fromEntries(rows)) : '');
  }
  const withTaps = (row: Row, { ticks, opened = [] }: Taps<Box>): Row => ({
    ...row,
    ticks: { ...row.ticks, ...ticks },
    ...(row.locked && { locked: row.locked.filter(box => !opened.includes(box)) }),
  });
  function change(row: Row, values: Partial<Row>) {
    state.rows = state.rows?.map(one => (one.id === row.id ? { ...one, ...values } : one));
    keep();
  }
  function tap(row: Row, box: Box) {
    if (row.locked?.includes(box)) change(row, { locked: row.locked.filter(one => one !== box) });
    else change(row, { ticks: { ...row.ticks, [box]: !row.ticks[box] } });
  }

  function moveFocus(event: KeyboardEvent) {
    const by = { ArrowUp: [-1, 0], ArrowDown: [1, 0], ArrowLeft: [0, -1], ArrowRight: [0, 1] }[event.key];
    if (!by) return;
    const [row, column] = state.at;
    const table = event.currentTarget as HTMLTableElement;
    const next = table.tBodies[0]!.rows[row + by[0]!]?.querySelectorAll<HTMLElement>('.box')[column + by[1]!];
    event.preventDefault();
    next?.focus();
  }
  const boxOf = (row: Row, at: number, last: number) => (box: Box, column: number) => {
    const isNext = at === Math.min(state.at[0], last) && column === state.at[1];
    const locked = row.locked?.includes(box);
    const absent = !locked && !row.ticks[box] && presence.includes(box);
    const mark = (row.ticks[box] && icon('check')) || (locked && icon('lock')) || (absent && 'A') || '';
    return html`<td role="cell"><button class="box ${locked ? 'is-locked' : ''} ${absent ? 'is-absent' : ''}" role="checkbox"
      aria-checked=${!!row.ticks[box]} aria-label="${boxes[box]}, ${row.name}${locked ? ', locked' : ''}"
      tabindex=${isNext ? 0 : -1} @focus=${() => {
        state.at = [at, column];
      }}
      @click=${() => tap(row, box)}><i>${mark}</i></button></td>`;
  };
  function awayList(rows: readonly Row[]) {
    const away = rows.filter(row => row.away);
    const chosen = away.find(({ id }) => id === state.reason);
    if (!away.length) return '';
    return html`<section class="sheet-away"><h2>Students on leave</h2>
      <div class="choices">${away.map(
        ({ id, name }) =>
          html`<button class="chip" aria-expanded=${id === chosen?.id} @click=${() => {
            state.reason = id === state.reason ? '' : id;
          }}>${name}</button>`,
      )}</div>
      ${chosen ? html`<p role="status">${chosen.away}</p>` : ''}</section>`;
  }

  return {
    state,
    change,
    /** With the taps that were kept under a name and never saved. */
    fill(rows: readonly Row[] | undefined, name = '') {
      draft = name;
      before = rows ?? [];
      doubted.clear();
      const left: Record<string, Taps<Box>> = JSON.parse((name && readDraft(name)) || '{}');
      Object.assign(state, {
        rows: rows?.map(row => (left[row.id] ? withTaps(row, left[row.id]!) : row)),
        reason: '',
        at: [0, 0],
      });
      // Taps that were saved after all are none any more.
      if (rows) keep();
    },
    /** People with taps that nobody saved. */
    changed,
    isChanged: () => changed().length > 0,
    /** The taps go out: they may be stored from now on, also when no answer comes and they are taken back. */
    doubt() {
      for (const row of changed()) doubted.set(row.id, tappedIn(row));
    },
    /** These rows are saved, or their changes given up. */
    settle(rows = state.rows) {
      before = rows ?? [];
      doubted.clear();
      keep();
    },
    view({ notice, boxes: shown = Object.keys(boxes) as Box[], figures, earlier = {}, none }: Looks<Box> = {}) {
      const { rows } = state;
      const days = WEB && room.isWide ? Object.entries(earlier) : [];
      const heads = figures ? Object.keys(figures) : shown.map(box => boxes[box]);
      const cells = figures
        ? (row: Row) => Object.values(figures).map(figure => html`<td role="cell">${figure(row)}</td>`)
        : (row: Row, at: number) => shown.map(boxOf(row, at, rows!.length - 1));
      if (!rows?.length) return noRowsYet('people', !!rows, none);
      return html`${notice ? html`<p class="sheet-notice" role="status">${icon('alert')}${notice}</p>` : ''}
        ${awayList(rows)}
        <table class="people-sheet" role="table" @keydown=${figures ? undefined : moveFocus}>
          <thead role="rowgroup"><tr role="row"><th role="columnheader">Name</th>${days.map(([day]) => html`<th role="columnheader" class="earlier">${day}</th>`)}${heads.map(head => html`<th role="columnheader">${head}</th>`)}</tr></thead>
          <tbody role="rowgroup">${rows.map(
            (row, at) => html`<tr role="row" class=${row.away ? 'is-away' : ''}>
              <th role="rowheader"><small>${at + 1}</small>${row.name}</th>${days.map(([, letter]) => html`<td role="cell" class="earlier ${letter(row)}">${letter(row)}</td>`)}${cells(row, at)}</tr>`,
          )}</tbody></table>`;
    },
  };
}
