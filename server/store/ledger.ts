/** Earnings and expenses of a branch. */
export const ledger = `
-- "C" money in, "D" money out. What came by a receipt is cancelled with it.
create table ledger(
  id integer primary key, branch integer not null references branch, day text not null, type text not null,
  mode text not null, amount integer not null, note text not null default '', receipt integer references receipt,
  cancelled integer not null default 0);
create index ledger_of on ledger(branch, day, type, cancelled, amount);
`;

/** The password that was sent to somebody who wants to delete bookings. */
export const deletions = `
create table deletion_code(
  account integer primary key references account on delete cascade, hash text not null, sent integer not null,
  tries integer not null default 0);
`;

/** What a page called a booking before it heard that it was saved. */
export const ledgerEntries = `
alter table ledger add column entry text;
create unique index ledger_entry on ledger(branch, entry) where entry is not null;
`;
export const noLedgerEntries = `
-- The keys of calls do it for all forms.
drop index ledger_entry;
alter table ledger drop column entry;
`;
