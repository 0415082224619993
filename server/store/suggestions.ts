/** The suggestions of students to their institute. */
export const suggestions = `
create table suggestion(
  id integer primary key, branch integer not null references branch,
  account integer not null references account on delete cascade, title text not null, text text not null,
  time integer not null);
create index suggestion_to on suggestion(branch, time);
create index suggestion_by on suggestion(account);
`;
