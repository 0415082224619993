/** Polls, their questions and the answers of each account. */
export const polls = `
-- A poll without a class is for the whole branch. People can answer it while "open" is 1.
create table poll(
  id integer primary key, branch integer not null references branch, class integer references class, text text not null,
  open integer not null default 1);
create index poll_in on poll(branch);
create index poll_by_class on poll(class) where class is not null;
-- The columns "a" to "e" have the options from which people choose.
create table poll_question(
  id integer primary key, poll integer not null references poll on delete cascade, text text not null,
  a text not null, b text not null, c text, d text, e text);
create index poll_question_of on poll_question(poll);
-- The chosen "option" is 0 for the one in column "a", 1 for "b" and so on.
create table poll_answer(
  question integer not null references poll_question on delete cascade,
  account integer not null references account on delete cascade, option integer not null,
  primary key (question, account)) without rowid;
create index poll_answer_by on poll_answer(account);
`;
