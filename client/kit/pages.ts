/** Long lists, ten rows at a time with the newest first: "Newer", the range on view, "Older". */
import { html, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { ask } from './ask.ts';
import { store } from './draw.ts';
import { icon } from './icons.ts';
import { say } from './messages.ts';

const size = 10;

interface Source<Row> {
  count(): Promise<{ result: number }>;
  /** "0" the first page, "1" the rows newer than the anchor's, "2" those that are older. */
  page(args: { direction: '0' | '1' | '2'; anchor: string }): Promise<{ schRes: Row[] }>;
}

interface Bar {
  first: number;
  last: number;
  total: number;
  newer(): unknown;
  /** None when there can be no older rows, whatever the total says. */
  older?: (() => unknown) | undefined;
}
export const pageBar = ({ first, last, total, newer, older }: Bar) => html`
  <nav class="pager" aria-label="Pages">
    <button class="quiet" ?disabled=${first <= 1} @click=${newer}>${icon('back')}Newer</button>
    <span role="status">Showing ${first}-${last} of ${total}</span>
    <button class="quiet" ?disabled=${!older || last >= total} @click=${older}>Older${icon('next')}</button>
  </nav>`;

export function createPages<Row extends { id: string }>(source: Source<Row>) {
  const state = store({ rows: [] as Row[], first: 0, total: 0 });
  const last = () => state.first + state.rows.length - 1;

  async function load(direction: '0' | '1' | '2', anchor = '0') {
    const reply = await ask(source.page({ direction, anchor }), { cover: true });
    const rows = reply?.schRes ?? [];
    // Rows that are gone since they were counted leave the page as it was.
    if (!rows.length) return;
    const first = { 0: 1, 1: Math.max(1, state.first - rows.length), 2: last() + 1 }[direction];
    Object.assign(state, { rows, first });
  }
  const newer = () => load('1', state.rows[0]!.id);
  const older = () => load('2', state.rows.at(-1)!.id);

  return {
    /** Counts and shows the first page. Without any records the person is told, and the answer is false. */
    async open() {
      const reply = await ask(source.count(), { cover: true });
      if (!reply || reply.result < 0) return false;
      Object.assign(state, { rows: [], first: 0, total: reply.result });
      if (!reply.result) {
        say('No Records Found', 'note');
        return false;
      }
      await load('0');
      return true;
    },
    /** After a row was saved: it is drawn with its new values. */
    change(row: Row, values: Partial<Row>) {
      state.rows = state.rows.map(one => (one === row ? { ...one, ...values } : one));
    },
    view: (draw: (row: Row) => TemplateResult) => html`
      ${pageBar({
        first: state.first,
        last: last(),
        total: state.total,
        newer,
        older: state.rows.length < size ? undefined : older,
      })}
      <ul class="list">${repeat(state.rows, row => row.id, draw)}</ul>`,
  };
}
