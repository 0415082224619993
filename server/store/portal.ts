/** Passwords of the portal, as hashes, and the accounts that lie locked in a session until theirs is entered again. */
export const portal = `
create table portal_password(person integer primary key references person on delete cascade, hash text not null);
create table portal_lock(
  session text primary key references session on delete cascade,
  account integer not null references account on delete cascade);
`;
