/** The colours of subjects, and the texts that say how many chapters, files and videos a subject or chapter has. */
import { tell } from '../../frame/shell.ts';

/** The hue of each colour that a subject can have, in degrees. */
const hues: Record<string, number> = { blueD: 255, green: 150, purple: 300, pink: 350, orange: 60 };
/**
 * The `style` that gives an element and everything in it a colour, "--hue:150". Parts with the class "tone" are drawn in
 * this colour.
 */
export const colourStyle = (name: string) => `--hue:${hues[name] ?? hues.blueD}`;

/** Gives the phone's status bar the colour of a subject while one of its screens is open. */
export const colourStatusBar = (subjectColour: string) => tell('switchCover', subjectColour);
/** Gives the phone's status bar the app's own colour again, which the shell knows as "ova". */
export const resetStatusBar = () => tell('switchCover', 'ova');

/** What a subject or chapter contains: ["4 Chapter", "1 File"]. Counts of 0 are left out. */
export const countTexts = (counts: Record<string, number | null>) =>
  Object.entries(counts).flatMap(([label, count]) => (count ? [`${count} ${label}`] : []));
