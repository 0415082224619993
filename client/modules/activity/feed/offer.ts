/** Asks once, above the feed, whether the phone may show notifications of news. */
import { html } from 'lit-html';
import { shell } from '../../../frame/shell.ts';
import { redraw } from '../../../kit/draw.ts';
import { say } from '../../../kit/messages.ts';

/** The shell turns notifications on and off. The feed loads this file only if the shell can do so. */
const alerts = shell.alerts!;
async function answer(wanted: boolean) {
  const answering = alerts.answer(wanted);
  // The question disappears at once.
  redraw();
  const problem = await answering;
  if (problem) say(problem);
}
const answerButton = (label: string, wanted: boolean) =>
  html`<button class="quiet" @click=${() => answer(wanted)}>${label}</button>`;
const question = () =>
  html`<p>Show news also while the app is closed?</p>${answerButton('No', false)}${answerButton('Yes', true)}`;
/** For phones that show notifications only for apps on their home screen. "OK" only hides the hint. */
const homeScreenHint = () => html`<p>${alerts.homeScreenHint}</p>${answerButton('OK', false)}`;

export function notificationOffer() {
  if (!alerts.canAsk) return '';
  return html`<div class="offer" role="group" aria-label="Notifications">${
    alerts.needsHomeScreen ? homeScreenHint() : question()
  }</div>`;
}
