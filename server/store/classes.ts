/**
 * The head branch keeps the academic sessions and their classes for the whole institute; each branch has sections of
 * its own. A coaching institute's courses are classes without a session, and its batches are sections.
 *
 * `level` is a class's value in `standardClasses`, and `position` its index there, by which lists are sorted.
 */
export const classes = `
-- "status" is "P" for a session that is switched on, and "W" for one that is switched off.
create table academic_session(
  id integer primary key, branch integer not null references branch, name text not null,
  starts text not null, ends text not null, status text not null default 'P',
  shown_to_staff integer not null default 1, shown_to_students integer not null default 1);
create index session_of on academic_session(branch);
create table class(
  id integer primary key, branch integer not null references branch,
  academic_session integer references academic_session, name text not null,
  level integer, position integer not null default 0);
create index class_of on class(branch);
create index class_during on class(academic_session);
create table section(
  id integer primary key, class integer not null references class, branch integer references branch, name text not null);
create index section_of on section(class);
create index section_in on section(branch, class);
-- "graded" is 1 for a subject that is marked in grades instead of numbers.
create table subject(
  id integer primary key, branch integer not null references branch, class integer references class on delete cascade,
  name text not null, graded integer not null default 0);
create index subject_of on subject(class);
create index subject_by_branch on subject(branch);
`;
