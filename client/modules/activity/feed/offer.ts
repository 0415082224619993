/** Whoever reads news knows what notifications are good for: so the question stands here, until it is answered. */
import { html } from 'lit-html';
import { shell } from '../../../frame/shell.ts';
import { redraw } from '../../../kit/draw.ts';

/** The shell's, which also hears where they lead. */
const alerts = shell.alerts!;
function answer(wanted: boolean) {
  void alerts.answer(wanted).catch(console.error);
  redraw();
}
const say = (label: string, wanted: boolean) =>
  html`<button class="quiet" @click=${() => answer(wanted)}>${label}</button>`;
export const offer = () =>
  alerts.canAsk
    ? html`<div class="offer" role="group" aria-label="Notifications">${
        alerts.needsHome
          ? html`<p>${alerts.toHome}</p>${say('OK', false)}`
          : html`<p>Show news also while the app is closed?</p>${say('No', false)}${say('Yes', true)}`
      }</div>`
    : '';
