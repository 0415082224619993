/** The items of the feed that are being sent by mail. */
export const mailings = `
-- "audience" is JSON. The mail was sent to all of its addresses up to "reached", in alphabetical order.
create table mailing(
  item integer primary key references feed_item on delete cascade,
  branch integer not null references branch on delete cascade, audience text not null, reached text not null default '');
create index mailing_of on mailing(branch);

-- SMS and mails have a queue each.
drop index outbox_due;
create index outbox_due on outbox(channel, next);
`;
