/** The institutes, and the text of each institute's file as it was last applied. */
export const institutes = `
-- Type "S" is a school, "C" a coaching institute. "merchant" is the institute's name at the bank: without one, nobody
-- pays online. "worksheets" is 1 if its students can open worksheets from the list of accounts, not only those that
-- they have as homework. "rules" are settings for the app's screens from the institute's file, as JSON.
create table organisation(
  id integer primary key, name text not null, type text not null check (type in ('S', 'C')),
  worksheets integer not null default 0, merchant text, rules text not null default '{}',
  logo text not null default '');
-- "session" is the academic session that was running when the file was last applied. When the next one begins, the file
-- is applied again.
create table institute_file(
  organisation integer primary key references organisation, text text not null, session integer);
`;
