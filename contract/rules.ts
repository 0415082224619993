/**
 * Rules for the fields of forms, as in `rule: text(1, 50)`. The two numbers are the fewest and the most characters that
 * the field accepts. `client/kit/rules.ts` checks the values.
 */

export interface Rule {
  /** The name of a format, such as "money" or "mobile". A rule without one accepts any text. */
  format?: string;
  minLength: number;
  maxLength?: number | undefined;
  /** What the value must contain: "1" a digit, "a" a small letter, "A" a capital letter, "@" a special symbol. */
  mustContain?: string;
}
/** Returns a function, to which a form gives the two numbers: `text(1, 50)`. */
const rule =
  (format?: string) =>
  (minLength = 0, maxLength?: number): Rule => ({ ...(format && { format }), minLength, maxLength });

export const text = rule();
export const required = text(1);
/** A person's name, such as "S. Karthik" or "Leela D'Souza". */
export const personName = rule('name');
export const digits = rule('digits');
export const lettersAndDigits = rule('lettersAndDigits');
/** Rupees, with up to two decimals. */
export const money = rule('money');
export const mail = rule('mail');
export const webPage = rule('webPage');
export const mobile = rule('mobile');
/** Any phone number. It may have a hyphen after the area code, "022-24567890". */
export const phone = rule('phone');
export const postcode = rule('postcode');
export const password = rule('password');
export const time = rule('time')();
/** A date before today, which has to be filled in. */
export const past = rule('past')(1);
