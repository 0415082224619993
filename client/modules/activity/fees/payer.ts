/** The card above a form that books money: the student, and the balance or the amount to pay. */
import './fees.css';
import { html } from 'lit-html';
import { amount } from '../../../kit/amounts.ts';
import { avatar } from '../../../kit/avatar.ts';

interface Payer {
  name: string;
  /** The name of the class or batch. */
  placeLabel?: string | undefined;
}
interface Sum {
  label: string;
  figure: string;
  /** More amounts, which are listed below by their labels. */
  otherSums?: Record<string, string>;
}
export const payerCard = ({ name, placeLabel }: Payer, sum?: Sum) => html`
  <section class="card payer">
    ${avatar(name)}<span class="text"><b>${name}</b>${placeLabel ? html`<small>${placeLabel}</small>` : ''}</span>
    ${sum ? html`<span class="sum"><b>${amount(sum.figure)}</b><small>${sum.label}</small></span>` : ''}
    ${
      sum?.otherSums
        ? html`<ul aria-label="Sums">${Object.entries(sum.otherSums).map(
            ([label, figure]) => html`<li>${label} <b>${amount(figure)}</b></li>`,
          )}</ul>`
        : ''
    }
  </section>`;
