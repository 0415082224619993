/** A person's picture. The first letters of the name lie below it, and show when there is no picture. */
import { html } from 'lit-html';

/**
 * "AR" for "Asha Rao (7 B)": what stands in brackets gives no letter. A number at the start of a word counts as one
 * letter, so the chat group "10 B" has "10B". The dash in "XII - Science A" is left out: it has "XS".
 */
const initials = (name: string) =>
  name
    .replace(/ \(.*/, '')
    .split(/\s+/)
    .filter(word => /^[\p{L}\p{N}]/u.test(word))
    .slice(0, 2)
    .map(word => /^\d\d?/.exec(word)?.[0] ?? [...word][0]!.toUpperCase())
    .join('');

/** Hues that people can tell from each other. */
const hues = [65, 155, 305, 262, 215, 350];
/**
 * The style that colours an element of the class "tone". A name always has the same hue, which is calculated
 * from its letters.
 */
export function hueStyle(name: string) {
  // With other numbers than 138 and 1009, every name would change its colour.
  let sum = 0;
  for (const sign of name.trim().toLowerCase()) sum = (sum * 138 + sign.codePointAt(0)!) % 1009;
  return `--hue:${hues[sum % hues.length]}`;
}

/** Hides a picture that can't be loaded, so that what lies below it shows. */
export const hideBrokenPicture = (event: Event) => {
  (event.target as HTMLElement).hidden = true;
};
export const avatar = (name: string, picture?: string | null) => html`
  <span class="avatar tone" style=${hueStyle(name)} aria-hidden="true">${initials(name)}${
    picture ? html`<img src=${picture} alt="" loading="lazy" @error=${hideBrokenPicture}>` : ''
  }</span>`;
