/** The institutes, and the file that describes each of them, as it was last applied. */
export const institutes = `
-- Type "S" is a school, "C" a coaching institute. "merchant" is its name at the bank: without it nobody pays online.
-- "rules" is what its file says of screens that no other table knows, as a record.
create table organisation(
  id integer primary key, name text not null, type text not null check (type in ('S', 'C')),
  worksheets integer not null default 0, merchant text, rules text not null default '{}',
  logo text not null default '');
-- "session" is the academic session that ran when the file was followed last.
create table institute_file(
  organisation integer primary key references organisation, text text not null, session integer);
`;
