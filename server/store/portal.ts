/** Passwords of the portal, as hashes, and what they opened. */
export const portal = `
create table portal_password(person integer primary key references person on delete cascade, hash text not null);
-- Accounts that lie locked in a session until their password is entered again.
create table portal_lock(
  session text primary key references session on delete cascade,
  account integer not null references account on delete cascade);
create index portal_lock_by_account on portal_lock(account);
-- Whose password opened a session: they end when it is changed.
create table portal_session(
  session text primary key references session on delete cascade,
  person integer not null references person on delete cascade);
create index portal_session_of on portal_session(person);
`;
