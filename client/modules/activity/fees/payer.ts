/** Whom money is booked for, over the form that books it, with the one figure that it is about. */
import './fees.css';
import { html } from 'lit-html';
import { amount } from '../../../kit/amounts.ts';
import { avatar } from '../../../kit/avatar.ts';

interface Payer {
  name: string;
  /** The class or batch */
  where?: string | undefined;
}
interface Sum {
  label: string;
  figure: string;
  /** What it is made of. */
  parts?: Record<string, string>;
}
export const payerCard = ({ name, where }: Payer, sum?: Sum) => html`
  <section class="card payer">
    ${avatar(name)}<span class="text"><b>${name}</b>${where ? html`<small>${where}</small>` : ''}</span>
    ${sum ? html`<span class="sum"><b>${amount(sum.figure)}</b><small>${sum.label}</small></span>` : ''}
    ${
      sum?.parts
        ? html`<ul aria-label="Sums">${Object.entries(sum.parts).map(
            ([label, figure]) => html`<li>${label} <b>${amount(figure)}</b></li>`,
          )}</ul>`
        : ''
    }
  </section>`;
