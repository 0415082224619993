/** Whether a text can be a person's name, in any script: "S. Karthik", "Leela D'Souza", "Anna-Marie". */
export const isName = (text: string) => /^\p{L}[\p{L}\p{M}\p{Join_C}.'’-]*( [\p{L}\p{M}\p{Join_C}.'’-]+)*$/u.test(text);
