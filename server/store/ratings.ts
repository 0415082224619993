/** Teachers' ratings of their pupils for the meetings with parents. */
export const ratings = `
-- "account" is the pupil, "cycle" the round of meetings, and "area" what is rated, such as "Homework". A rating names
-- its area itself, so that it keeps its meaning when the school chooses other areas.
create table rating(
  cycle integer not null references cycle, subject integer not null references subject,
  account integer not null references account on delete cascade, area integer not null references rating_area,
  value integer not null check (value between 1 and 5), primary key (cycle, subject, account, area)) without rowid;
create index rating_of on rating(account);
create index rating_in on rating(subject);
create index rating_by_area on rating(area);
`;
