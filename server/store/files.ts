/** What the file server knows about each file; the bytes lie in the data folder. */
export const files = `
create table file(
  id text primary key, account integer not null references account, organisation integer not null references organisation,
  module text not null, name text not null, type text not null, size integer not null, preview integer not null,
  time integer not null) without rowid;
`;
