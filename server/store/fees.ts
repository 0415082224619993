/**
 * Charges and receipts of students, in paise. A student's balance is the sum of the charges less the receipts. Optional
 * charges are paid one by one and don't count in it. `mode` is the way of paying, a letter of `payMode`.
 */
export const fees = `
-- The names that the counter offers for charges. They belong to the head branch, and are used in the whole institute.
create table fee_component(id integer primary key, branch integer not null references branch, name text not null);
create index fee_component_of on fee_component(branch);
-- The fees of a class. A fee with "once" is only charged to new students.
create table class_fee(
  id integer primary key, class integer not null references class on delete cascade, name text not null,
  amount integer not null, once integer not null default 0);
create index class_fee_of on class_fee(class);

-- "amount" is for the whole "quantity", and negative for a credit. "about" is the office's remark. "section" is the
-- batch of a coaching institute that is charged for.
create table charge(
  id integer primary key, account integer not null references account, name text not null, about text, day text not null,
  amount integer not null, optional integer not null default 0, quantity integer not null default 1,
  class_fee integer references class_fee on delete set null, section integer references section);
-- "charge" is the optional charge that was paid, and null on receipts of fees. "previous" is the balance that earlier
-- receipts had left open. Reference, bank and cheque day depend on the way of paying. "note" is the counter's remark.
create table receipt(
  id integer primary key, account integer not null references account, charge integer references charge,
  day text not null, mode text not null, amount integer not null, cancelled integer not null default 0,
  previous integer not null default 0, reference text, bank text, cheque_day text,
  author integer references account, note text);
-- The receipt that lists the charge, until that receipt is cancelled. The column is added here because the two tables
-- refer to each other.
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
-- How the money of a receipt is divided among batches.
create table batch_money(
  receipt integer not null references receipt on delete cascade, section integer not null references section,
  amount integer not null, primary key (receipt, section)) without rowid;
create index batch_money_for on batch_money(section);

-- Online payments. "charge" is the optional charge that is paid, and null for fees. "opened" is the time when the
-- payment began. The state is "open", "cancelled" or "paid". A payment has only one receipt, also when the bank reports
-- it twice.
create table payment(
  id integer primary key, account integer not null references account, charge integer references charge on delete set null,
  amount integer not null, opened integer not null, state text not null default 'open',
  receipt integer unique references receipt);
create index payment_of on payment(account);
create index payment_for on payment(charge) where charge is not null;
-- The charges that were open when the payment began. Its receipt lists them, and none that were added later.
create table payment_charge(
  payment integer not null references payment on delete cascade, charge integer not null references charge on delete cascade,
  primary key (payment, charge)) without rowid;
create index payment_charge_for on payment_charge(charge);
`;
