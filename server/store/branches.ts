/** The branches of an institute, which the tables call an organisation, and their addresses. */
export const branches = `
-- "sms_left" is how many SMS the branch has paid for and not sent yet. Students who have owed the amount "held_from"
-- for "held_after" days can't use the app. If "held_from" is null, debts keep nobody out.
create table branch(
  id integer primary key, organisation integer not null references organisation, name text not null,
  head integer not null default 0, active integer not null default 1, sms_left integer not null default 1000,
  held_from integer, held_after integer not null default 0);
create index branch_of on branch(organisation);
create table branch_details(
  branch integer primary key references branch on delete cascade, code text not null, mail text not null,
  phone text not null, address text not null, postcode text not null, city text not null, state text not null,
  country text not null);
-- What the institute's file said of each branch when it was last applied. "name" can differ from the branch's name in the
-- app. "administrators" has a line for each of them, such as "9000000001 Asha Rao". "sms_bought" is how many SMS the
-- branch has paid for in all.
create table institute_branch(
  branch integer primary key references branch, name text not null, administrators text not null default '',
  sms_bought integer not null default 1000);
`;
