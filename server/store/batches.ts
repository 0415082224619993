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

/** Money for a batch: what is charged for it, and what of a receipt came for it. */
export const batchMoney = `
alter table charge add column section integer references section;
create index charge_to on charge(section) where section is not null;
create table batch_money(
  receipt integer not null references receipt on delete cascade, section integer not null references section,
  amount integer not null, primary key (receipt, section)) without rowid;
create index batch_money_for on batch_money(section);
insert into batch_money(receipt, section, amount) select id, section, amount from receipt where section is not null;
-- Joining a batch named it; all else was for the newest one.
update charge set section = coalesce((
  select e.section from enrolment e join section s on s.id = e.section
  where e.account = charge.account and e.academic_session is null and s.name = charge.about order by e.id desc limit 1), (
  select section from enrolment e where e.account = charge.account and e.academic_session is null
  order by e.ended, e.id desc limit 1));
drop index received_for;
alter table receipt drop column section;
`;
