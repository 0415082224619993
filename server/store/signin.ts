/** The tables of the sign-in. Codes, PINs and keys are stored as hashes. */
export const signin = `
-- A one-time password works on one device only. Usually this is the device that asked for it. Some passwords work on
-- the first device on which they are entered: until then, their "device" is a text that begins with "all ".
create table one_time_password(
  phone text not null references phone, device text not null, hash text not null, sent integer not null,
  tries integer not null, primary key (phone, device)) without rowid;
-- Devices on which a one-time password for the number was entered.
create table proved_device(
  device text not null, phone text not null references phone, primary key (device, phone)) without rowid;
create index proved_device_by_phone on proved_device(phone);
-- What is counted for the limits of the sign-in. "what" is "sent" for a code that was sent, "wrong" for a wrong code
-- that was tried, and "password" for a wrong portal password. "source" is the IP address, or the device if it has
-- proved the number before.
create table attempt(what text not null, phone text not null, source text not null, time integer not null);
create index attempt_for on attempt(phone, what, source);
create index attempt_by on attempt(source, what);
create index attempt_at on attempt(time);

-- "proved" is when a one-time password last proved the number in this session. It is null if the person has only
-- entered a PIN or a portal password.
create table session(
  hash text primary key, phone text not null references phone, created integer not null, proved integer) without rowid;
create index session_by_phone on session(phone);
-- The account that is open in a session. "hash" is that of the key that the account's calls send.
create table login(
  hash text primary key, session text not null references session on delete cascade,
  account integer not null references account, opened integer not null) without rowid;
create index login_of on login(session);
create index login_by_account on login(account);

-- One-time passwords that confirm a single action. "what" is the action in words, such as "delete transaction records".
create table confirmation(
  account integer not null references account on delete cascade, what text not null, hash text not null,
  sent integer not null, tries integer not null default 0, primary key (account, what)) without rowid;
`;
