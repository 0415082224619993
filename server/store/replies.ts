/** What the server answered to writing calls of the last minutes. */
export const replies = `
create table reply(
  account integer not null references account on delete cascade, key text not null, reply text not null,
  time integer not null, primary key (account, key)) without rowid;
create index reply_at on reply(time);
`;
