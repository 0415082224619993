/**
 * What students owe and paid. Money is kept in paise. A student owes the charges less the receipts; optional charges
 * are paid one by one and belong to no balance.
 */
export const fees = `
-- What can be charged at the counter. The head branch keeps the names for the whole institute.
create table fee_component(id integer primary key, branch integer not null references branch, name text not null);
create index fee_component_of on fee_component(branch);
-- What joining a class costs; with "once" a new student alone pays it.
create table class_fee(
  id integer primary key, class integer not null references class on delete cascade, name text not null,
  amount integer not null, once integer not null default 0);
create index class_fee_of on class_fee(class);

-- A credit is a charge below zero. "section" is the batch that it is for.
create table charge(
  id integer primary key, account integer not null references account, name text not null, about text, day text not null,
  amount integer not null, optional integer not null default 0, quantity integer not null default 1,
  class_fee integer references class_fee on delete set null, section integer references section);
-- "previous" is the balance that the receipt took over; reference, bank and cheque day are what its mode asks for. The
-- note is what the counter wrote about it.
create table receipt(
  id integer primary key, account integer not null references account, charge integer references charge,
  day text not null, mode text not null, amount integer not null, cancelled integer not null default 0,
  previous integer not null default 0, reference text, bank text, cheque_day text,
  author integer references account, note text);
-- What stands on a receipt belongs to it until the receipt is cancelled. The two tables refer to each other.
alter table charge add column receipt integer references receipt;
create index charged_to on charge(account, optional, amount);
create unique index charged_once on charge(account, class_fee) where class_fee is not null;
create index charged_on on charge(receipt) where receipt is not null;
create index charge_open on charge(account) where receipt is null and optional = 0;
create index charge_to on charge(section) where section is not null;
create index charged_for on charge(class_fee) where class_fee is not null;
create index received_from on receipt(account, charge, cancelled, amount);
create index receipt_for on receipt(charge) where charge is not null;
create index receipt_by_author on receipt(author) where author is not null;
-- What of a receipt came for which batch.
create table batch_money(
  receipt integer not null references receipt on delete cascade, section integer not null references section,
  amount integer not null, primary key (receipt, section)) without rowid;
create index batch_money_for on batch_money(section);

-- "open" until the bank has taken the money. A payment has one receipt, whatever the bank says twice.
create table payment(
  id integer primary key, account integer not null references account, charge integer references charge on delete set null,
  amount integer not null, opened integer not null, state text not null default 'open',
  receipt integer unique references receipt);
create index payment_of on payment(account);
create index payment_for on payment(charge) where charge is not null;
-- What was owed when it was opened: its receipt covers that, and nothing that was charged since.
create table payment_charge(
  payment integer not null references payment on delete cascade, charge integer not null references charge on delete cascade,
  primary key (payment, charge)) without rowid;
create index payment_charge_for on payment_charge(charge);
`;
