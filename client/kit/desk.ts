/** A page in a wide window: lists are tables, and stay beside what they open. A phone never loads it. */
import { html } from 'lit-html';
import { shell } from '../frame/shell.ts';
import { drawn, wait } from './draw.ts';
import { recordTable } from './record-table.ts';
import { room, type Table } from './room.ts';
import { goBack, isOnTop, type Screen, screenAside, screenOnTop } from './screens.ts';
import { settings } from './settings.ts';

const widths = { table: 600, two: 740 };

function table<Row>(rows: readonly Row[], { columns, open, struck }: Table<Row>, label: string) {
  // Beside what it opened, a list is as narrow as on a phone.
  if (screenAside()) return undefined;
  // What nobody has entered needs no column.
  const [[title, name], ...others] = Object.entries(columns).filter(([, cell]) => rows.some(cell)) as [Column<Row>];
  const first = (row: Row) =>
    open ? html`<button class="opens" @click=${() => open(row)}>${name(row)}</button>` : name(row);
  return recordTable(rows, Object.fromEntries([[title, first], ...others]), struck, label);
}
type Column<Row> = [string, (row: Row) => unknown];

async function leaveUpTo(list: Screen) {
  while (!isOnTop(list)) {
    const screen = screenOnTop();
    await goBack();
    if (isOnTop(screen)) return false;
  }
  return true;
}
/** A click in the list beside closes what is open first, which may ask; then it does what it always does. */
async function clickAside(event: Event) {
  const control = (event.target as Element).closest<HTMLElement>('.aside.covered :is(button, a)');
  const list = screenAside();
  if (!control || !list) return;
  event.preventDefault();
  event.stopPropagation();
  room.held = list;
  if (await leaveUpTo(list)) {
    await drawn();
    control.click();
    for (let waited = 0; isOnTop(list) && waited < 20; waited++) await wait(100);
  }
  room.held = undefined;
}

/** In the small frame beside another module, what leads far away only shows what there is. */
const leadsAway = '.by .page, .banner';
function clickSmall(event: Event) {
  if (!document.body.matches('.miniLayout') || !(event.target as Element).closest(leadsAway)) return;
  event.preventDefault();
  event.stopPropagation();
}
const setLayout = (small: boolean) => () => void document.body.classList.toggle('miniLayout', small);
Object.assign(window, { setMiniLayout: setLayout(true), setMaxLayout: setLayout(false) });

const app = document.getElementById('app')!;
app.addEventListener('click', clickSmall, { capture: true });
app.addEventListener('click', event => void clickAside(event), { capture: true });
new ResizeObserver(() => {
  const width = app.clientWidth;
  Object.assign(room, { forTwo: width >= widths.two, table: width >= widths.table ? table : undefined });
}).observe(app);
setLayout(!!shell.isBeside?.(settings.item))();
