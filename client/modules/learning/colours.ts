/** How lists show subjects and chapters: in the subject's colour, with the counts of what they contain. */

/** The hue of each colour that a subject can have, in degrees. */
const hues: Record<string, number> = { blueD: 255, green: 150, purple: 300, pink: 350, orange: 60 };
/** The `style` of an element of the class "tone": the element and everything in it get the colour. */
export const colourOf = (name: string) => `--hue:${hues[name] ?? hues.blueD}`;

/** What a subject or chapter contains: ["4 Chapter", "1 File"]. Counts of 0 are left out. */
export const countTexts = (counts: Record<string, number | null>) =>
  Object.entries(counts).flatMap(([label, count]) => (count ? [`${count} ${label}`] : []));
