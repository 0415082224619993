/** The tables of questions about chapters, with their answers, comments and likes. */
import { watchFiles } from './files.ts';

export const questions = `
-- "place" is the author's class on the day of the question, "7-B". Ids are never used again (autoincrement), because
-- phones may still send likes for a question that was deleted.
-- "closed" is the time at which a member of staff closed the question, and "closed_by" the name of that person.
create table question(
  id integer primary key autoincrement, chapter integer not null references chapter on delete cascade,
  topic integer references topic on delete set null, author integer not null references account on delete cascade,
  place text not null default '', text text not null, files text not null default '', created integer not null,
  views integer not null default 0, closed integer, closed_by text,
  duplicate_of integer references question on delete set null);
create index question_on on question(chapter, topic);
create index question_of on question(duplicate_of);
create index question_by_author on question(author);
create index question_by_topic on question(topic) where topic is not null;
${watchFiles({ table: 'question' })}

-- Each person answers a question once. "staff" is 1 for an answer by a member of staff. The accepted answer is the
-- first one by a member of staff. If there is none, it is the first answer by anybody.
create table answer(
  id integer primary key autoincrement, question integer not null references question on delete cascade,
  author integer not null references account on delete cascade, staff integer not null,
  text text not null, files text not null default '', created integer not null);
create unique index answer_once on answer(question, author);
create index answer_accepted on answer(question, staff desc, id);
create index answer_by_author on answer(author);
${watchFiles({ table: 'answer' })}

create table question_comment(
  id integer primary key autoincrement, question integer not null references question on delete cascade,
  author integer not null references account on delete cascade, place text not null default '',
  text text not null, created integer not null);
create index question_comment_on on question_comment(question);
create index question_comment_by_author on question_comment(author);

create table question_like(
  question integer not null references question on delete cascade,
  account integer not null references account on delete cascade, primary key (question, account)) without rowid;
create index question_like_by_account on question_like(account);
create table answer_like(
  answer integer not null references answer on delete cascade,
  account integer not null references account on delete cascade, primary key (answer, account)) without rowid;
create index answer_like_by_account on answer_like(account);
create table question_comment_like(
  question_comment integer not null references question_comment on delete cascade,
  account integer not null references account on delete cascade,
  primary key (question_comment, account)) without rowid;
create index question_comment_like_by_account on question_comment_like(account);
`;
