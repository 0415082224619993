/**
 * Errors of the local databases on phones, as the phones have reported them. `phone` and `user` are the person's
 * number and name, `frame` is the module whose page had the error, and `device` the phone's model and system.
 */
export const databaseErrors = `
create table database_error(
  id integer primary key, time integer not null, phone text, "user" text, error text, statement text, frame text, device text);
`;
