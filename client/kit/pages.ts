/**
 * Shows a long list in pages of ten rows, newest first, with buttons for newer and older rows.
 *
 *   const sent = createPages({ count: () => server.count(), page: request => server.notices(request) });
 *   if (await sent.open()) go({ title: 'Notice', view: () => sent.view(noticeRow) });
 */
import { html, type TemplateResult } from 'lit-html';
import { noAnchor, type PageRequest, pageSize } from '../../contract/pages.ts';
import { asReading } from '../remote/client.ts';
import { ask, isInBackground } from './ask.ts';
import { drawn } from './draw.ts';
import { icon } from './icons.ts';
import { type ListLooks, listOf } from './list.ts';
import { say } from './messages.ts';
import { notLoaded } from './no-rows.ts';
import { createReading } from './reading.ts';

interface WantedPage extends PageRequest {
  /** The position of the first wanted row in the whole list, from 1. Lists that are read from the device need it. */
  first: number;
}
interface Source<Row, Counted> {
  /** Asks how many rows there are. The whole reply, which may have sums or filters too, is kept as `counted`. */
  count(): Promise<Counted>;
  /** Finds the number of rows in a reply that has no field `count`. */
  totalOf?(counted: Counted): number;
  page(request: WantedPage): Promise<{ rows: Row[] }>;
  /** The screen also opens when there are no rows. */
  opensEmpty?: boolean;
  /** The rows are read from the device, which is fast: nothing covers the page meanwhile. */
  isOnDevice?: boolean;
}

type Turn = 'newer' | 'older';
interface Pager {
  /** The positions of the first and the last row on view, from 1. */
  first: number;
  last: number;
  total: number;
  hasOlder: boolean;
  turnTo(direction: Turn): unknown;
}
const pager = ({ first, last, total, hasOlder, turnTo }: Pager) => html`
  <nav class="pager" aria-label="Pages">
    <button class="quiet" ?disabled=${first <= 1} @click=${() => turnTo('newer')}>${icon('back')}Newer</button>
    <span role="status">Showing <span>${total ? `${first}-${last}` : 0} of ${total}</span></span>
    <button class="quiet" ?disabled=${!hasOlder || last >= total} @click=${() => turnTo('older')}>Older${icon('next')}</button>
  </nav>`;

interface Page<Row, Counted> {
  rows: readonly Row[];
  /** The position of the page's first row in the whole list, from 1. */
  first: number;
  /** How many rows the whole list has. */
  total: number;
  /** Fewer than ten rows came, so there are no older ones, even if `total` says so. */
  isLastPage: boolean;
  counted: Counted;
}

export function createPages<Row extends { id: string | number }, Counted extends object>(source: Source<Row, Counted>) {
  const reading = createReading<Page<Row, Counted>>();
  const countIn = (counted: Counted) => ('count' in counted ? Number(counted.count) : 0);
  const { totalOf = countIn } = source;
  const rows = () => reading.value?.rows ?? [];
  const callOptions = () => ({ coversPage: !source.isOnDevice && !isInBackground(), quiet: isInBackground() });
  function updatePage(change: (page: Page<Row, Counted>) => Partial<Page<Row, Counted>>) {
    if (reading.value) reading.value = { ...reading.value, ...change(reading.value) };
  }

  /** Counts the rows, and reads the page that begins at the row `first`. Undefined when it could not be loaded. */
  async function readPage(first: number): Promise<Page<Row, Counted> | undefined> {
    // Only the device looks at `first`. The server is always asked for the first page.
    const readRows = () => asReading(source.page({ direction: 'first', anchor: noAnchor, first }));
    const options = callOptions();
    // The device reads the rows while it counts them. The server is asked for rows only when it has some.
    const earlyReply = source.isOnDevice && readRows();
    const counted = await ask(asReading(source.count()), options);
    if (!counted) return undefined;
    const total = totalOf(counted);
    if (!total) return { rows: [], first, total, isLastPage: true, counted };
    const reply = await ask(earlyReply || readRows(), options);
    return reply && { rows: reply.rows, first, total, isLastPage: reply.rows.length < pageSize, counted };
  }
  /** Reads a page anew, and returns false when it could not be loaded. */
  const refresh = (first = 1) => reading.read(() => readPage(first));
  /** Reads the page with the next newer or older rows. Undefined when it could not be loaded. */
  async function readNext(current: Page<Row, Counted>, direction: Turn): Promise<Page<Row, Counted> | undefined> {
    const isNewer = direction === 'newer';
    const first = isNewer ? Math.max(1, current.first - pageSize) : current.first + current.rows.length;
    /** The row on view next to which the wanted rows lie. */
    const anchor = current.rows.at(isNewer ? 0 : -1)!;
    const reply = await ask(asReading(source.page({ direction, anchor: String(anchor.id), first })), callOptions());
    if (!reply) return undefined;
    const { rows } = reply;
    // No rows come if a colleague has deleted them, or the row next to which they were looked up.
    if (!rows.length) return readPage(1);
    const isShort = rows.length < pageSize;
    // If a colleague has deleted newer rows, fewer than ten may be left. The list then begins with them.
    if (isNewer) return { ...current, rows, first: isShort ? 1 : first, isLastPage: false };
    return { ...current, rows, first, isLastPage: isShort };
  }
  async function turnTo(direction: Turn) {
    const current = reading.value;
    if (!current?.rows.length) return refresh();
    const pressed = document.activeElement;
    const turned = await reading.read(() => readNext(current, direction));
    if (!turned) return undefined;
    // People read a new page from its top.
    await drawn();
    // On the first and the last page, the pressed button is disabled and loses the focus. The other button gets it.
    if (pressed?.matches('.pager :disabled')) pressed.parentElement!.querySelector<HTMLElement>(':enabled')?.focus();
    const list = document.querySelector('.screen:not(.covered) .pages');
    if (list && list.getBoundingClientRect().top < 0) list.scrollIntoView();
    return turned;
  }

  return {
    /** The page on view; undefined until it has loaded. */
    get page() {
      return reading.value;
    },
    refresh,
    /** Shows the first page, and returns whether the screen may open. When there are no records, the person is told. */
    async open() {
      if (!(await refresh())) return false;
      const isEmpty = !reading.value?.total;
      if (isEmpty) say('No Records Found', 'empty');
      return !isEmpty || !!source.opensEmpty;
    },
    /** Shows the new values of a row that was saved. */
    change: (row: Row, values: Partial<Row>) =>
      updatePage(page => ({ rows: page.rows.map(one => (one.id === row.id ? { ...one, ...values } : one)) })),
    /** Removes a row that was deleted. */
    async remove(row: Row) {
      updatePage(page => ({ rows: page.rows.filter(one => one.id !== row.id), total: page.total - 1 }));
      if (!rows().length && reading.value?.total) await refresh();
    },
    view(draw: (row: Row) => TemplateResult, { cssClass = 'list', ...looks }: ListLooks<Row> = {}) {
      if (reading.failed && !rows().length) return notLoaded(() => refresh());
      const { first = 1, total = 0, isLastPage = false } = reading.value ?? {};
      const bar = pager({ first, last: first + rows().length - 1, total, hasOlder: !isLastPage, turnTo });
      return html`${bar}${listOf(rows(), draw, { ...looks, cssClass: `pages ${cssClass}`, isLoaded: !!reading.value })}`;
    },
  };
}
