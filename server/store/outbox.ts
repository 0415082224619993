/**
 * The messages that wait for a gateway. "next" is the time of the next try, or null in the demo, which sends nothing.
 * "tries" is the number of earlier tries. "channel" is "sms" or "mail", and "sms" the row of the table `sms` with which
 * an SMS was paid.
 */
export const outbox = `
create table outbox(
  id integer primary key, recipient text not null, channel text not null, text text not null, time integer not null,
  next integer, tries integer not null default 0, sms integer references sms);
create index outbox_due on outbox(next);
create index outbox_sms on outbox(sms);
`;
