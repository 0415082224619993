/** A ring that fills while a file is sent or fetched. */
import { html } from 'lit-html';

/**
 * `progress`: how much is transferred, from 0 to 1. At 0 a quarter of the ring turns, to show that something happens.
 */
export function ring(progress: number) {
  const emptyPercent = progress ? 100 - Math.ceil(progress * 100) : 75;
  return html`
  <svg class="ring ${progress ? '' : 'starting'}" viewBox="0 0 40 40" role="progressbar" aria-label="Progress"
    aria-valuenow=${Math.round(progress * 100)}>
    <circle cx="20" cy="20" r="16" /><circle cx="20" cy="20" r="16" pathLength="100"
      stroke-dasharray="100" stroke-dashoffset=${emptyPercent} />
  </svg>`;
}
