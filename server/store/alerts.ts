/** Where news reach a phone whose app is closed: the address that its browser's push service gave it, and its keys. */
export const alerts = `
create table alerted_phone(
  session text primary key references session on delete cascade, address text not null unique,
  key text not null, secret text not null) without rowid;
`;
