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
