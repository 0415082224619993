/** What a branch knows of its people. Name and main number belong to the person, who signs in with them. */
export const people = `
-- "other" is the second number.
create table details(
  account integer primary key references account on delete cascade, other text, mail text, gender text, birth text,
  mother text, father text, address text, blood_group text, admission_id text, admitted text);
create index admitted_as on details(admission_id);
-- Who left keeps all records, can come back, and can leave again.
create table termination(
  id integer primary key, account integer not null references account on delete cascade, day text not null,
  reason text not null default '', author integer references account on delete set null);
create index termination_of on termination(account);
`;

export const documents = `
create table document(
  file text primary key references file, account integer not null references account on delete cascade,
  name text not null, type text not null, time integer not null);
create index document_of on document(account);
-- What staff wrote about a student.
create table remark(
  id integer primary key, student integer not null references account on delete cascade,
  author integer not null references account on delete cascade, text text not null, time integer not null);
create index remark_on on remark(student);
`;
