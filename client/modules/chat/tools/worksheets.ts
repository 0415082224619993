/** A teacher looks after the worksheets of a primary class: who has done them, and what they coloured. */
import { html } from 'lit-html';
import { askReminder, askStanding, isPicture, type Standing } from '../../../../contract/services/worksheets.ts';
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
import { isColouring, usualColour } from '../../worksheets/entry.ts';
import type { Group } from '../state.ts';
import { createSheets, entryOf, loadCatalogue, module, pictureFor, type Sheet, server } from './worksheet-cards.ts';

/** The worksheet module knows what can be handed out; it tells the day when that was done. */
function handOut(group: Group, place: string) {
  if (!window.wrkshtArr) return say('Please wait. Updating..', 'note');
  const page = { account: account.id, section: place, group: group.name };
  return tell('loadWorkSheet', `${module}give?${new URLSearchParams(page)}`, usualColour, 'p', true);
}
async function remind(group: Group, place: string) {
  if (!(await showConfirm('Are you sure?', false, `Notify: ${group.name}`))) return;
  await ask(server.standing(askReminder(place, account.branch)), { done: 'Notified Successfully' });
}
async function erase(sheet: Sheet, { sheets }: ReturnType<typeof createSheets>) {
  if (!isAdmin && sheet.creatorId !== account.member) return say(texts.notAllowed);
  const deleted = !sheet.deleted;
  if (!(await showConfirm('Are you sure?', deleted, `${deleted ? 'Delete' : 'Restore'}: ${sheet.topic}`)))
    return undefined;
  const call = server.deleteWorksheet({ worksheet: sheet.id, deleted });
  const saved = await sheets.save(sheet, { deleted }, call, deleted ? texts.deleted : texts.updated);
  // A deleted worksheet is listed again, with "Restore", when its day is opened the next time.
  if (saved && deleted) sheets.remove(sheet);
  return undefined;
}

/** Who has done a worksheet, and where one is coloured, each colouring. */
async function showStatus(sheet: Sheet) {
  const reply = await ask(server.standing(askStanding(sheet)));
  if (!reply) return;
  const { students } = reply;
  const done = students.filter(({ submitted }) => submitted);
  const entry = entryOf(sheet);
  const colours = !!entry && isColouring(entry);
  const state = store({
    /** Whose colouring is on view. */
    shown: undefined as Standing[number] | undefined,
    picture: '',
  });

  async function showColouring(row: Standing[number]) {
    if (!row.submitted) return say('No records found');
    const reply = await ask(server.colouring({ submission: row.submission }), { cover: true });
    const [found] = reply?.pictures ?? [];
    if (!found) return undefined;
    Object.assign(state, { shown: row, picture: isPicture(found.picture) ? found.picture : '' });
    return state.picture ? undefined : noPicture();
  }
  /** What was handed in is no picture, or one that can't be drawn. */
  function noPicture() {
    state.picture = '';
    say('This picture could not be shown');
  }
  /** Goes on to the next colouring, or back, round and round. */
  function turn(by: 1 | -1) {
    const before = by > 0 ? -1 : 0;
    const at = state.shown ? done.indexOf(state.shown) : before;
    const next = done.at((at + by) % done.length);
    return next && showColouring(next);
  }

  const colouring = () => html`<div class="colouring">
      <div class="paper">${
        state.picture
          ? html`<img src=${state.picture} alt="Colouring of ${state.shown?.name ?? ''}"
        @error=${noPicture}>`
          : ''
      }
        <div class="lines">${pictureFor(sheet)}</div></div>
      <p><button class="tool" aria-label="Previous" @click=${() => turn(-1)}>${icon('back')}</button>
        <b role="status">${state.shown?.name}</b>
        <button class="tool" aria-label="Next" @click=${() => turn(1)}>${icon('next')}</button></p></div>`;
  const studentRow = (row: Standing[number], at: number) => {
    const text = html`<small>${at + 1}</small><span class="text"><b>${row.name}</b>${
      colours ? '' : html`<small>${row.rounds} rounds</small>`
    }</span>${row.submitted ? html`<span class="tag good">${icon('check')}Done</span>` : ''}`;
    return html`<li aria-current=${row === state.shown ? 'true' : 'false'}>${
      colours
        ? html`<button class="row" @click=${() => showColouring(row)}>${text}</button>`
        : html`<div class="row">${text}</div>`
    }</li>`;
  };
  go({
    title: 'Status',
    look: 'worksheets',
    full: true,
    view: () => html`${colours ? colouring() : ''}
      <ul class="list" aria-label="Students">${students.map(studentRow)}</ul>
      <p class="by">- By ${sheet.creator}</p>`,
  });
  if (colours && done[0]) await showColouring(done[0]);
}

export async function showWorksheets(group: Group) {
  await loadCatalogue();
  const list = createSheets(day => day.slice(8));
  const state = store({ month: monthOf(schoolDay()) });
  /** Opens a month on one of its days: `wanted`, or else today's worksheets. */
  async function load(month: typeof state.month, wanted?: string) {
    const [year, number] = month.from.split('-');
    const call = server.daysOfGroup({ month: number, year, branch: group.branch, group: group.key });
    const reply = await ask(call, { cover: true });
    if (!reply) return false;
    const days = reply.days.map(({ day }) => day);
    state.month = month;
    Object.assign(list.state, { place: reply.place, days, day: '' });
    // Today, else the last day before it that has any, else the last of the month.
    const day = wanted ?? days.findLast(one => one <= schoolDay()) ?? days.at(-1);
    if (day) await list.open(day);
    return true;
  }
  const details = (sheet: Sheet) => html`<p>${sheet.deleted ? 'Deleted' : `${sheet.done} out of ${sheet.students}`}</p>
  <div><button class="quiet" @click=${() => showStatus(sheet)}>Status</button>
    <button class="tool" aria-label=${sheet.deleted ? 'Restore' : 'Delete'} @click=${() => erase(sheet, list)}>${icon(
      sheet.deleted ? 'refresh' : 'bin',
    )}</button></div>`;
  if (!(await load(state.month))) return;
  offer({ showWrkshtHw: ([day]) => load(monthOf(String(day)), String(day)) });
  go({
    title: `WS HW - ${group.name}`,
    look: 'worksheets',
    full: true,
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
