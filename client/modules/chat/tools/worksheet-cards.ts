/** Worksheets that are homework on a day, as cards: the same for those who gave them and those who do them. */
import './worksheets.css';
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { type Worksheet, worksheetService } from '../../../../contract/services/worksheets.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account } from '../../../frame/session.ts';
import { tell } from '../../../frame/shell.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { say } from '../../../kit/messages.ts';
import { createRecords } from '../../../kit/records.ts';
import { coverColour, kindName, orientationOf, pictureOf, playerAddress } from '../../worksheets/entry.ts';

export const server = serviceOf(worksheetService);
export type Sheet = Worksheet;

/** The worksheet module is installed apart from the chat: what it has is read from its own scripts. */
export const module = '../tandrel/';
const script = (name: string) =>
  new Promise<void>(done => {
    const element = Object.assign(document.createElement('script'), { src: `${module}js/${name}.js` });
    element.onload = element.onerror = () => done();
    document.head.append(element);
  });
let catalogue: Promise<unknown> | undefined;
export const loadCatalogue = () => (catalogue ??= Promise.all([script('wsdb'), script('drawing')]));
/** Worksheets that came with a newer version of the module are looked up in that one. */
async function withEntries(sheets: readonly Sheet[] | undefined) {
  if (!sheets || sheets.every(entryOf)) return sheets;
  catalogue = undefined;
  await loadCatalogue();
  return sheets;
}
export const entryOf = ({ code }: { code: string }) => window.wrkshtArr?.[code];
export const pictureFor = (sheet: { code: string }) => {
  const entry = entryOf(sheet);
  return entry ? html`<img src=${pictureOf(entry, module)} alt="">` : icon('worksheet');
};

export function play(sheet: Sheet) {
  const entry = entryOf(sheet);
  if (!entry) return say('Please wait. Updating..', 'note');
  const address = playerAddress(sheet.code, entry, sheet.id, account.member, account.role);
  tell('loadWorkSheet', address, coverColour(entry), orientationOf(entry), true);
}

/** The days of a month that have worksheets, and the cards of one of them. */
export function createSheets(label: (day: string) => string) {
  const state = store({ place: '', days: [] as readonly string[], day: '' });
  const sheets = createRecords<Sheet>();
  async function open(day: string) {
    state.day = day;
    const { place } = state;
    await sheets.load(async () =>
      withEntries((await ask(server.worksheets({ day, group: place }), { cover: true }))?.worksheets),
    );
  }
  /** Looks for news of the day on view; a list that could not be had stays as it was. */
  function update() {
    const { day, place } = state;
    return sheets.read(async () =>
      withEntries((await ask(server.worksheets({ day, group: place }), { quiet: true }))?.worksheets),
    );
  }
  const nameOf = (sheet: Sheet) => {
    const entry = entryOf(sheet);
    return entry ? kindName(entry) : 'Worksheet';
  };
  const dayButton = (day: string) =>
    html`<button class="chip" aria-pressed=${day === state.day} @click=${() => open(day)}>${label(day)}</button>`;
  /** Neighbours under one heading share it. */
  const groups = (rows: readonly Sheet[]) => {
    const all: { title: string; rows: Sheet[] }[] = [];
    for (const row of rows) {
      const title = `${row.subject} - ${row.topic}`;
      if (all.at(-1)?.title === title) all.at(-1)!.rows.push(row);
      else all.push({ title, rows: [row] });
    }
    return all;
  };
  return {
    state,
    sheets,
    open,
    update,
    view(details: (sheet: Sheet) => unknown) {
      const rows = sheets.rows;
      return html`<div class="choices days" role="group" aria-label="Days">${state.days.map(dayButton)}</div>
        ${
          sheets.missing
            ? sheets.view(() => html``)
            : groups(rows).map(
                ({ title, rows }) => html`<h2 class="section">${title}</h2>
                  <ul class="sheets">${repeat(
                    rows,
                    ({ id }) => id,
                    sheet => html`<li class="card">
                      <button class="picture" @click=${() => play(sheet)}>
                        ${pictureFor(sheet)}<b>${nameOf(sheet)}</b></button>
                      ${details(sheet)}</li>`,
                  )}</ul>`,
              )
        }`;
    },
  };
}
