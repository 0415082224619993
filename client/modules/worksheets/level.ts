/**
 * Two pages of the worksheets: `tandrel/level` lists the subjects, and `tandrel/subject?subject=Drawing` lists the
 * worksheets of a subject.
 */
import '../../kit/page.css';
import './worksheets.css';
import { html } from 'lit-html';
import { tell } from '../../frame/shell.ts';
import { coverColour, orientationOf, pictureOf, playerAddress } from './entry.ts';
import { openPage, queryValue } from './page.ts';
import { card, type Subject, sheetsOf, subjects, titleOf } from './subjects.ts';

function openMenu() {
  openPage({
    frame: 'WorksheetMenu',
    title: 'WorkSheet',
    back: () => tell('closeWorkSheet'),
    // The shell tells this page too which worksheet was done, but a list of subjects doesn't show that.
    callbacks: { updWrkshtCompl: () => {} },
    view: () =>
      html`<ul class="cards">${subjects.map(subject => {
        const sheets = sheetsOf(subject);
        const [, firstEntry] = sheets[0]!;
        return card(subject, `${sheets.length} worksheets`, pictureOf(firstEntry), () =>
          tell('loadSubject', `../tandrel/subject?subject=${subject}`),
        );
      })}</ul>`,
  });
  // The shell calls this function to go back to the outermost level of the menu. This menu has only one level.
  Object.assign(window, { showOuterLvl: () => {} });
  // The page is ready, so the shell takes the cover away.
  tell('showLevel');
}

/** The codes of the worksheets that the child has done since the page was opened. */
const doneCodes = new Set<unknown>();
function openSubject(subject: Subject) {
  openPage({
    frame: 'WsSubject',
    title: subject,
    // The shell shows the menu again, which is still loaded.
    back: () => tell('showLevel'),
    callbacks: { updWrkshtCompl: ([code]) => doneCodes.add(code) },
    view: () =>
      html`<ul class="cards">${sheetsOf(subject).map(([code, entry]) =>
        card(titleOf(entry), doneCodes.has(code) ? 'Done' : '', pictureOf(entry), () =>
          tell('loadWorkSheet', playerAddress(code, entry), coverColour(entry), orientationOf(entry)),
        ),
      )}</ul>`,
  });
  tell('showSubject');
}

const subject = queryValue('subject') as Subject;
if (subjects.includes(subject)) openSubject(subject);
else openMenu();
