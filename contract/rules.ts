/** What a field takes, in words: `rule: text(1, 50)`. The numbers are the fewest and the most characters. */

export interface Rule {
  /** What the characters have to be; anything, when nothing is said. */
  of?: string;
  least: number;
  most?: number | undefined;
  /** Kinds of characters that it must have: "1" a digit, "a" a small letter, "A" a capital one, "@" a sign. */
  must?: string;
}
const rule =
  (of?: string) =>
  (least = 0, most?: number): Rule => ({ ...(of && { of }), least, most });

export const text = rule();
export const required = text(1);
/** Of people: "S. Karthik", "Leela D'Souza". */
export const personName = rule('name');
export const digits = rule('digits');
export const lettersAndDigits = rule('lettersAndDigits');
/** Rupees, with up to two decimals. */
export const money = rule('money');
export const mail = rule('mail');
export const webPage = rule('webPage');
export const mobile = rule('mobile');
export const phone = rule('phone');
export const postcode = rule('postcode');
export const password = rule('password');
export const time = rule('time')();
/** A day before today. */
export const past = rule('past')(1);
