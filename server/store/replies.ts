/**
 * The server's replies to calls that saved something, kept for some hours in case a phone didn't get them. The phone
 * has made the `key` for the call, and sends the same key when it repeats the call.
 */
export const replies = `
create table reply(
  account integer not null references account on delete cascade, key text not null, reply text not null,
  time integer not null, primary key (account, key)) without rowid;
create index reply_at on reply(time);
`;

/**
 * The column `made` names the records that a call has added, "receipt 12,receipt 13". Once all of them are deleted or
 * cancelled, the stored reply is no longer valid.
 */
export const repliesOfRecords = `
alter table reply add column made text;
create index reply_made on reply(made) where made is not null;
`;
