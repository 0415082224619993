/**
 * A list of records. It is loaded once; after that, each save changes its own row in the list.
 *
 *   const students = createRecords<Student>();
 *   const read = async () => (await ask(server.students({ place }), { coversPage: true }))?.students;
 *   if (await students.load(read)) go(screen);
 *   students.view(one => recordRow({ title: one.name, isCrossedOut: !!one.ended, open: () => show(one) }))
 *   await students.save(one, { ended: true }, server.endStudents({ students: [one.id], reason }))
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { type Call, savesSoFar } from '../remote/client.ts';
import { ask, isInBackground } from './ask.ts';
import { drawn, store } from './draw.ts';
import { icon } from './icons.ts';
import { type ListLooks, listOf } from './list.ts';
import { texts } from './messages.ts';
import { notLoaded } from './no-rows.ts';
import { createReading } from './reading.ts';
import { room } from './room.ts';
import { bringIntoSight } from './sight.ts';
import { tabBar } from './tabs.ts';

interface Looks<Row> extends ListLooks<Row> {
  /** Tells which rows match the filter above the list. */
  only?: (row: Row) => boolean;
  /** Compares two rows to sort the list. Without it the rows keep the server's order. */
  order?: (one: Row, other: Row) => number;
  /** The label of each tab above the list, with a test for the rows that the tab shows. */
  tabs?: Record<string, (row: Row) => boolean>;
}

export function createRecords<Row extends { id: string | number }>() {
  type Read = () => Promise<readonly Row[] | undefined>;
  const reading = createReading<readonly Row[]>();
  const state = store({ openedId: undefined as Row['id'] | undefined, tab: '' });
  const rows = () => reading.value ?? [];
  const change = (row: Pick<Row, 'id'>, values: Partial<Row>) => {
    reading.value = rows().map(one => (one.id === row.id ? { ...one, ...values } : one));
  };

  /** Returns a function that gives the row with its newest values, or with its last ones after it has left the list. */
  function follow(row: Row) {
    let latest = row;
    return () => {
      latest = rows().find(({ id }) => id === row.id) ?? latest;
      return latest;
    };
  }

  /** The rows on view, and the element that shows them. */
  let shown: readonly Row[] = [];
  let list: Element | undefined;
  const keepList = (element?: Element) => {
    list = element;
  };
  const currentIds = () => new Set(rows().map(({ id }) => id));
  /** Scrolls to the first row whose id is not among `idsBefore`. A list that was empty before is shown from its top. */
  async function showNew(idsBefore: ReturnType<typeof currentIds>) {
    await drawn();
    const newIndex = shown.findIndex(({ id }) => !idsBefore.has(id));
    const newRow = list?.children[newIndex];
    if (idsBefore.size && newRow) bringIntoSight(newRow);
  }

  /** The rows that were loaded last under each name, and how much had been saved before that. */
  const lastRows = new Map<string, { rows: readonly Row[]; savesBefore: number }>();
  /** Loads rows. If that fails, the last ones are shown again, unless something was saved since: they may be wrong. */
  async function readNamed(name: string, read: Read) {
    const savesBefore = savesSoFar();
    const rows = await read();
    if (rows) {
      lastRows.set(name, { rows, savesBefore });
      return rows;
    }
    const last = lastRows.get(name);
    const isSavedSince = last?.savesBefore !== savesSoFar();
    return isSavedSince ? undefined : last?.rows;
  }

  return {
    state,
    get rows() {
      return rows();
    },
    /** The rows on view, in their order. */
    get shown() {
      return shown;
    },
    /** True when the rows could not be loaded and there are no earlier ones to show. */
    get missing() {
      return reading.missing;
    },
    /**
     * Empties the list, whose rows may belong to another class, and loads it. Resolves to whether the rows came. If the
     * screen has several lists, as for its tabs, each needs a `name`: people who lose the network can then go back to the
     * lists that they have seen.
     */
    load(read: Read, name?: string) {
      state.openedId = undefined;
      return reading.open(name === undefined ? read : () => readNamed(name, read));
    },
    /** Shows rows that came with another reply. With `read` they are read again after a save, as those of `load`. */
    fill(rows: readonly Row[], read?: () => Promise<readonly Row[] | undefined>) {
      state.openedId = undefined;
      reading.fill(rows, read);
    },
    /**
     * Loads the rows again after another screen has changed them, and scrolls to a new one. In the background the list
     * stays where it is: a colleague may have added the row.
     */
    async refresh() {
      const idsBefore = currentIds();
      const scrolls = !isInBackground();
      const hasLoaded = await reading.refresh();
      if (scrolls) void showNew(idsBefore);
      return hasLoaded;
    },
    /** Like `load`, but the old rows stay until the new ones have come. */
    read: reading.read,
    change,
    /** For the screen of a single row: it shows changes that are saved while it is open. */
    follow,
    /**
     * Marks a row in the list as the one that was opened last. Without a row none is marked, as when the form for a new
     * record opens beside the list.
     */
    markOpened: (row?: Pick<Row, 'id'>) => {
      state.openedId = row?.id;
    },
    isOpenedLast: ({ id }: Row) => id === state.openedId,
    /** Whether the row's screen is open beside the list, as in a wide window. */
    isOpenBeside: ({ id }: Row) => WEB && room.fitsTwo && id === state.openedId,
    /** Adds a row at the end. An earlier row with the same id is removed. */
    add: (row: Row) => {
      const idsBefore = currentIds();
      reading.value = [...rows().filter(({ id }) => id !== row.id), row];
      void showNew(idsBefore);
    },
    remove: (row: Pick<Row, 'id'>) => {
      reading.value = rows().filter(({ id }) => id !== row.id);
    },
    /** Sends a change, and shows it in the row once the server has saved it. */
    async save(row: Row, values: Partial<Row>, call: Call<unknown>, successText: string = texts.updated) {
      const saved = await ask(call, { coversPage: true, successText });
      if (saved) change(row, values);
      return !!saved;
    },
    view(draw: (row: Row) => TemplateResult, { whenEmpty, only = () => true, order, tabs, ...looks }: Looks<Row> = {}) {
      if (reading.missing) return notLoaded(reading.refresh);
      const tabNames = Object.keys(tabs ?? {});
      const selectedTab = tabNames.includes(state.tab) ? state.tab : (tabNames[0] ?? '');
      const rowsOfTab = rows().filter(tabs?.[selectedTab] ?? (() => true));
      shown = order ? rowsOfTab.filter(only).sort(order) : rowsOfTab.filter(only);
      // `whenEmpty` says that nothing was added yet. That would be wrong when only the filter hides all rows.
      const emptyNote = rowsOfTab.length ? undefined : whenEmpty;
      const selectTab = (tab: string) => {
        state.tab = tab;
      };
      return html`
        ${tabNames.length ? tabBar(tabNames, selectedTab, selectTab) : ''}
        ${listOf(shown, draw, { ...looks, onElement: keepList, isLoaded: !!reading.value, whenEmpty: emptyNote })}`;
    },
  };
}

interface RecordRow {
  title: string;
  note?: string | undefined;
  /** Crosses out the title of a record that has ended or was cancelled. */
  isCrossedOut?: boolean | undefined;
  /** Marks the row, for example because it was opened last. */
  isMarked?: boolean;
  /** Stands before the text, such as a picture or a date. */
  beforeTitle?: unknown;
  /** Stands after the text, such as tags, figures or buttons. */
  afterTitle?: unknown;
  open?: (() => unknown) | undefined;
}
export function recordRow({ title, note, isCrossedOut, isMarked, beforeTitle, afterTitle, open }: RecordRow) {
  const noteLine = note ? html`<small>${note}</small>` : '';
  const text = html`${beforeTitle}<span class="text ${isCrossedOut ? 'struck' : ''}"><b>${title}</b>${noteLine}</span>`;
  return html`<li class="record" aria-current=${isMarked ? 'true' : nothing}>
    ${open ? html`<button class="row" @click=${open}>${text}</button>` : html`<div class="row">${text}</div>`}
    ${afterTitle}${open ? icon('next') : ''}</li>`;
}
/** A button that dials the number, or nothing when there is no number. */
export const dial = (name: string, phone: string | undefined) =>
  phone ? html`<a class="tool" href="tel:${phone}" aria-label="Call ${name}">${icon('phone')}</a>` : '';
