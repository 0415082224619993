/** Whoever reads news knows what notifications are good for: so the question stands here, until it is answered. */
import { html } from 'lit-html';
import { alerts } from '../../../device/alerts.ts';
import { redraw } from '../../../kit/draw.ts';

function answer(wanted: boolean) {
  void alerts.answer(wanted).catch(console.error);
  redraw();
}
export const offer = () =>
  alerts.canAsk
    ? html`<div class="offer" role="group" aria-label="Notifications">
        <p>Show news also while the app is closed?</p>
        <button class="quiet" @click=${() => answer(false)}>No</button>
        <button class="quiet" @click=${() => answer(true)}>Yes</button></div>`
    : '';
