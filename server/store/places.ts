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

-- The academic session in which a branch works today: the first one in the order below. Sessions belong to the head
-- branch.
create view running_session as
  select b.id branch, chosen.id, chosen.name, chosen.starts, chosen.ends from branch b
  join academic_session chosen on chosen.id = (
    select id from (
      select id, starts, (status = 'P') isOn, (today() between starts and ends) runsToday,
        exists (select 1 from enrolment where academic_session = a.id) hasStudents,
        not exists (select 1 from academic_session
          where branch = a.branch and starts < a.starts and ends >= today()) areEarlierOver
      from academic_session a
      where branch = coalesce((select id from branch where organisation = b.organisation and head = 1), b.id)) year
    order by
      (isOn and runsToday) desc,
      -- The newest session that has pupils, once all earlier ones are over. In the holidays after the session 2026, this
      -- is 2027 if it has pupils already, and otherwise still 2026. It also keeps everybody in their class when somebody
      -- switches the running session off.
      case when hasStudents and areEarlierOver then starts end desc nulls last,
      isOn desc, runsToday desc, (starts <= today()) desc, starts desc limit 1);

-- The places of each student today.
create view belongs as
  select e.id, e.account, e.class, e.section, e.academic_session from enrolment e
  where e.ended = 0 and (
    -- Coaching students are in all of their batches.
    e.academic_session is null
    -- Pupils of a school are in the class of their newest year up to the running session. This is last year's class as
    -- long as nobody has promoted them. The query begins with the account, so that it looks up the running session once
    -- for a pupil and not once for each year.
    or e.id = (
      select newest.id from account a join running_session r on r.branch = a.branch
        join enrolment newest on newest.account = a.id join academic_session year on year.id = newest.academic_session
      where a.id = e.account and newest.ended = 0 and year.starts <= r.starts order by year.starts desc limit 1));
`;
