/** Earnings and expenses of a branch, in paise. `mode` is the way of paying, a letter of `payMode`. */
export const ledger = `
-- type: "C" earning, "D" expense. The booking of a receipt is cancelled together with the receipt.
create table ledger(
  id integer primary key, branch integer not null references branch, day text not null, type text not null,
  mode text not null, amount integer not null, note text not null default '', receipt integer references receipt,
  cancelled integer not null default 0);
create index ledger_of on ledger(branch, day, type, cancelled, amount);
create index booked_for on ledger(receipt) where receipt is not null;
`;
