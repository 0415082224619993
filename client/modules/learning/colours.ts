/** The five colours of subjects. The screens of a subject, its chapters and its topics are drawn in its colour. */
const hues: Record<string, number> = { blueD: 255, green: 150, purple: 300, pink: 350, orange: 60 };
/** The `style` of an element of the class "tone": the element and everything in it get the colour. */
export const colourOf = (name: string) => `--hue:${hues[name] ?? hues.blueD}`;

/** What a subject or chapter contains: ["4 Chapter", "1 File"]. Counts of 0 are left out. */
export const countTexts = (counts: Record<string, number | null>) =>
  Object.entries(counts).flatMap(([label, count]) => (count ? [`${count} ${label}`] : []));
