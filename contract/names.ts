/**
 * Whether a text can be a person's name, in any script: "S. Karthik", "Leela D'Souza", "Anna-Marie". Indian scripts need
 * the vowel signs (`M`) and the invisible joiners (`Join_Control`).
 */
export const isName = (text: string) =>
  /^\p{L}[\p{L}\p{M}\p{Join_Control}.'’-]*( [\p{L}\p{M}\p{Join_Control}.'’-]+)*$/u.test(text);

/**
 * A text for comparing it with another one. Some phones type "D’Souza", and others "D'Souza". Some write the "ड़" of
 * "चोपड़ा" in one character, others in two.
 */
export const withoutTypography = (text: string) => text.normalize().toLowerCase().replaceAll('’', "'");
