/** A ring that fills while a file is sent or fetched. */
import { html } from 'lit-html';

/** `part`: how much has travelled, from 0 to 1. At 0 a quarter of the ring turns, as nobody knows yet how long it takes. */
export const ring = (part: number) => html`
  <svg class="ring ${part ? '' : 'starting'}" viewBox="0 0 40 40" role="progressbar" aria-label="Progress"
    aria-valuenow=${Math.round(part * 100)}>
    <circle cx="20" cy="20" r="16" /><circle cx="20" cy="20" r="16" pathLength="100"
      stroke-dasharray="100" stroke-dashoffset=${part ? 100 - Math.ceil(part * 100) : 75} />
  </svg>`;
