/** Signing in. Codes, PINs and keys are kept as hashes. */
export const signin = `
-- One-time passwords belong to the device that asked for them, and what is tried counts for who tries.
create table one_time_password(
  phone text not null references phone, device text not null, hash text not null, sent integer not null,
  tries integer not null, primary key (phone, device)) without rowid;
create table proved_device(
  device text not null, phone text not null references phone, primary key (device, phone)) without rowid;
create index proved_device_by_phone on proved_device(phone);
-- "sent" a code, or a "wrong" one was entered, from an address or a device that has proved the number.
create table attempt(what text not null, phone text not null, source text not null, time integer not null);
create index attempt_for on attempt(phone, what, source);
create index attempt_by on attempt(source, what);
create index attempt_at on attempt(time);

create table session(
  hash text primary key, phone text not null references phone, created integer not null, proved integer) without rowid;
create index session_by_phone on session(phone);
create table login(
  hash text primary key, session text not null references session on delete cascade,
  account integer not null references account, opened integer not null) without rowid;
create index login_of on login(session);
create index login_by_account on login(account);

-- Passwords that confirm one thing for one person, as deleting bookings.
create table confirmation(
  account integer not null references account on delete cascade, what text not null, hash text not null,
  sent integer not null, tries integer not null default 0, primary key (account, what)) without rowid;
`;
