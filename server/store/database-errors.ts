/** Errors of the local databases on phones, as the phones have reported them. */
export const databaseErrors = `
create table database_error(
  id integer primary key, time integer not null, phone text, "user" text, error text, statement text, frame text, device text);
`;
