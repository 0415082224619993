/** SMS that a branch sent, and what was left of its balance. */
export const messages = `
create table sms(
  id integer primary key, branch integer not null references branch, time integer not null, text text not null,
  used integer not null, balance integer);
create index sms_of on sms(branch, used);
`;
