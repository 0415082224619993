/** A person's picture over the letters of the name, which show while there is none. */
import { html } from 'lit-html';

const initials = (name: string) =>
  name
    .split(/\s+/)
    .filter(Boolean)
    .slice(0, 2)
    .map(word => /^\d\d?/.exec(word)?.[0] ?? [...word][0]!.toUpperCase())
    .join('');

/** For a picture that can't be had: what lies under it shows. */
export const hide = (event: Event) => {
  (event.target as HTMLElement).hidden = true;
};
export const avatar = (name: string, picture?: string | null) => html`
  <span class="avatar" aria-hidden="true">${initials(name)}${
    picture ? html`<img src=${picture} alt="" loading="lazy" @error=${hide}>` : ''
  }</span>`;
