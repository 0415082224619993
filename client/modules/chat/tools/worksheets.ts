/** The worksheets of a primary class, for its teachers, who hand them out and see how many students have done them. */
import { html } from 'lit-html';
import { reminderArguments, type Worksheet } from '../../../../contract/services/worksheets.ts';
import { offer } from '../../../frame/bridge.ts';
import { account, isAdmin } from '../../../frame/session.ts';
import { tell } from '../../../frame/shell.ts';
import { ask } from '../../../kit/ask.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { say, texts } from '../../../kit/messages.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { monthOf, periodBar } from '../../../kit/period.ts';
import { go, showConfirm } from '../../../kit/screens.ts';
import { usualColour } from '../../worksheets/entry.ts';
import type { Group } from '../state.ts';
import { createWorksheetCards, hasCatalogue, loadCatalogue, moduleAddress, server } from './worksheet-cards.ts';
import { showStatus } from './worksheet-status.ts';

/**
 * Opens the worksheet module, where the teacher hands out a worksheet. The module then calls `showWrkshtHw` (below), so
 * that this screen opens the day of the new worksheet. `place` is "12" for a section, or "c7" for a class without
 * sections.
 */
function handOut(group: Group, place: string) {
  if (!hasCatalogue()) return say('Please wait. Updating..', 'note');
  const query = { account: account.id, section: place, group: group.name };
  const address = `${moduleAddress}give?${new URLSearchParams(query)}`;
  const portrait = 'p';
  const returnsToChat = true;
  return tell('loadWorkSheet', address, usualColour, portrait, returnsToChat);
}
/**
 * Reminds the class of its worksheets. The call `standing` usually returns how far the students are with a worksheet, but
 * with `reminderArguments` it sends the reminder.
 */
async function remind(group: Group, place: string) {
  if (!(await showConfirm('Are you sure?', { about: `Notify: ${group.name}` }))) return;
  await ask(server.standing(reminderArguments(place, account.branch)), { successText: 'Notified Successfully' });
}
async function deleteOrRestore(sheet: Worksheet, { state, sheets }: ReturnType<typeof createWorksheetCards>) {
  if (!isAdmin && sheet.creatorId !== account.member) return say(texts.notAllowed);
  const deleted = !sheet.deleted;
  const about = `${deleted ? 'Delete' : 'Restore'}: ${sheet.topic}`;
  if (!(await showConfirm('Are you sure?', { about, danger: deleted }))) return undefined;
  const call = server.deleteWorksheet({ worksheet: sheet.id, deleted });
  const saved = await sheets.save(sheet, { deleted }, call, deleted ? texts.deleted : texts.updated);
  // A deleted worksheet is listed again, with "Restore", when its day is opened the next time.
  if (saved && deleted) state.justDeleted = [...state.justDeleted, sheet.id];
  return undefined;
}

export async function showWorksheets(group: Group) {
  await loadCatalogue();
  /** Shortens "2026-12-07" to "07", because all days are in the month that is chosen above them. */
  const dayNumber = (day: string) => day.slice(8);
  const list = createWorksheetCards(dayNumber);
  const state = store({ month: monthOf(schoolDay()) });
  /** Loads the days of a month and opens one of them: `dayToOpen`, or one near today. */
  async function load(month: typeof state.month, dayToOpen?: string) {
    const [year, monthNumber] = month.from.split('-');
    const call = server.daysOfGroup({ month: monthNumber, year, branch: group.branch, group: group.key });
    const reply = await ask(call, { coversPage: true });
    if (!reply) return false;
    const days = reply.days.map(({ day }) => day);
    state.month = month;
    Object.assign(list.state, { place: reply.place, days, day: '' });
    // Opens the last day with worksheets up to today. If there are worksheets only on later days, the last day opens.
    const day = dayToOpen ?? days.findLast(one => one <= schoolDay()) ?? days.at(-1);
    if (day) await list.open(day);
    return true;
  }
  const deleteOrRestoreButton = (sheet: Worksheet) =>
    html`<button class="tool" aria-label=${sheet.deleted ? 'Restore' : 'Delete'}
      @click=${() => deleteOrRestore(sheet, list)}>${icon(sheet.deleted ? 'refresh' : 'bin')}</button>`;
  const progressText = ({ deleted, done, students }: Worksheet) => (deleted ? 'Deleted' : `${done} out of ${students}`);
  const details = (sheet: Worksheet) => html`<p>${progressText(sheet)}</p>
  <div><button class="quiet" @click=${() => showStatus(sheet)}>Status</button>
    ${deleteOrRestoreButton(sheet)}</div>`;
  if (!(await load(state.month))) return;
  offer({ showWrkshtHw: ([day]) => load(monthOf(String(day)), String(day)) });
  go({
    title: `WS HW - ${group.name}`,
    cssClass: 'worksheets',
    hidesMenu: true,
    actions: () => [
      ...(list.state.days.length ? [{ label: 'Notify', run: () => remind(group, list.state.place) }] : []),
      { label: 'Hand out', run: () => handOut(group, list.state.place) },
    ],
    view: () =>
      html`${periodBar(state.month, load)}${
        list.state.days.length ? list.view(details) : noRows('worksheet', { text: 'No Records Found' })
      }`,
  });
}
