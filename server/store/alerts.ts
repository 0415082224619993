/**
 * The phones that get notifications, each with the address at its browser's push service. `key` is the browser's public
 * key, and `secret` a text that only the browser and this server know: both encrypt the notifications.
 */
export const alerts = `
create table alerted_phone(
  session text primary key references session on delete cascade, address text not null unique,
  key text not null, secret text not null) without rowid;
`;
