/**
 * SMS and mails that wait to be sent. "channel" says which of the two a message is: "sms" or "mail". "next" is the time
 * of the next try to send it, and "tries" the number of earlier ones. The demo sends nothing, so "next" is null there.
 * The column "sms" refers to the row of the table `sms` with which an SMS was paid.
 */
export const outbox = `
create table outbox(
  id integer primary key, recipient text not null, channel text not null, text text not null, time integer not null,
  next integer, tries integer not null default 0, sms integer references sms);
create index outbox_due on outbox(next);
create index outbox_sms on outbox(sms);
`;
