/** SMS that a branch sent, and what was left of its balance. */
export const messages = `
-- What no gateway took comes back as a line of its own, which names the one that had paid.
create table sms(
  id integer primary key, branch integer not null references branch, time integer not null, text text not null,
  used integer not null, balance integer, returned integer references sms);
create index sms_of on sms(branch, used);
create index sms_returned on sms(returned);
`;
