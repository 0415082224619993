/** Shows which students have done a worksheet. If it is a drawing to colour, their pictures are shown too. */
import { html, nothing } from 'lit-html';
import {
  isPicture,
  type Standing,
  standingArguments,
  type Worksheet,
} from '../../../../contract/services/worksheets.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { say } from '../../../kit/messages.ts';
import { go } from '../../../kit/screens.ts';
import { isColouring } from '../../worksheets/entry.ts';
import { catalogueEntryOf, pictureFor, server } from './worksheet-cards.ts';

type StudentRow = Standing[number];

/** The pictures that students have coloured, one at a time. `done` are the students who have handed in a picture. */
function createGallery(sheet: Worksheet, done: readonly StudentRow[]) {
  const state = store({
    /** The student whose picture is on view. */
    shown: undefined as StudentRow | undefined,
    /** This student's picture as a data URL, or "" when it can't be shown. */
    picture: '',
  });
  async function show(row: StudentRow) {
    if (!row.submitted) return say('No records found');
    const reply = await ask(server.colouring({ submission: row.submission }), { coversPage: true });
    const [colouring] = reply?.pictures ?? [];
    if (!colouring) return undefined;
    Object.assign(state, { shown: row, picture: isPicture(colouring.picture) ? colouring.picture : '' });
    return state.picture ? undefined : noPicture();
  }
  /** Called for a file that is no picture, or that the browser can't show. */
  function noPicture() {
    state.picture = '';
    say('This picture could not be shown');
  }
  /** Shows the next or the previous picture. After the last one comes the first. */
  function turn(step: 1 | -1) {
    // When no picture is on view yet, "Next" shows the first one and "Previous" the last, which has the index -1.
    const startIndex = step === 1 ? 0 : -1;
    const index = state.shown ? (done.indexOf(state.shown) + step) % done.length : startIndex;
    const row = done.at(index);
    return row && show(row);
  }
  const pictureView = () =>
    state.picture
      ? html`<img src=${state.picture} alt="Colouring of ${state.shown?.name ?? ''}" @error=${noPicture}>`
      : '';
  return {
    state,
    show,
    /** The student's colours, with the lines of the drawing over them, and the buttons that turn to other students. */
    view: () => html`<div class="colouring">
      <div class="paper">${pictureView()}<div class="lines">${pictureFor(sheet)}</div></div>
      <p><button class="tool" aria-label="Previous" @click=${() => turn(-1)}>${icon('back')}</button>
        <b role="status">${state.shown?.name}</b>
        <button class="tool" aria-label="Next" @click=${() => turn(1)}>${icon('next')}</button></p></div>`,
  };
}

export async function showStatus(sheet: Worksheet) {
  const reply = await ask(server.standing(standingArguments(sheet)));
  if (!reply) return;
  const { students } = reply;
  const done = students.filter(({ submitted }) => submitted);
  const entry = catalogueEntryOf(sheet);
  const isDrawing = !!entry && isColouring(entry);
  const gallery = isDrawing ? createGallery(sheet, done) : undefined;
  function studentRow(row: StudentRow, index: number) {
    const doneTag = row.submitted ? html`<span class="tag good">${icon('check')}Done</span>` : '';
    const rounds = gallery ? '' : html`<small>${row.rounds} rounds</small>`;
    const text = html`<small>${index + 1}</small><span class="text"><b>${row.name}</b>${rounds}</span>${doneTag}`;
    return html`<li aria-current=${row === gallery?.state.shown ? 'true' : nothing}>${
      gallery
        ? html`<button class="row" @click=${() => gallery.show(row)}>${text}</button>`
        : html`<div class="row">${text}</div>`
    }</li>`;
  }
  go({
    title: 'Status',
    cssClass: 'worksheets',
    hidesMenu: true,
    view: () => html`${gallery?.view()}
      <ul class="list" aria-label="Students">${students.map(studentRow)}</ul>
      <p class="by">- By ${sheet.creatorName}</p>`,
  });
  if (gallery && done[0]) await gallery.show(done[0]);
}
