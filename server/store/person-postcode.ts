/** Where somebody lives: the post's number says the rest. */
export const personPostcode = 'alter table details add column postcode text;';
