/** What people have written for the feed, on its way by mail. */
export const mailings = `
-- Of the audience, as JSON, everybody up to the address "reached" has it.
create table mailing(
  item integer primary key references feed_item on delete cascade,
  branch integer not null references branch on delete cascade, audience text not null, reached text not null default '');
create index mailing_of on mailing(branch);

-- SMS and mails have a queue each.
drop index outbox_due;
create index outbox_due on outbox(channel, next);
`;
