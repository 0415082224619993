/**
 * Whether a text can be a person's name, in any script: "S. Karthik", "Leela D'Souza", "Anna-Marie". Indian scripts need
 * the vowel signs (`M`) and the invisible joiners (`Join_Control`).
 */
export const isName = (text: string) =>
  /^\p{L}[\p{L}\p{M}\p{Join_Control}.'’-]*( [\p{L}\p{M}\p{Join_Control}.'’-]+)*$/u.test(text);

/** The Malayalam letters that older keyboards write as a consonant, the sign "്" and an invisible joiner. */
export const finalConsonants = { ണ: 'ൺ', ന: 'ൻ', ര: 'ർ', ല: 'ൽ', ള: 'ൾ', ക: 'ൿ' } as const;
const finalConsonant = /([ണനരലളക])\u0d4d\u200d/g;
/**
 * The name as it is stored and compared. Keyboards write some letters, as the "ड़" of "चोपड़ा" or the last one of "രാജൻ",
 * in one character or in several.
 */
export const normalName = (name: string) =>
  name.normalize().replace(finalConsonant, (_, letter: keyof typeof finalConsonants) => finalConsonants[letter]);
/**
 * The name that somebody has typed or pasted, with one plain blank between its words. Spreadsheets have other blanks, and
 * chats put invisible marks around names. Joiners stay, because Indian scripts need them.
 */
export const plainName = (typed: string) =>
  typed
    .replace(/(?!\p{Join_Control})\p{Cf}/gu, '')
    .trim()
    .replace(/\s+/g, ' ');

/** A name for comparing it with another one. Some phones type "D’Souza", and others "D'Souza". */
export const withoutTypography = (name: string) => normalName(name).toLowerCase().replaceAll('’', "'");
