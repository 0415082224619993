/**
 * A page in a wide window: lists are tables, and stay beside what they open; a keyboard does all that a mouse does. A phone
 * never loads it.
 */
import { html } from 'lit-html';
import { shell } from '../frame/shell.ts';
import { drawn, wait } from './draw.ts';
import { recordTable } from './record-table.ts';
import { room, type Table } from './room.ts';
import { scoreTable } from './score-table.ts';
import { goBack, isOnTop, type Screen, screenAside, screenOnTop } from './screens.ts';
import { settings } from './settings.ts';

const widths = { table: 600, two: 660 };

function drawTable<Row>(rows: readonly Row[], { columns, open, struck }: Table<Row>, label: string) {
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
  room.heldList = list;
  if (await leaveUpTo(list)) {
    await drawn();
    control.click();
    // The list keeps its place until what the click opens is there, which may take a while.
    for (let waited = 0; isOnTop(list) && waited < 20; waited++) await wait(100);
  }
  room.heldList = undefined;
}

const onTop = '.screen:not(.covered)';
/** What a screen is there for, as its foot says. */
const mainButton = () => document.querySelector<HTMLButtonElement>(`${onTop} > .do .main:last-child`);
/** Enter saves from every field, as a form does by itself; from a text of several lines with Ctrl. So does Ctrl+S. */
function saveByKey(event: KeyboardEvent) {
  const target = event.target as HTMLElement;
  const withKey = event.ctrlKey || event.metaKey;
  const isField = target.matches('.score-table input, .form input, .screen :is([role=checkbox], [role=radio])');
  const isEnter = event.key === 'Enter' && (withKey || (isField && !target.matches('form input')));
  if (event.repeat || !(isEnter || (withKey && event.key.toLowerCase() === 's'))) return;
  event.preventDefault();
  if (document.querySelector('.layer')) return;
  const button = mainButton();
  // What was typed is taken once its field is left.
  if (button && target.matches('input')) target.blur();
  button?.click();
}
/** Arrows and Enter lead through the rows of a table, and in a sheet from cell to cell. */
const steps: Record<string, [number, number]> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
  Enter: [1, 0],
};
function moveInTable(event: KeyboardEvent) {
  const target = event.target as HTMLElement;
  const [down, right] = steps[event.key] ?? [0, 0];
  const cell = target.closest<HTMLTableCellElement>('.records td, .score-table td');
  if (!cell || !(down || right) || event.ctrlKey || event.metaKey) return false;
  const isInput = target instanceof HTMLInputElement;
  if (event.key === 'Enter' && !isInput) return false;
  // Within what is typed, the arrows are its own.
  if (right && isInput) {
    const from = target.selectionStart;
    const to = target.selectionEnd;
    const all = target.value.length;
    const isWhole = from === 0 && to === all;
    if (!isWhole && (right < 0 ? to !== 0 : from !== all)) return false;
  }
  const row = cell.parentElement as HTMLTableRowElement;
  const next = (row.parentElement as HTMLTableSectionElement).rows[
    row.sectionRowIndex + (event.shiftKey ? -down : down)
  ];
  const found = next?.cells[cell.cellIndex + right]?.querySelector<HTMLElement>('input, button, a');
  if (!found) return false;
  event.preventDefault();
  found.focus();
  return true;
}

/** In the small frame beside another module, what leads far away only shows what there is. */
const leadsAway = '.by .page, .by b, .banner';
function clickSmall(event: Event) {
  if (!document.body.matches('.miniLayout') || !(event.target as Element).closest(leadsAway)) return;
  event.preventDefault();
  event.stopPropagation();
}
const setLayout = (small: boolean) => () => {
  document.body.classList.toggle('miniLayout', small);
};
Object.assign(window, { setMiniLayout: setLayout(true), setMaxLayout: setLayout(false) });

room.drawTable = drawTable;
room.drawScores = scoreTable;

const app = document.getElementById('app')!;
app.addEventListener('click', clickSmall, { capture: true });
app.addEventListener('click', clickAside, { capture: true });
window.addEventListener('keydown', event => {
  if (!event.defaultPrevented && !moveInTable(event)) saveByKey(event);
});
new ResizeObserver(() => {
  const width = app.clientWidth;
  // Only where the style sheet for wide windows holds too.
  room.hasMenu = matchMedia('(min-width: 40rem)').matches;
  room.isWide = room.hasMenu && width >= widths.table;
  room.fitsTwo = width >= widths.two;
}).observe(app);
setLayout(!!shell.isBeside?.(settings.item))();
