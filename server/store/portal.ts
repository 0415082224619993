/** The tables of the portal: hashes of passwords, locked accounts, and the sessions that began with a password. */
export const portal = `
create table portal_password(person integer primary key references person on delete cascade, hash text not null);
-- The account that is locked in a session until the person enters the password again.
create table portal_lock(
  session text primary key references session on delete cascade,
  account integer not null references account on delete cascade);
create index portal_lock_by_account on portal_lock(account);
-- The person whose password began a session. When the password is changed, the person's other sessions end.
create table portal_session(
  session text primary key references session on delete cascade,
  person integer not null references person on delete cascade);
create index portal_session_of on portal_session(person);
`;
