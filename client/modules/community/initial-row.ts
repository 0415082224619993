/** A row for a page or a promotion, with the first letter of its name. */
import { html } from 'lit-html';
import { hueOf } from '../../kit/avatar.ts';
import { icon } from '../../kit/icons.ts';

interface InitialRow {
  name: string;
  note: string;
  /** Whether the page or promotion is published. The row of one that isn't is faded. */
  shown: boolean;
  open(): unknown;
}
export const initialRow = ({ name, note, shown, open }: InitialRow) => html`
  <button class="row ${shown ? '' : 'withdrawn'}" @click=${open}>
    <span class="avatar tone" style=${hueOf(name)} aria-hidden="true">${[...name][0]?.toUpperCase()}</span>
    <span class="text"><b>${name}</b><small>${note}</small></span>
    ${icon('next')}</button>`;
