/**
 * Chat groups, their messages and their homework. A message keeps the `role` that its sender had then, and the id of
 * the `device` from which it was sent.
 */
import { watchFiles } from './files.ts';

export const chat = `
-- The "kind" is S for the group of a class, and B for that of a branch's staff. A group without a "name" is called by
-- its class and section, or "Staff".
create table chat_group(
  id integer primary key, branch integer not null references branch on delete cascade,
  kind text not null check (kind in ('S', 'B')), name text,
  class integer references class on delete cascade, section integer references section on delete cascade);
create index chat_group_of on chat_group(branch);
create index chat_group_of_class on chat_group(class, section);
create index chat_group_of_section on chat_group(section);

-- The teachers who were added to a group. Its students, administrators, and the staff in a staff group are not listed
-- here.
create table chat_member(
  id integer primary key, chat_group integer not null references chat_group on delete cascade,
  account integer not null references account on delete cascade, unique (chat_group, account));
create index chat_member_of on chat_member(account);

-- A message with an "addressee" is for this student and the staff. "local_id" is the sender's own id of a message, so
-- that a message that is sent twice is stored once.
create table chat_message(
  id integer primary key autoincrement, chat_group integer not null references chat_group on delete cascade,
  sender integer not null references account on delete cascade, role text not null, text text not null, files text not null,
  addressee integer references account on delete cascade, time integer not null, device text, local_id text);
create index chat_message_in on chat_message(chat_group, id);
create unique index chat_message_once on chat_message(sender, local_id) where local_id is not null;
create index chat_message_to on chat_message(addressee) where addressee is not null;
create index chat_message_by_sender on chat_message(sender);
${watchFiles({ table: 'chat_message' })}

-- Messages that were deleted, from the id "first" to the id "last". Devices keep messages, and learn from this table
-- which ones they have to remove.
create table chat_erasure(
  id integer primary key autoincrement, chat_group integer not null references chat_group on delete cascade,
  first integer not null, last integer not null);
create index chat_erasure_in on chat_erasure(chat_group, id);

create table homework(
  id integer primary key autoincrement, chat_group integer not null references chat_group on delete cascade,
  sender integer not null references account on delete cascade, subject integer references subject on delete set null,
  text text not null, files text not null, time integer not null);
create index homework_of on homework(chat_group, time);
create index homework_in on homework(subject) where subject is not null;
create index homework_by_sender on homework(sender);
${watchFiles({ table: 'homework' })}
`;
