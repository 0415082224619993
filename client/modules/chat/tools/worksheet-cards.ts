/** The cards of the worksheets that are homework on a day, for the screens of teachers and of students. */
import './worksheets.css';
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { type Worksheet, worksheetService } from '../../../../contract/services/worksheets.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account } from '../../../frame/session.ts';
import { tell } from '../../../frame/shell.ts';
import { type AskOptions, ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { say } from '../../../kit/messages.ts';
import { createRecords } from '../../../kit/records.ts';
import { coverColour, kindName, orientationOf, pictureOf, playerAddress } from '../../worksheets/entry.ts';

export const server = serviceOf(worksheetService);

/** The address of the worksheet module, which is installed apart from the chat and has the list of all worksheets. */
export const moduleAddress = '../tandrel/';
/** Resolves even if the script can't be loaded: then the cards have an icon in place of the worksheet's picture. */
const loadScript = (name: string) =>
  new Promise<void>(done => {
    const element = Object.assign(document.createElement('script'), { src: `${moduleAddress}js/${name}.js` });
    element.onload = element.onerror = () => done();
    document.head.append(element);
  });
let catalogue: Promise<unknown> | undefined;
/** Loads the module's lists: "wsdb" sets `window.wrkshtArr`, all worksheets, and "drawing" the pictures to colour. */
export const loadCatalogue = () => (catalogue ??= Promise.all([loadScript('wsdb'), loadScript('drawing')]));
/** False when the phone could not load the list of all worksheets, for example while the module is being updated. */
export const hasCatalogue = () => !!window.wrkshtArr;
async function loadSheets(day: string, place: string, options: AskOptions) {
  const sheets = (await ask(server.worksheets({ day, place }), options))?.worksheets;
  // When a worksheet is missing in the module's list, a newer version of the module may have been installed meanwhile.
  if (sheets && !sheets.every(catalogueEntryOf)) {
    catalogue = undefined;
    await loadCatalogue();
  }
  return sheets;
}
/** What the worksheet module knows of a worksheet. Undefined when the installed version is older than the worksheet. */
export const catalogueEntryOf = ({ code }: { code: string }) => window.wrkshtArr?.[code];
export const pictureFor = (sheet: { code: string }) => {
  const entry = catalogueEntryOf(sheet);
  return entry ? html`<img src=${pictureOf(entry, moduleAddress)} alt="">` : icon('worksheet');
};

export function play(sheet: Worksheet) {
  const entry = catalogueEntryOf(sheet);
  if (!entry) return say('Please wait. Updating..', 'note');
  const address = playerAddress(sheet.code, entry, { id: sheet.id, member: account.member, role: account.role });
  const returnsToChat = true;
  tell('loadWorkSheet', address, coverColour(entry), orientationOf(entry), returnsToChat);
}

/** The buttons for the days of a month that have worksheets, and the cards of the chosen day. */
export function createWorksheetCards(dayLabel: (day: string) => string) {
  const state = store({
    /** The section or class that has the worksheets: "12" for a section, "c7" for a class without sections. */
    place: '',
    /** The days of the month that have worksheets. */
    days: [] as readonly string[],
    /** The day on view. */
    day: '',
    /** The ids of worksheets that were deleted since this day was opened. They are not shown until it is opened again. */
    justDeleted: [] as readonly string[],
  });
  const sheets = createRecords<Worksheet>();
  async function open(day: string) {
    Object.assign(state, { day, justDeleted: [] });
    const { place } = state;
    await sheets.load(() => loadSheets(day, place, { coversPage: true }));
  }
  /** Reads the worksheets of the day on view again. When the call fails, the list stays as it was. */
  function update() {
    const { day, place } = state;
    return sheets.read(() => loadSheets(day, place, { quiet: true }));
  }
  const nameOf = (sheet: Worksheet) => {
    const entry = catalogueEntryOf(sheet);
    return entry ? kindName(entry) : 'Worksheet';
  };
  const dayButton = (day: string) =>
    html`<button class="chip" aria-pressed=${day === state.day} @click=${() => open(day)}>${dayLabel(day)}</button>`;
  /** Puts worksheets that follow each other with the same subject and topic under one heading. */
  const groupByHeading = (rows: readonly Worksheet[]) => {
    const groups: { heading: string; sheets: Worksheet[] }[] = [];
    for (const sheet of rows) {
      const heading = `${sheet.subject} - ${sheet.topic}`;
      const lastGroup = groups.at(-1);
      if (lastGroup?.heading === heading) lastGroup.sheets.push(sheet);
      else groups.push({ heading, sheets: [sheet] });
    }
    return groups;
  };
  const card = (sheet: Worksheet, details: (sheet: Worksheet) => unknown) => html`<li class="card">
    <button class="picture" @click=${() => play(sheet)}>
      ${pictureFor(sheet)}<b>${nameOf(sheet)}</b></button>
    ${details(sheet)}</li>`;
  const shownSheets = () => sheets.rows.filter(({ id }) => !state.justDeleted.includes(id));
  /** What `sheets.view` shows when the worksheets could not be loaded: a notice and a button that tries again. */
  const failureNotice = () => sheets.view(() => html``);
  return {
    state,
    sheets,
    open,
    update,
    /** `details` draws what a card has below its picture. */
    view(details: (sheet: Worksheet) => unknown) {
      return html`<div class="choices days" role="group" aria-label="Days">${state.days.map(dayButton)}</div>
        ${
          sheets.missing
            ? failureNotice()
            : groupByHeading(shownSheets()).map(
                group => html`<h2 class="section">${group.heading}</h2>
                  <ul class="sheets">${repeat(
                    group.sheets,
                    ({ id }) => id,
                    sheet => card(sheet, details),
                  )}</ul>`,
              )
        }`;
    },
  };
}
