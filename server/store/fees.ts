/** What students owe and paid. */
export const fees = `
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
`;

/** What belongs to a receipt, what a class costs, and payments that a bank is asked for. */
export const receipts = `
-- What can be charged at the counter. The head branch keeps the names for the whole institute.
create table fee_component(id integer primary key, branch integer not null references branch, name text not null);
create index fee_component_of on fee_component(branch);
-- What joining a class costs; with "once" a new student alone pays it.
create table class_fee(
  id integer primary key, class integer not null references class on delete cascade, name text not null,
  amount integer not null, once integer not null default 0);
create index class_fee_of on class_fee(class);

-- A credit is a charge below zero. What stands on a receipt belongs to it until the receipt is cancelled.
alter table charge add column quantity integer not null default 1;
alter table charge add column receipt integer references receipt;
alter table charge add column class_fee integer references class_fee on delete set null;
create unique index charged_once on charge(account, class_fee) where class_fee is not null;
create index charged_on on charge(receipt) where receipt is not null;
create index charge_open on charge(account) where receipt is null and optional = 0;

-- "previous" is the balance that the receipt took over; reference, bank and cheque day are what its mode asks for.
alter table receipt add column previous integer not null default 0;
alter table receipt add column reference text;
alter table receipt add column bank text;
alter table receipt add column cheque_day text;
alter table receipt add column author integer references account;

-- "open" until the bank has taken the money. A payment has one receipt, whatever the bank says twice.
create table payment(
  id integer primary key, account integer not null references account, charge integer references charge on delete set null,
  amount integer not null, opened integer not null, state text not null default 'open',
  receipt integer unique references receipt);
create index payment_of on payment(account);
`;
