/** Asks once, above the feed, whether the phone may show notifications of news. */
import { html } from 'lit-html';
import { shell } from '../../../frame/shell.ts';
import { redraw } from '../../../kit/draw.ts';

/** The shell turns notifications on and off. The feed loads this file only if the shell can do so. */
const alerts = shell.alerts!;
function answer(wanted: boolean) {
  void alerts.answer(wanted).catch(console.error);
  redraw();
}
const answerButton = (label: string, wanted: boolean) =>
  html`<button class="quiet" @click=${() => answer(wanted)}>${label}</button>`;
/**
 * Some phones show notifications only for apps on their home screen. There the text says how to put the app on it, and
 * "OK" only hides the text.
 */
export const notificationOffer = () =>
  alerts.canAsk
    ? html`<div class="offer" role="group" aria-label="Notifications">${
        alerts.needsHomeScreen
          ? html`<p>${alerts.homeScreenHint}</p>${answerButton('OK', false)}`
          : html`<p>Show news also while the app is closed?</p>${answerButton('No', false)}${answerButton('Yes', true)}`
      }</div>`
    : '';
