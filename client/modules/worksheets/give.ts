/** The page on which a teacher chooses a worksheet and hands it out to a class. The chat opens it. */
import '../../kit/page.css';
import './worksheets.css';
import { html } from 'lit-html';
import { required } from '../../../contract/rules.ts';
import { worksheetService } from '../../../contract/services/worksheets.ts';
import { serviceOf } from '../../frame/server.ts';
import { tell } from '../../frame/shell.ts';
import { ask } from '../../kit/ask.ts';
import { schoolDay } from '../../kit/dates.ts';
import { createForm } from '../../kit/form.ts';
import { formScreen } from '../../kit/form-screen.ts';
import { go } from '../../kit/screens.ts';
import { type CatalogueEntry, isColouring, pictureOf } from './entry.ts';
import { openPage, queryValue } from './page.ts';
import { card, type Subject, sheetsOf, subjects, titleOf, topicOf } from './subjects.ts';

const server = serviceOf(worksheetService);
const groupName = queryValue('group');
/** The id of the group's class or section. */
const place = queryValue('section');

const form = createForm([
  { name: 'day', label: 'For', kind: 'date', rule: required, min: schoolDay, initialValue: schoolDay },
  {
    name: 'stars',
    label: 'Stars to collect',
    kind: 'choice',
    initialValue: '5',
    options: ['5', '10', '15', '20'].map(value => ({ value, label: value })),
  },
]);

const backToChat = () => tell('showSubject');

/** On this page, the cards have no text below the title. */
const noNote = '';

function openForm(subject: Subject, code: string, worksheet: CatalogueEntry) {
  // A drawing to colour has no stars to collect.
  const hasStars = !isColouring(worksheet);
  async function handOut({ day, stars }: { day: string; stars: string }) {
    const details = { code, subject, topic: topicOf(subject, worksheet), stars: hasStars ? stars : 0 };
    // The server saves each entry of a form only once, and all worksheets share this form. So the name of the entry also
    // has the class and the worksheet.
    const call = server.giveWorksheet({ place, day, ...details }, { entry: `${form.entry} ${place} ${code}` });
    const showDay = () => tell('routeIframeCall', 'Chat', 'showWrkshtHw', [day]);
    // If the server's answer was lost, the worksheet may be saved all the same. So the chat opens the chosen day, which
    // then lists the worksheet.
    if (!(await ask(call, { successText: 'Handed Out Successfully', onFailure: showDay }))) return;
    showDay();
    backToChat();
  }
  go(
    formScreen({
      title: titleOf(worksheet),
      cssClass: 'sheet',
      form: { ...form, fields: () => form.fields(hasStars ? ['day', 'stars'] : ['day']) },
      buttonLabel: `Hand out to ${groupName}`,
      keepsDraft: true,
      save: handOut,
      belowFields: () => html`<img class="chosen" src=${pictureOf(worksheet)} alt="">`,
    }),
  );
}

openPage({
  frame: 'WsWorkbook',
  title: `Worksheets for ${groupName}`,
  back: backToChat,
  view: () =>
    html`${subjects.map(
      subject => html`<h2 class="section">${subject}</h2>
        <ul class="cards">${sheetsOf(subject).map(([code, worksheet]) =>
          card(titleOf(worksheet), noNote, pictureOf(worksheet), () => openForm(subject, code, worksheet)),
        )}</ul>`,
    )}`,
});
// The page is ready: the shell can take away the cover that lies over it.
tell('showWorkSheet');
