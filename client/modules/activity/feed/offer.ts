/** Asks once whether the phone may show notifications. It stands over the news, where people see what they would get. */
import { html } from 'lit-html';
import { shell } from '../../../frame/shell.ts';
import { redraw } from '../../../kit/draw.ts';

/** Notifications are the shell's matter: it opens what a tapped one tells of. */
const alerts = shell.alerts!;
function answer(wanted: boolean) {
  void alerts.answer(wanted).catch(console.error);
  redraw();
}
const answerButton = (label: string, wanted: boolean) =>
  html`<button class="quiet" @click=${() => answer(wanted)}>${label}</button>`;
/** Some phones show notifications only once the app is on the home screen: then it tells how to put it there. */
export const offer = () =>
  alerts.canAsk
    ? html`<div class="offer" role="group" aria-label="Notifications">${
        alerts.needsHomeScreen
          ? html`<p>${alerts.homeScreenHint}</p>${answerButton('OK', false)}`
          : html`<p>Show news also while the app is closed?</p>${answerButton('No', false)}${answerButton('Yes', true)}`
      }</div>`
    : '';
