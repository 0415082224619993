/** What an institute's office keeps: notices, fees, its ledger, enquiries, messages and, for coaching, the timetable. */
export const office = `
-- For "A" all, "E" staff or "S" students of the branch.
create table notice(
  id integer primary key, branch integer not null references branch, author integer not null references account,
  text text not null, files text not null default '', audience text not null, website integer not null default 0,
  time integer not null);
create index notice_of on notice(branch);

-- Money is kept in paise. A student owes the charges less the receipts; optional charges are paid one by one and
-- belong to no balance.
create table charge(
  id integer primary key, account integer not null references account, name text not null, about text, day text not null,
  amount integer not null, optional integer not null default 0);
create table receipt(
  id integer primary key, account integer not null references account, charge integer references charge,
  day text not null, mode text not null, amount integer not null, cancelled integer not null default 0);
create index charged_to on charge(account, optional, amount);
create index received_from on receipt(account, charge, cancelled, amount);
-- Students whom the institute holds back until they have paid.
create table hold(account integer primary key references account);

-- "C" money in, "D" money out. What came by a receipt is cancelled with it.
create table ledger(
  id integer primary key, branch integer not null references branch, day text not null, type text not null,
  mode text not null, amount integer not null, note text not null default '', receipt integer references receipt,
  cancelled integer not null default 0);
create index ledger_of on ledger(branch, day, type, cancelled, amount);

create table enquiry(
  id integer primary key, branch integer not null references branch, class integer references class,
  name text not null, phone text not null, alternate text, address text not null default '',
  level text not null default 'M', source text not null default '1', reminder text, open integer not null default 1);
create index enquiry_of on enquiry(branch, open);
create table sms(
  id integer primary key, branch integer not null references branch, time integer not null, text text not null,
  used integer not null, balance integer);
create index sms_of on sms(branch, used);

-- The day on which an account was last opened.
create table visit(account integer primary key references account, day text not null);
create index enrolled_during on enrolment(academic_session, account);

-- A coaching institute's courses are its classes and the batches are their sections; a batch runs for some time.
create table batch(section integer primary key references section, starts text not null, ends text);
-- Weekday 0 is Sunday.
create table slot(
  id integer primary key, section integer not null references section, weekday integer not null,
  subject integer not null references subject, teacher integer not null references account,
  starts text not null, ends text);
create index slot_of on slot(section, weekday);
`;
