/** The cards of the worksheets that are homework on a day, for the screens of teachers and of students. */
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

/** The address of the worksheet module, which is installed apart from the chat and has the list of all worksheets. */
export const moduleAddress = '../tandrel/';
const loadScript = (name: string) =>
  new Promise<void>(done => {
    const element = Object.assign(document.createElement('script'), { src: `${moduleAddress}js/${name}.js` });
    element.onload = element.onerror = () => done();
    document.head.append(element);
  });
let catalogue: Promise<unknown> | undefined;
export const loadCatalogue = () => (catalogue ??= Promise.all([loadScript('wsdb'), loadScript('drawing')]));
/** Loads the module's list again when a worksheet is missing in it: a newer version may have been installed. */
async function withEntries(sheets: readonly Sheet[] | undefined) {
  if (!sheets || sheets.every(entryOf)) return sheets;
  catalogue = undefined;
  await loadCatalogue();
  return sheets;
}
/** What the worksheet module knows of a worksheet. Undefined when the installed version is older than the worksheet. */
export const entryOf = ({ code }: { code: string }) => window.wrkshtArr?.[code];
export const pictureFor = (sheet: { code: string }) => {
  const entry = entryOf(sheet);
  return entry ? html`<img src=${pictureOf(entry, moduleAddress)} alt="">` : icon('worksheet');
};

export function play(sheet: Sheet) {
  const entry = entryOf(sheet);
  if (!entry) return say('Please wait. Updating..', 'note');
  const address = playerAddress(sheet.code, entry, { id: sheet.id, member: account.member, role: account.role });
  const returnsToChat = true;
  tell('loadWorkSheet', address, coverColour(entry), orientationOf(entry), returnsToChat);
}

/** The buttons for the days of a month that have worksheets, and the cards of the chosen day. */
export function createWorksheetCards(dayLabel: (day: string) => string) {
  const state = store({
    /** The id of the class or section that has the worksheets. */
    place: '',
    /** The days of the month that have worksheets. */
    days: [] as readonly string[],
    /** The day on view. */
    day: '',
  });
  const sheets = createRecords<Sheet>();
  async function open(day: string) {
    state.day = day;
    const { place } = state;
    await sheets.load(async () =>
      withEntries((await ask(server.worksheets({ day, group: place }), { coversPage: true }))?.worksheets),
    );
  }
  /** Reads the worksheets of the day on view again. When the call fails, the list stays as it was. */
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
    html`<button class="chip" aria-pressed=${day === state.day} @click=${() => open(day)}>${dayLabel(day)}</button>`;
  /** Puts worksheets that follow each other with the same subject and topic under one heading. */
  const groupByHeading = (rows: readonly Sheet[]) => {
    const headings: { title: string; rows: Sheet[] }[] = [];
    for (const row of rows) {
      const title = `${row.subject} - ${row.topic}`;
      const last = headings.at(-1);
      if (last?.title === title) last.rows.push(row);
      else headings.push({ title, rows: [row] });
    }
    return headings;
  };
  return {
    state,
    sheets,
    open,
    update,
    view(details: (sheet: Sheet) => unknown) {
      return html`<div class="choices days" role="group" aria-label="Days">${state.days.map(dayButton)}</div>
        ${
          sheets.missing
            ? sheets.view(() => html``)
            : groupByHeading(sheets.rows).map(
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
