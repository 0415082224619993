/** The institutes, and the file that describes each of them, as it was last applied. */
export const institutes = `
-- Type "S" is a school, "C" a coaching institute. "merchant" is its name at the bank: without it nobody pays online.
create table organisation(
  id integer primary key, name text not null, type text not null check (type in ('S', 'C')),
  worksheets integer not null default 0, merchant text);
create table institute_file(organisation integer primary key references organisation, text text not null);
`;
