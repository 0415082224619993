/** Finds where to cut a very long message, of which only the beginning is drawn at first. */
import { sanitise } from '../../../contract/sanitise.ts';

/** Texts of up to this many letters are drawn whole. */
export const longestDrawnWhole = 6000;
/** The letters in the beginning of a longer text: about as many as fill a phone's screen. */
const beginningLength = 1500;

/**
 * Returns the index at which the beginning of a text ends. It lies between two words, and never between a start tag and
 * its end tag, so that both parts can be drawn on their own. When there is no such index, the beginning is the whole
 * text.
 */
export function endOfBeginning(text: string) {
  if (text.length <= longestDrawnWhole) return text.length;
  // `sanitise` writes a start tag without its end tag as "&lt;b&gt;". So after a cut between "<b>" and "</b>", the
  // sanitised beginning differs from that of the whole text.
  const whole = sanitise(text);
  for (let end = beginningLength; end > 0; end--) {
    if (/\s/.test(text[end]!) && whole.startsWith(sanitise(text.slice(0, end)))) return end;
  }
  return text.length;
}
