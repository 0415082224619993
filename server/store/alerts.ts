/**
 * The phones that get notifications, each with the address at its browser's push service and the keys for encrypting.
 */
export const alerts = `
create table alerted_phone(
  session text primary key references session on delete cascade, address text not null unique,
  key text not null, secret text not null) without rowid;
`;
