/** A person's picture over the letters of the name, which show while there is none. */
import { html } from 'lit-html';

/** Of the first two words. What a name has in brackets, as a class, gives no letter. */
const initials = (name: string) =>
  name
    .replace(/ \(.*/, '')
    .split(/\s+/)
    .filter(Boolean)
    .slice(0, 2)
    .map(word => /^\d\d?/.exec(word)?.[0] ?? [...word][0]!.toUpperCase())
    .join('');

/** Far enough apart to be told from each other. */
const hues = [65, 155, 305, 262, 215, 350];
/** The same name has the same hue everywhere: for elements of the class "tone". */
export function hueOf(name: string) {
  let sum = 0;
  for (const sign of name.trim().toLowerCase()) sum = (sum * 138 + sign.codePointAt(0)!) % 1009;
  return `--hue:${hues[sum % hues.length]}`;
}

/** For a picture that can't be had: what lies under it shows. */
export const hideBrokenPicture = (event: Event) => {
  (event.target as HTMLElement).hidden = true;
};
export const avatar = (name: string, picture?: string | null) => html`
  <span class="avatar tone" style=${hueOf(name)} aria-hidden="true">${initials(name)}${
    picture ? html`<img src=${picture} alt="" loading="lazy" @error=${hideBrokenPicture}>` : ''
  }</span>`;
