/** What the devices' own databases had to complain of. */
export const databaseErrors = `
create table database_error(
  id integer primary key, time integer not null, phone text, "user" text, error text, statement text, frame text, device text);
`;
