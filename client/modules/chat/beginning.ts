/** How a very long message begins. */
import { sanitise } from '../../../contract/sanitise.ts';

/** A text with as many letters is drawn whole. */
export const longest = 6000;
/** A screen of a phone. */
const shown = 1500;

/**
 * Where the beginning of a text ends: between two words, and where no tag is open, so that each part can be drawn on its own.
 * A text that can't be parted so is all beginning.
 */
export function endOfBeginning(text: string) {
  if (text.length <= longest) return text.length;
  const whole = sanitise(text);
  for (let end = shown; end > 0; end--) {
    if (/\s/.test(text[end]!) && whole.startsWith(sanitise(text.slice(0, end)))) return end;
  }
  return text.length;
}
