/** The branches of an institute, where they are and how they are reached. */
export const branches = `
-- A branch pays its SMS in advance: each that it sends takes one away. It holds back whoever has owed "held_from" for
-- "held_after" days; without an amount it holds back nobody.
create table branch(
  id integer primary key, organisation integer not null references organisation, name text not null,
  head integer not null default 0, active integer not null default 1, sms_left integer not null default 1000,
  held_from integer, held_after integer not null default 0);
create index branch_of on branch(organisation);
create table branch_details(
  branch integer primary key references branch on delete cascade, code text not null, mail text not null,
  phone text not null, address text not null, postcode text not null, city text not null, state text not null,
  country text not null);
-- Those that the institute's file names.
create table institute_branch(
  branch integer primary key references branch, name text not null, administrators text not null default '',
  sms_bought integer not null default 1000);
`;
