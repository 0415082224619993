/** Somebody in a list: a tap on the name opens, the phone calls. */
import { html } from 'lit-html';
import { avatar } from '../../../kit/avatar.ts';
import { icon } from '../../../kit/icons.ts';

interface Somebody {
  name: string;
  phone: string | null;
  /** Who has left is struck through. */
  ended?: string | null;
}
export const personRow = ({ name, phone, ended }: Somebody, open: () => unknown) => html`
  <li class="person">
    <button class="row" @click=${open}>
      ${avatar(name)}<span class="text"><b>${ended ? html`<s>${name}</s>` : name}</b><small>${phone}</small></span></button>
    ${phone ? html`<a class="tool" href="tel:${phone}" aria-label="Call ${name}">${icon('phone')}</a>` : ''}
  </li>`;
