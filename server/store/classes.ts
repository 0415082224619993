/** Academic sessions, the classes that each of them has, and who is in which. */
export const classes = `
-- The head branch keeps the academic sessions and their classes for the whole institute; each branch has sections of
-- its own. A coaching institute's courses belong to no session. Status "P" is published, "W" waits.
alter table academic_session add column status text not null default 'P';
alter table academic_session add column shown_to_staff integer not null default 1;
alter table academic_session add column shown_to_students integer not null default 1;
alter table class add column academic_session integer references academic_session;
alter table section add column branch integer references branch;
alter table subject add column class integer references class on delete cascade;
create index class_during on class(academic_session);
create index section_in on section(branch, class);
create index subject_of on subject(class);

update section set branch = (select branch from class where id = section.class);
create temp table moved as
  select own.id, (select y.id from academic_session y join branch h on h.id = y.branch
    where h.organisation = b.organisation and h.head = 1 and y.starts = own.starts) head, b.organisation
  from academic_session own join branch b on b.id = own.branch;
update class set academic_session = (
  select coalesce(m.head, m.id) from academic_session y join moved m on m.id = y.id
  where y.branch = class.branch and y.current = 1)
where branch in (select b.id from branch b join organisation o on o.id = b.organisation where o.type = 'S');
insert into subject(branch, class, name)
  select c.branch, c.id, s.name from class c join subject s on s.branch = c.branch and s.class is null;
update class set branch = (
  select coalesce(h.id, b.id) from branch b left join branch h on h.organisation = b.organisation and h.head = 1
  where b.id = class.branch);
update attendance set academic_session = coalesce(
  (select head from moved where id = academic_session), academic_session);

-- A school's student is in one class of each session, a coaching student in any number of batches.
create table enrolled(
  id integer primary key, account integer not null references account on delete cascade,
  academic_session integer references academic_session, class integer not null references class,
  section integer references section, since text, ended integer not null default 0);
insert into enrolled(account, academic_session, class, section)
  select e.account, case when c.academic_session is not null then coalesce(m.head, m.id) end, e.class, e.section
  from enrolment e join class c on c.id = e.class join moved m on m.id = e.academic_session;
drop table enrolment;
alter table enrolled rename to enrolment;
create unique index enrolment_once on enrolment(account, academic_session) where academic_session is not null;
create unique index enrolment_in on enrolment(account, section) where academic_session is null;
create index enrolled_in on enrolment(class, section);
create index enrolled_during on enrolment(academic_session, account);
delete from academic_session where id in (select id from moved where head <> id);
drop table moved;

-- The session in which a branch works today: a published one of its head branch, else the last that began.
alter table academic_session drop column current;
create view running_session as
  select b.id branch, y.id, y.name, y.starts, y.ends from branch b join academic_session y on y.id = (
    select id from academic_session
    where status = 'P' and branch = coalesce((select id from branch where organisation = b.organisation and head = 1), b.id)
    order by today() between starts and ends desc, starts <= today() desc, starts desc limit 1);
`;

/** A school that has switched all its sessions off still works in one: nobody loses their class by a tap. */
export const runningSession = `
drop view running_session;
create view running_session as
  select b.id branch, y.id, y.name, y.starts, y.ends from branch b join academic_session y on y.id = (
    select id from academic_session
    where branch = coalesce((select id from branch where organisation = b.organisation and head = 1), b.id)
    order by status = 'P' desc, today() between starts and ends desc, starts <= today() desc, starts desc limit 1);
`;

/** A school that switches off the year that everybody is in stays in it, rather than in one without any students. */
export const sessionWithStudents = `
drop view running_session;
create view running_session as
  select b.id branch, y.id, y.name, y.starts, y.ends from branch b join academic_session y on y.id = (
    select id from academic_session s
    where branch = coalesce((select id from branch where organisation = b.organisation and head = 1), b.id)
    order by status = 'P' and today() between starts and ends desc,
      starts <= today() and exists (select 1 from enrolment where academic_session = s.id) desc,
      status = 'P' desc, today() between starts and ends desc, starts <= today() desc, starts desc limit 1);
`;
