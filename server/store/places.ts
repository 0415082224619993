/** In which classes students are and were, and where each of them belongs today. */
export const places = `
-- A school's student is in one class of each session, a coaching student in any number of batches.
create table enrolment(
  id integer primary key, account integer not null references account on delete cascade,
  academic_session integer references academic_session, class integer not null references class,
  section integer references section, since text, ended integer not null default 0);
create unique index enrolment_once on enrolment(account, academic_session) where academic_session is not null;
create unique index enrolment_in on enrolment(account, section) where academic_session is null;
create index enrolled_in on enrolment(class, section);
create index enrolled_during on enrolment(academic_session, account);
create index enrolment_of on enrolment(account);
create index enrolled_section on enrolment(section) where section is not null;
`;

/** Views hold no data, so a step that changes them drops and creates them again. */
export const placesToday = `
drop view if exists belongs;
drop view if exists running_session;

-- The academic session in which a branch works today. Once a session with students has begun it stays the running one,
-- even if somebody switches it off: nobody may lose their class by a tap. Earlier sessions have students too, so the
-- latest one counts. Holidays between two sessions belong to the later one, which new pupils join.
-- The order tries first a session that is switched on and runs today, then the latest one with students, unless an
-- earlier one has not ended yet, and after these whichever is switched on, runs today or has begun.
create view running_session as
  select b.id branch, y.id, y.name, y.starts, y.ends from branch b join academic_session y on y.id = (
    select id from academic_session s
    where branch = coalesce((select id from branch where organisation = b.organisation and head = 1), b.id)
    order by status = 'P' and today() between starts and ends desc,
      case when exists (select 1 from enrolment where academic_session = s.id) and not exists (
        select 1 from academic_session where branch = s.branch and starts < s.starts and ends >= today())
        then starts else '' end desc,
      status = 'P' desc, today() between starts and ends desc, starts <= today() desc, starts desc limit 1);

-- The places of each student today. A coaching student has all batches that he or she is in. A pupil of a school has
-- the class of the newest session that has begun, so that nobody is without a class before being promoted. The running
-- session is looked up once for a pupil, not once for each of the pupil's years.
create view belongs as
  select e.id, e.account, e.class, e.section, e.academic_session from enrolment e
  where e.ended = 0 and (e.academic_session is null or e.id = (
    select n.id from account a join running_session y on y.branch = a.branch join enrolment n on n.account = a.id
      join academic_session l on l.id = n.academic_session
    where a.id = e.account and n.ended = 0 and l.starts <= y.starts order by l.starts desc limit 1));
`;
