/** Leave that students applied for: both days belong to it. */
export const leave = `
create table leave(
  id integer primary key, account integer not null references account, starts text not null, ends text not null,
  reason text not null, time integer not null);
create index leave_of on leave(account, starts);
`;
