/**
 * Long lists, ten rows at a time with the newest first: "Newer", the range on view, "Older".
 *
 *   const sent = createPages({ count: () => server.getNoticeCount(), page: where => server.getNoticeList(where) });
 *   if (await sent.open()) go({ title: 'Notice', view: () => sent.view(noticeRow) });
 */
import { html, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { ask } from './ask.ts';
import { drawn, store } from './draw.ts';
import { icon } from './icons.ts';
import { say } from './messages.ts';
import { type Nothing, noRows, notLoaded } from './no-rows.ts';

const size = 10;

interface Where {
  /** "0" the first page, "1" the rows newer than the anchor's, "2" those that are older. */
  direction: '0' | '1' | '2';
  anchor: string;
  /** The place of the first wanted row, for sources that count. */
  first: number;
}
interface Source<Row, Counted> {
  /** What it brings beside the number, sums or filters, is kept as `counted`. */
  count(): Promise<Counted>;
  /** The number of rows, where the reply has no `result`. */
  total?(counted: Counted): number;
  page(where: Where): Promise<{ schRes: Row[] }>;
  /** Opens without any rows too. */
  empty?: boolean;
  /** Read from the device: the page stays free for taps. */
  here?: boolean;
}

interface Looks {
  /** The class of the list. */
  look?: string;
  label?: string;
  /** What is said when there are none. */
  none?: Nothing;
}

const pager = (first: number, last: number, total: number, turn: (to: '1' | '2') => unknown, more: boolean) => html`
  <nav class="pager" aria-label="Pages">
    <button class="quiet" ?disabled=${first <= 1} @click=${() => turn('1')}>${icon('back')}Newer</button>
    <span role="status">Showing ${total ? `${first}-${last}` : 0} of ${total}</span>
    <button class="quiet" ?disabled=${!more || last >= total} @click=${() => turn('2')}>Older${icon('next')}</button>
  </nav>`;

export function createPages<Row extends { id: string | number }, Counted extends object>(source: Source<Row, Counted>) {
  const state = store({
    /** Nothing while they are on their way, or could not be had. */
    rows: undefined as Row[] | undefined,
    first: 1,
    total: 0,
    /** Fewer than ten rows came: there can be no older ones, whatever the total says. */
    ended: false,
    failed: false,
    counted: undefined as Counted | undefined,
  });
  const { total = (counted: Counted) => Number('result' in counted ? counted.result : 0) } = source;
  const rows = () => state.rows ?? [];
  const last = () => state.first + rows().length - 1;
  const cover = !source.here;
  /** Of two that run side by side the newer counts. */
  let turn = 0;

  /** Whether the rows are there; what was on view stays when they can't be had. */
  async function load(
    direction: Where['direction'],
    anchor: string | number,
    first: number,
    page = source.page({ direction, anchor: String(anchor), first }),
  ) {
    const own = ++turn;
    const reply = await ask(page, { cover });
    if (own !== turn) return false;
    state.failed = !reply && !rows().length;
    const found = reply?.schRes ?? [];
    // Rows that are gone since they were counted leave the page as it was.
    if (found.length)
      Object.assign(state, {
        rows: found,
        first: direction === '1' ? Math.max(1, state.first - found.length) : first,
        ended: direction !== '1' && found.length < size,
      });
    else if (reply) state.rows ??= [];
    return found.length > 0;
  }
  async function turnTo(to: '1' | '2') {
    const anchor = rows().at(to === '1' ? 0 : -1);
    if (!anchor) return refresh();
    const found = await load(to, anchor.id, to === '1' ? Math.max(1, state.first - size) : last() + 1);
    if (!found) return undefined;
    // Another page is read from its top.
    await drawn();
    const list = document.querySelector('.screen:not(.covered) .pages');
    if (list && list.getBoundingClientRect().top < 0) list.scrollIntoView();
    return found;
  }
  /** Counts anew and shows the first page, or that from another place on; false when it could not be counted. */
  async function refresh(first = 1): Promise<boolean> {
    const own = ++turn;
    // The device answers both at once.
    const page = source.here ? source.page({ direction: '0', anchor: '0', first }) : undefined;
    const counted = await ask(source.count(), { cover });
    if (own !== turn) return false;
    const number = counted ? total(counted) : -1;
    if (number < 0) {
      state.failed = !rows().length;
      return false;
    }
    Object.assign(state, { counted, total: number, failed: false });
    if (!number) Object.assign(state, { rows: [], first: 1 });
    else {
      // Rows of another filter must not stand under the new sums.
      if (cover) state.rows = undefined;
      await load('0', '0', first, page);
    }
    return true;
  }

  return {
    state,
    refresh,
    /** Shows the first page. Without any records the person is told, and the answer is false unless it may be empty. */
    async open() {
      if (!(await refresh())) return false;
      if (!state.total) say('No Records Found', 'note');
      return state.total > 0 || !!source.empty;
    },
    /** After a row was saved: it is drawn with its new values. */
    change(row: Row, values: Partial<Row>) {
      state.rows = rows().map(one => (one.id === row.id ? { ...one, ...values } : one));
    },
    /** A new row is the newest. */
    add(row: Row) {
      if (state.first === 1) state.rows = [row, ...rows()];
      state.total++;
    },
    async remove(row: Row) {
      state.rows = rows().filter(one => one.id !== row.id);
      state.total--;
      if (!state.rows.length && state.total) await refresh();
    },
    view(draw: (row: Row) => TemplateResult, { look = 'list', label = 'Records', none = {} }: Looks = {}) {
      const { first, total, ended, failed } = state;
      if (failed) return notLoaded(() => refresh());
      const bar = pager(first, last(), total, turnTo, !ended);
      if (!rows().length) return html`${bar}${noRows('ledger', !!state.rows, none)}`;
      return html`${bar}<ul class="pages ${look}" aria-label=${label}>${repeat(rows(), row => row.id, draw)}</ul>`;
    },
  };
}
