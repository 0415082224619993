/**
 * A list of records: loaded once, then kept right row by row as they are saved.
 *
 *   const students = createRecords<Student>();
 *   if (await students.load(async () => (await ask(server.students({ place }), { cover: true }))?.students)) go(screen);
 *   students.view(one => recordRow({ title: one.name, struck: !!one.ended, open: () => show(one) }))
 *   await students.save(one, { ended: '1' }, server.endStudents({ id: [one.id], reason }))
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { ask } from './ask.ts';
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
  /** Which rows the filter over the list lets through. */
  only?: (row: Row) => boolean;
  /** Sorts the rows; otherwise they stand as the server sent them. */
  order?: (one: Row, other: Row) => number;
  /** Tabs, each with the rows that it shows. */
  tabs?: Record<string, (row: Row) => boolean>;
}

export function createRecords<Row extends { id: string | number }>() {
  const reading = createReading<readonly Row[]>();
  const state = store({ openedId: undefined as Row['id'] | undefined, tab: '' });
  const rows = () => reading.value ?? [];
  const change = (row: Pick<Row, 'id'>, values: Partial<Row>) => {
    reading.value = rows().map(one => (one.id === row.id ? { ...one, ...values } : one));
  };

  /** Answers a function that finds the newest values of a row. Once the list has it no longer, its last ones stay. */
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
  const knownIds = () => new Set(rows().map(({ id }) => id));
  /** Scrolls to a row that was not there before. */
  async function showNew(before: ReturnType<typeof knownIds>) {
    await drawn();
    const at = shown.findIndex(({ id }) => !before.has(id));
    const row = list?.children[at];
    if (before.size && row) bringIntoSight(row);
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
    /** The rows could not be loaded, and there are none from before. */
    get missing() {
      return reading.missing;
    },
    /** Loads the rows, and answers whether they came. The old ones go first: they may belong to another class. */
    load(read: () => Promise<readonly Row[] | undefined>) {
      state.openedId = undefined;
      return reading.open(read);
    },
    /** Shows rows that came with another reply. */
    fill(rows: readonly Row[]) {
      state.openedId = undefined;
      reading.fill(rows);
    },
    /** Loads the rows again, for what was changed on another screen. */
    async refresh() {
      const before = knownIds();
      const isThere = await reading.refresh();
      void showNew(before);
      return isThere;
    },
    /** Like `load`, but the old rows stay until the new ones have come. */
    read: reading.read,
    change,
    /** For the screen of one row, which shows what is saved meanwhile. */
    follow,
    /** Remembers which row was opened last: the list marks it. */
    markOpened: (row: Row) => {
      state.openedId = row.id;
    },
    isOpenedLast: ({ id }: Row) => id === state.openedId,
    /** The row whose screen is open beside the list. */
    isOpenBeside: ({ id }: Row) => WEB && room.fitsTwo && id === state.openedId,
    add: (row: Row) => {
      const before = knownIds();
      reading.value = [...rows().filter(({ id }) => id !== row.id), row];
      void showNew(before);
    },
    remove: (row: Pick<Row, 'id'>) => {
      reading.value = rows().filter(({ id }) => id !== row.id);
    },
    /** Sends a change, and shows it in the row once the server has saved it. */
    async save(row: Row, values: Partial<Row>, call: Promise<unknown>, done: string = texts.updated) {
      const saved = await ask(call, { cover: true, done });
      if (saved) change(row, values);
      return !!saved;
    },
    view(draw: (row: Row) => TemplateResult, { none, only = () => true, order, tabs, ...looks }: Looks<Row> = {}) {
      if (reading.missing) return notLoaded(reading.refresh);
      const names = Object.keys(tabs ?? {});
      const tab = names.includes(state.tab) ? state.tab : (names[0] ?? '');
      const all = rows().filter(tabs?.[tab] ?? (() => true));
      shown = order ? all.filter(only).sort(order) : all.filter(only);
      return html`
        ${
          names.length
            ? tabBar(names, tab, tab => {
                state.tab = tab;
              })
            : ''
        }
        ${listOf(shown, draw, { ...looks, onElement: keepList, isLoaded: !!reading.value, none: all.length ? undefined : none })}`;
    },
  };
}

interface RecordRow {
  title: string;
  note?: string | undefined;
  /** Over or cancelled: crossed out. */
  struck?: boolean | undefined;
  /** The one that was opened last. */
  current?: boolean;
  /** Before the text: a picture or a date. */
  start?: unknown;
  /** After it: tags, figures, tools. */
  end?: unknown;
  open?(): unknown;
}
export function recordRow({ title, note, struck, current, start, end, open }: RecordRow) {
  const text = html`${start}<span class="text ${struck ? 'struck' : ''}"><b>${title}</b>${note ? html`<small>${note}</small>` : ''}</span>`;
  return html`<li class="record" aria-current=${current ? 'true' : nothing}>
    ${open ? html`<button class="row" @click=${open}>${text}</button>` : html`<div class="row">${text}</div>`}
    ${end}${open ? icon('next') : ''}</li>`;
}
/** Dials the number. */
export const dial = (name: string, phone: string | undefined) =>
  phone ? html`<a class="tool" href="tel:${phone}" aria-label="Call ${name}">${icon('phone')}</a>` : '';
