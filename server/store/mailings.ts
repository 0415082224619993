/** The items of the feed that are being sent by mail. */
export const mailings = `
-- "audience" says who gets the mail: a list of the records "Audience" in contract/topics.ts, as JSON. The mail goes to
-- their addresses in alphabetical order, and "reached" is the last one that has got it.
create table mailing(
  item integer primary key references feed_item on delete cascade,
  branch integer not null references branch on delete cascade, audience text not null, reached text not null default '');
create index mailing_of on mailing(branch);

-- SMS and mails now have a queue each, so the older index on "next" alone is replaced.
drop index outbox_due;
create index outbox_due on outbox(channel, next);
`;
