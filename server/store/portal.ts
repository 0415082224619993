/** Passwords of the portal, as hashes, and the accounts that lie locked in a session until theirs is entered again. */
export const portal = `
create table portal_password(person integer primary key references person on delete cascade, hash text not null);
create table portal_lock(
  session text primary key references session on delete cascade,
  account integer not null references account on delete cascade);
`;

/** Whose password opened a session: they end when it is changed. */
export const portalSessions = `
create table portal_session(
  session text primary key references session on delete cascade,
  person integer not null references person on delete cascade);
create index portal_session_of on portal_session(person);
`;
