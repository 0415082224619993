/** In which classes students are and were, and where each of them belongs today. */
export const places = `
-- A school's student is in one class of each session, a coaching student in any number of batches.
-- "since" is the day on which the student joined, "ended" is 1 once a coaching student has left the batch.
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

-- The academic session in which a branch works today. Sessions belong to the head branch. They are sorted by these
-- rules, and the first one is taken. A rule only sorts sessions that are equal by the rules above it:
-- 1. A session that is switched on (status P) and runs today.
-- 2. The latest session with students, if all earlier ones have ended. So nobody loses their class when somebody
--    switches the session off, and holidays between two sessions belong to the later one, which new pupils join.
-- 3. A session that is switched on, then one that runs today, then one that has begun, then the latest.
create view running_session as
  select b.id branch, chosen.id, chosen.name, chosen.starts, chosen.ends from branch b
  join academic_session chosen on chosen.id = (
    select id from academic_session a
    where branch = coalesce((select id from branch where organisation = b.organisation and head = 1), b.id)
    order by
      -- Rule 1
      (status = 'P' and today() between starts and ends) desc,
      -- Rule 2
      case when exists (select 1 from enrolment where academic_session = a.id) and not exists (
        select 1 from academic_session where branch = a.branch and starts < a.starts and ends >= today())
        then starts else '' end desc,
      -- Rule 3
      status = 'P' desc, today() between starts and ends desc, starts <= today() desc, starts desc limit 1);

-- The places of each student today. A coaching student has all batches that he or she is in. A pupil of a school has
-- the class of the newest year in which he or she is enrolled, up to the running session. So those who are not promoted
-- yet still have their old class. The inner query begins with the account, so that it looks up the running session once
-- for a pupil and not once for each year.
create view belongs as
  select e.id, e.account, e.class, e.section, e.academic_session from enrolment e
  where e.ended = 0 and (e.academic_session is null or e.id = (
    select newest.id from account a join running_session r on r.branch = a.branch
      join enrolment newest on newest.account = a.id join academic_session year on year.id = newest.academic_session
    where a.id = e.account and newest.ended = 0 and year.starts <= r.starts order by year.starts desc limit 1));
`;
