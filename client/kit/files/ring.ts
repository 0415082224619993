/** How much of a file has travelled. */
import { html } from 'lit-html';

/** Turns until the first report comes. */
export const ring = (part: number) => html`
  <svg class="ring ${part ? '' : 'starting'}" viewBox="0 0 40 40" role="progressbar" aria-label="Progress"
    aria-valuenow=${Math.round(part * 100)}>
    <circle cx="20" cy="20" r="16" /><circle cx="20" cy="20" r="16" pathLength="100"
      stroke-dasharray="100" stroke-dashoffset=${part ? 100 - Math.ceil(part * 100) : 75} />
  </svg>`;
