/** A row for a page or a promotion, with the first letter of its name. */
import { html } from 'lit-html';
import { hueStyle } from '../../kit/avatar.ts';
import { icon } from '../../kit/icons.ts';

interface RowWithInitial {
  name: string;
  /** The text below the name. */
  note: string;
  /** The row of a page or promotion that isn't published is faded. */
  published: boolean;
  open(): unknown;
}
export const rowWithInitial = ({ name, note, published, open }: RowWithInitial) => html`
  <button class="row ${published ? '' : 'withdrawn'}" @click=${open}>
    <span class="avatar tone" style=${hueStyle(name)} aria-hidden="true">${[...name][0]?.toUpperCase()}</span>
    <span class="text"><b>${name}</b><small>${note}</small></span>
    ${icon('next')}</button>`;
