/**
 * What pages do in a wide window: lists are tables and stay beside the record that they opened, and everything works
 * with the keyboard. Phones never load this file.
 */
import { html } from 'lit-html';
import { shell } from '../frame/shell.ts';
import { drawn, wait } from './draw.ts';
import { recordTable } from './record-table.ts';
import { room, type Table } from './room.ts';
import { scoreTable } from './score-table.ts';
import { goBackTo, isOnTop, putScreensAside, screenAside, takeScreensBack } from './screens.ts';
import { settings } from './settings.ts';

/** From these widths in pixels on, lists are tables, and two screens fit side by side. */
const widths = { table: 600, twoScreens: 660 };

function drawTable<Row>(
  rows: readonly Row[],
  { columns, open, canOpen = () => true, isCrossedOut }: Table<Row>,
  label: string,
) {
  // A list beside an open record is as narrow as on a phone.
  if (screenAside()) return undefined;
  // A column without any value is left out.
  const filledColumns = Object.entries(columns).filter(([, cellOf]) => rows.some(cellOf));
  // The first column has the names, and a click on a name opens the record.
  const [title, nameOf] = filledColumns[0]!;
  const nameCell = (row: Row) =>
    open && canOpen(row) ? html`<button class="opens" @click=${() => open(row)}>${nameOf(row)}</button>` : nameOf(row);
  return recordTable(rows, { ...Object.fromEntries(filledColumns), [title]: nameCell }, isCrossedOut, label);
}

/** Handles a click in the list beside an open record: closes the record, which may ask first, and repeats the click. */
async function clickAside(event: Event) {
  const control = (event.target as Element).closest<HTMLElement>('.aside.covered :is(button, a)');
  const list = screenAside();
  if (!control || !list) return;
  event.preventDefault();
  event.stopPropagation();
  // The list keeps its place until the clicked record has opened, but no longer than two seconds.
  room.heldList = list;
  if (await goBackTo(list)) {
    await drawn();
    // The closed record has given the focus back to its own row. The next one has to find it on the clicked row.
    control.focus({ preventScroll: true });
    control.click();
    for (let waited = 0; isOnTop(list) && waited < 20; waited++) await wait(100);
  }
  room.heldList = undefined;
}

/**
 * The main button of the open screen, such as "Save". It stands at the foot, or in a form that has a list below it. Other
 * buttons in a form, such as "ReAppoint", have the type "button".
 */
const mainButton = () =>
  document.querySelector<HTMLButtonElement>(
    '.screen:not(.covered) > .do .main:last-child, .screen:not(.covered, :has(> .do)) form > .main:not([type=button])',
  );
/**
 * Where Enter saves. On a radio button that isn't chosen yet, and on a box that is no cell of a sheet, Enter presses the
 * button instead: otherwise it would save the form without what the person has just wanted to choose.
 */
const fields = '.score-table input, .form input, .people-sheet [role=checkbox], [role=radio][aria-checked=true]';
/**
 * Presses the main button: on Enter in a field, and anywhere on Ctrl+Enter or Ctrl+S. In a <form> the browser itself
 * saves on Enter.
 */
function saveByKey(event: KeyboardEvent) {
  const target = event.target as HTMLElement;
  const hasCtrl = event.ctrlKey || event.metaKey;
  const isField = target.matches(fields);
  const isSavedByBrowser = target.matches('form input');
  const isEnter = event.key === 'Enter' && (hasCtrl || (isField && !isSavedByBrowser));
  const isCtrlS = hasCtrl && event.key.toLowerCase() === 's';
  if (event.repeat || !(isEnter || isCtrlS)) return;
  event.preventDefault();
  // A question or a menu lies over the screen.
  if (document.querySelector('.layer')) return;
  const button = mainButton();
  // Some fields take over their text only when they are left.
  if (button && target.matches('input')) target.blur();
  button?.click();
}
/** By key: how many rows down and cells to the right the focus moves, in tables and in sheets of scores. */
const steps: Record<string, [number, number]> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
  Enter: [1, 0],
};
/**
 * Whether Left or Right moves the cursor within the text. At the end of the text, or while all of it is selected, the key
 * goes on to the next cell instead.
 */
function staysInText({ selectionStart, selectionEnd, value }: HTMLInputElement, right: number) {
  const isAllSelected = selectionStart === 0 && selectionEnd === value.length;
  const isAtEnd = right < 0 ? selectionEnd === 0 : selectionStart === value.length;
  return !isAllSelected && !isAtEnd;
}
/** Moves the focus to the next cell in the direction of the key, if there is one. Returns whether it has moved. */
function moveInTable(event: KeyboardEvent) {
  const target = event.target as HTMLElement;
  const step = steps[event.key];
  const cell = target.closest<HTMLTableCellElement>('.records td, .score-table td');
  if (!step || !cell || event.ctrlKey || event.metaKey) return false;
  const [down, right] = step;
  const isInput = target instanceof HTMLInputElement;
  // On a button or a link, Enter presses it.
  if (event.key === 'Enter' && !isInput) return false;
  if (right && isInput && staysInText(target, right)) return false;

  const row = cell.parentElement as HTMLTableRowElement;
  const { rows } = row.parentElement as HTMLTableSectionElement;
  // Shift and Enter go up.
  const rowStep = event.key === 'Enter' && event.shiftKey ? -1 : down;
  const next = rows[row.sectionRowIndex + rowStep];
  const control = next?.cells[cell.cellIndex + right]?.querySelector<HTMLElement>('input, button, a');
  if (!control) return false;
  event.preventDefault();
  control.focus();
  return true;
}

/**
 * The author and the page of a post, and the advertising banners. They do nothing while the posts are a small frame
 * beside another module, because they would replace that module.
 */
const farLinks = '.by .page, .by b, .banner';
function stopFarLinks(event: Event) {
  if (!document.body.matches('.miniLayout') || !(event.target as Element).closest(farLinks)) return;
  event.preventDefault();
  event.stopPropagation();
}
function setMiniLayout() {
  // The shell also calls this when another module opens beside the small frame. What was opened in there then stays.
  const wasLarge = !document.body.matches('.miniLayout');
  document.body.classList.add('miniLayout');
  if (wasLarge) putScreensAside();
}
function setMaxLayout() {
  document.body.classList.remove('miniLayout');
  takeScreensBack();
}
// With these functions the shell says whether the page is a small frame beside another module.
Object.assign(window, { setMiniLayout, setMaxLayout });

room.drawTable = drawTable;
room.drawScores = scoreTable;

const app = document.getElementById('app')!;
app.addEventListener('click', stopFarLinks, { capture: true });
app.addEventListener('click', clickAside, { capture: true });
window.addEventListener('keydown', event => {
  if (event.defaultPrevented) return;
  // In a sheet of scores, Enter goes down to the next row. Only in the last row it saves.
  const hasMoved = moveInTable(event);
  if (!hasMoved) saveByKey(event);
});
new ResizeObserver(() => {
  const width = app.clientWidth;
  // The style sheet wide.css uses the same width.
  room.hasMenu = matchMedia('(min-width: 40rem)').matches;
  room.isWide = room.hasMenu && width >= widths.table;
  room.fitsTwo = width >= widths.twoScreens;
}).observe(app);
if (shell.isBeside?.(settings.menuItem)) setMiniLayout();
