/** What the server answered to writing calls of the last minutes. */
export const replies = `
create table reply(
  account integer not null references account on delete cascade, key text not null, reply text not null,
  time integer not null, primary key (account, key)) without rowid;
create index reply_at on reply(time);
`;

/** What a call has added, as "receipt 12": once that is gone, its reply is none any more. */
export const repliesOfRecords = `
alter table reply add column made text;
create index reply_made on reply(made) where made is not null;
`;
