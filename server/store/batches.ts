/** What a batch costs, how long its students may sign in, and the money that came for it. */
export const batches = `
alter table batch add column until text;
alter table batch add column admission_fee integer not null default 0;
alter table batch add column monthly_fee integer not null default 0;

-- A coaching student pays for one of the batches; the note is what the counter wrote about it.
alter table receipt add column section integer references section;
alter table receipt add column note text;
update receipt set section = (
  select section from enrolment e where e.account = receipt.account and e.academic_session is null
  order by e.ended, e.id desc limit 1);
create index received_for on receipt(section, day) where section is not null;
`;
