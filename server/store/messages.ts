/** SMS that a branch sent, and what was left of its balance. */
export const messages = `
create table sms(
  id integer primary key, branch integer not null references branch, time integer not null, text text not null,
  used integer not null, balance integer);
create index sms_of on sms(branch, used);
`;

/** What no gateway took comes back as a line of its own, which names the one that had paid. */
export const smsReturned = `
alter table sms add column returned integer references sms;
create index sms_returned on sms(returned);
alter table outbox add column sms integer references sms;
create index outbox_sms on outbox(sms);
`;

/** A branch pays its SMS in advance: each that it sends takes one away. */
export const smsBalance = `
alter table branch add column sms_left integer not null default 1000;
update branch set sms_left = (select balance from sms s where s.branch = branch.id order by id desc limit 1)
where exists (select 1 from sms s where s.branch = branch.id and balance is not null);
`;
