/** Shows a student of a primary class the worksheets that are homework this month, below the list of groups. */
import { html } from 'lit-html';
import { isPicture, minColouringLength, type Worksheet } from '../../../../contract/services/worksheets.ts';
import { account } from '../../../frame/session.ts';
import { ask, inBackground } from '../../../kit/ask.ts';
import { dateText, schoolDay } from '../../../kit/dates.ts';
import { icon } from '../../../kit/icons.ts';
import { say } from '../../../kit/messages.ts';
import { showConfirm } from '../../../kit/screens.ts';
import { lastSaveHadNoReply } from '../../../kit/waiting.ts';
import { readColouring, removeColouring } from '../../worksheets/colourings.ts';
import { isColouring } from '../../worksheets/entry.ts';
import { readProgress, removeProgress } from '../../worksheets/progress.ts';
import { catalogueEntryOf, createWorksheetCards, loadCatalogue, server } from './worksheet-cards.ts';

const list = createWorksheetCards(day => dateText(day, 'dd Mmm'));

/** The key under which the worksheet player stores the student's work on this device. */
const workKeyOf = ({ id }: Worksheet) => `${id}-${account.member}`;
const progressOf = (sheet: Worksheet) => readProgress(workKeyOf(sheet));

/** Whether the worksheet is a picture to colour. The catalogue of the worksheet module says it. */
const isToColour = (sheet: Worksheet) => {
  const entry = catalogueEntryOf(sheet);
  return !!entry && isColouring(entry);
};
/** The picture that the student has coloured. Undefined when there is hardly any colour on it. */
async function colouringOf(sheet: Worksheet) {
  const data = await readColouring(workKeyOf(sheet)).catch(() => undefined);
  return data && data.length >= minColouringLength && isPicture(data) ? data : undefined;
}
/** What is submitted of a worksheet. Undefined for a picture that the student has not coloured yet. */
async function workOf(sheet: Worksheet) {
  if (!isToColour(sheet)) {
    const { stars, rounds } = progressOf(sheet);
    return { work: rounds, stars, kind: 'rounds' };
  }
  const colouring = await colouringOf(sheet);
  return colouring ? { work: colouring, stars: '', kind: 'colouring' } : undefined;
}
/**
 * Whether the server has stored the work, and only its reply was lost. Has to be called right after the failed call. `day`
 * is the worksheet's day: submitted worksheets are not listed any more.
 */
async function isStored({ id }: Worksheet, day: string) {
  const hadNoReply = lastSaveHadNoReply();
  await loadOwnWorksheets();
  // The list on view can still be loading, because news from the server also make this page load it.
  const reply = await ask(server.worksheets({ day, place: list.state.place }), { quiet: true });
  return hadNoReply && !!reply && !reply.worksheets.some(sheet => sheet.id === id);
}
async function submit(sheet: Worksheet) {
  const missingStars = sheet.stars - progressOf(sheet).stars;
  if (!isToColour(sheet) && missingStars > 0) return say(`Collect ${missingStars} more stars before submitting`);
  if (!(await showConfirm('Are you sure?', { about: `Submit: ${sheet.topic}` }))) return;
  const work = await workOf(sheet);
  if (!work) return say('Please color before submitting');
  const openDay = list.state.day;
  const send = () =>
    ask(server.submitWorksheet({ worksheet: sheet.id, ...work }), { successText: 'Submitted Successfully' });
  let reply = await send();
  // Sending the same call again gets the lost reply.
  if (!reply && (await isStored(sheet, openDay))) reply = await send();
  if (!reply) return;
  removeProgress(workKeyOf(sheet));
  if (isToColour(sheet)) await removeColouring(workKeyOf(sheet));
  list.sheets.remove(sheet);
  // If the list was read again meanwhile, it may have opened another day already.
  if (list.sheets.rows.length || list.state.day !== openDay) return;
  // That was the day's last worksheet, so the day is not listed any more.
  list.state.days = list.state.days.filter(day => day !== openDay);
  const [next] = list.state.days;
  if (next) await list.open(next);
}

const details = (sheet: Worksheet) => {
  // A worksheet that is missing in the catalogue can't be played: this device has an old version of the module.
  if (!catalogueEntryOf(sheet)) return '';
  const { stars, rounds } = progressOf(sheet);
  return html`${
    isToColour(sheet)
      ? ''
      : html`<p><span aria-label="Done ${rounds} times">${icon('check')}${rounds}</span>
          <span aria-label="${stars} of ${sheet.stars} stars">${icon('star')}${stars}/${sheet.stars}</span></p>`
  }<button class="quiet" @click=${() => submit(sheet)}>Submit</button>`;
};

export async function loadOwnWorksheets() {
  const [year, month] = schoolDay().split('-');
  const [reply] = await Promise.all([ask(server.ownDays({ month, year }), { quiet: true }), loadCatalogue()]);
  if (!reply) return;
  const days = reply.days.map(({ day }) => day);
  Object.assign(list.state, { place: reply.place, days });
  const [firstDay] = days;
  // The day that is open stays open.
  if (days.includes(list.state.day)) await list.update();
  // Nobody waits for another day: the person may be writing in a thread.
  else if (firstDay) await inBackground(() => list.open(firstDay));
}
export const ownWorksheets = () =>
  list.state.days.length
    ? html`<section class="own-worksheets" aria-label="Worksheets">${list.view(details)}</section>`
    : html``;
