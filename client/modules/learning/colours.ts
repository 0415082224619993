/** The five colours of subjects: everything that is open of a subject wears its colour. */
const hues: Record<string, number> = { blueD: 255, green: 150, purple: 300, pink: 350, orange: 60 };
/** For elements of the class "tone", and for all that lies in them. */
export const colourOf = (name: string) => `--hue:${hues[name] ?? hues.blueD}`;

/** What a subject or chapter holds: "4 Chapter", "1 File"; nothing of what it has none. */
export const countTexts = (counts: Record<string, number | null>) =>
  Object.entries(counts).flatMap(([label, count]) => (count ? [`${count} ${label}`] : []));
