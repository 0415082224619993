/** Leave that students applied for, from the day `starts` to the day `ends`: they are away on both. */
export const leave = `
create table leave(
  id integer primary key, account integer not null references account, starts text not null, ends text not null,
  reason text not null, time integer not null);
create index leave_of on leave(account, starts);
`;
