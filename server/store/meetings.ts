/** Meetings with parents, for which teachers rate the pupils. */
export const meetings = `
-- The areas that pupils can be rated in. Those without a branch are for all schools, unless the head branch of a school
-- has areas of its own. "session_area" has the four areas that were chosen for an academic session.
create table rating_area(id integer primary key, name text not null, branch integer references branch);
create index rating_area_of on rating_area(branch) where branch is not null;
insert into rating_area(name) values
  ('Attention'), ('Homework'), ('Behaviour'), ('Progress'), ('Participation'), ('Punctuality'), ('Reading'), ('Teamwork');
create table session_area(
  academic_session integer not null references academic_session on delete cascade, position integer not null,
  area integer not null references rating_area, primary key (academic_session, position)) without rowid;
create index session_area_by_area on session_area(area);

-- A cycle is a round of ratings, for one meeting. Teachers rate in the one open cycle of their branch, and parents see
-- the published cycles. The columns "open" and "published" are null until one of them is switched for the first time.
create table cycle(
  id integer primary key, branch integer not null references branch,
  academic_session integer not null references academic_session, name text not null,
  open integer, published integer);
create index cycle_of on cycle(branch, academic_session);
create unique index cycle_open on cycle(branch, academic_session) where open = 1;
create index cycle_by_academic_session on cycle(academic_session);
`;
