/** Where students belong today, and the chat groups of those places. */

/** Each class of a branch that has no sections there, and each section, unless its year is over. */
export const missingGroups = `
insert into chat_group(branch, kind, class, section)
  select b.id, 'S', c.id, s.id from branch b
    left join branch h on h.organisation = b.organisation and h.head = 1
    join class c on c.branch = coalesce(h.id, b.id)
    left join section s on s.class = c.id and s.branch = b.id
    left join academic_session y on y.id = c.academic_session
  where (y.id is null or y.ends >= today() or y.id = (select id from running_session where branch = b.id))
    and not exists (select 1 from chat_group g where g.branch = b.id and g.class = c.id and g.section is s.id)`;
/** Each branch has a group for its staff. */
export const missingStaffGroups = `
insert into chat_group(branch, kind)
  select b.id, 'B' from branch b where not exists (select 1 from chat_group where branch = b.id and kind = 'B')`;

const belongs = `
-- The places of each student today: every batch of a coaching student; in a school the class of the newest session that
-- has begun, so that nobody is without one before they are promoted.
create view belongs as
  select e.id, e.account, e.class, e.section, e.academic_session from enrolment e
  where e.ended = 0 and (e.academic_session is null or e.id = (
    select n.id from enrolment n join academic_session l on l.id = n.academic_session join account a on a.id = n.account
    where n.account = e.account and n.ended = 0
      and l.starts <= (select y.starts from running_session y where y.branch = a.branch)
    order by l.starts desc limit 1));
`;
export const places = `
${belongs}
-- A session that students were promoted into begins on its day: it need not be switched on.
update academic_session set status = 'P' where status = 'W' and ends >= today()
  and exists (select 1 from enrolment e where e.academic_session = academic_session.id);

${missingGroups};
${missingStaffGroups};
`;

/**
 * A year that has begun with its students stays the running one, whatever is switched off: the one before has students as
 * well, from a school's second year on.
 */
export const yearStays = `
drop view belongs;
drop view running_session;
create view running_session as
  select b.id branch, y.id, y.name, y.starts, y.ends from branch b join academic_session y on y.id = (
    select id from academic_session s
    where branch = coalesce((select id from branch where organisation = b.organisation and head = 1), b.id)
    order by status = 'P' and today() between starts and ends desc,
      case when starts <= today() and exists (select 1 from enrolment where academic_session = s.id) then starts else '' end desc,
      status = 'P' desc, today() between starts and ends desc, starts <= today() desc, starts desc limit 1);
${belongs}`;

/** The same places: each student's is found by looking once, not for every year, which session runs. */
export const placesAtOnce = `
drop view belongs;
create view belongs as
  select e.id, e.account, e.class, e.section, e.academic_session from enrolment e
  where e.ended = 0 and (e.academic_session is null or e.id = (
    select n.id from account a join running_session y on y.branch = a.branch join enrolment n on n.account = a.id
      join academic_session l on l.id = n.academic_session
    where a.id = e.account and n.ended = 0 and l.starts <= y.starts order by l.starts desc limit 1));
`;
