/** The institutes, the people and their signing in. */
export const ground = `
create table setting(name text primary key, value text not null) without rowid;

-- The institutes: an organisation has branches, a branch has classes with sections and academic sessions.
create table organisation(
  id integer primary key, name text not null, type text not null check (type in ('S', 'C')),
  worksheets integer not null default 0);
create table branch(
  id integer primary key, organisation integer not null references organisation, name text not null,
  head integer not null default 0, active integer not null default 1);
create table academic_session(
  id integer primary key, branch integer not null references branch, name text not null,
  starts text not null, ends text not null, current integer not null default 0);
create table class(
  id integer primary key, branch integer not null references branch, name text not null,
  level integer, position integer not null default 0);
create table section(id integer primary key, class integer not null references class, name text not null);
create table subject(id integer primary key, branch integer not null references branch, name text not null);
create index branch_of on branch(organisation);
create index class_of on class(branch);
create index section_of on section(class);

-- The people: a mobile number signs in; it can stand for several persons, and each has accounts.
create table phone(
  number text primary key, pin text, pin_failures integer not null default 0,
  recovery_phone text, recovery_email text) without rowid;
create table person(
  id integer primary key, phone text not null references phone, first_name text, last_name text,
  photo text, joined integer);
create table account(
  id integer primary key, person integer not null references person, branch integer not null references branch,
  role text not null, access text, member integer not null default 1, active integer not null default 1,
  photo text, since integer, position integer not null default 0);
create table enrolment(
  account integer not null references account, academic_session integer not null references academic_session,
  class integer not null references class, section integer references section,
  primary key (account, academic_session)) without rowid;
create index person_of on person(phone);
create index account_of on account(person);
create index account_in on account(branch, role);
create index enrolled_in on enrolment(class, section);

-- Signing in. Codes, PINs and keys are kept as hashes.
create table one_time_password(
  phone text primary key references phone, hash text not null, sent integer not null, tries integer not null) without rowid;
create table guess(phone text not null, time integer not null);
create index guess_of on guess(phone, time);
create table session(
  hash text primary key, phone text not null references phone, created integer not null, proved integer) without rowid;
create table login(
  hash text primary key, session text not null references session on delete cascade,
  account integer not null references account, opened integer not null) without rowid;
create index login_of on login(session);

create table outbox(id integer primary key, recipient text not null, channel text not null, text text not null, time integer not null);
create table database_error(
  id integer primary key, time integer not null, phone text, "user" text, error text, statement text, frame text, device text);
`;
