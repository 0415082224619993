/**
 * People, their accounts, and the details that a branch keeps about them. `joined` is when a person registered in the
 * app, and `since` when an account was added. `role` is a letter of `roles`, and `access` the text with the rights of
 * staff, see `contract/rights.ts`.
 */
import { watchFiles } from './files.ts';

export const people = `
-- People sign in with a mobile number. Several persons can share one, and each person has accounts. "pin" is a hash.
create table phone(
  number text primary key, pin text, pin_failures integer not null default 0) without rowid;
create table person(
  id integer primary key, phone text not null references phone, first_name text, last_name text,
  joined integer);
create index person_of on person(phone);
create table account(
  id integer primary key, person integer not null references person, branch integer not null references branch,
  role text not null, access text, active integer not null default 1, photo text, since integer);
create index account_of on account(person);
create index account_in on account(branch, role);
create index account_photo on account(photo) where photo is not null;
${watchFiles({ table: 'account', filesIn: "coalesce(new.photo, '')" })}

-- "other" is a second phone number.
create table details(
  account integer primary key references account on delete cascade, other text, mail text, gender text, birth text,
  mother text, father text, address text, postcode text, blood text, admission_id text, admitted text);
create index admitted_as on details(admission_id);
-- People who leave keep their records. They can come back and leave again, so one account can have several rows.
create table termination(
  id integer primary key, account integer not null references account on delete cascade, day text not null,
  reason text not null default '', author integer references account on delete set null);
create index termination_of on termination(account);
create index termination_by_author on termination(author) where author is not null;
-- Remarks of staff about a student.
create table remark(
  id integer primary key, student integer not null references account on delete cascade,
  author integer not null references account on delete cascade, text text not null, time integer not null);
create index remark_on on remark(student);
create index remark_by_author on remark(author);
`;
