/** Tests of a subject, and the copies of them that batches take. */
export const tests = `
-- Type "A" a quiz, "O" an answer sheet. A scheduled one has a section, its times, and the test that it is a copy of.
-- Some belong to a chapter, and say how many minutes they should take.
create table test(
  id integer primary key, learning_subject integer not null references learning_subject on delete cascade,
  chapter integer references chapter on delete cascade, type text not null, title text not null, text text not null,
  options integer not null, reveal text not null default 'M', minutes integer,
  master integer references test on delete set null, section integer references section, starts integer, ends integer,
  published integer not null default 0);
create index test_in on test(learning_subject);
create index test_in_chapter on test(chapter);
create unique index test_given on test(master, section);
create index test_of on test(section);
-- "options" is a list of texts, empty in answer sheets; "correct" counts from 1.
create table test_question(
  id integer primary key, test integer not null references test on delete cascade, text text not null default '',
  options text not null default '[]', correct integer);
create index test_question_in on test_question(test);
-- "revealed": the student has read the right answers.
create table test_sheet(
  id integer primary key, test integer not null references test on delete cascade,
  account integer not null references account on delete cascade, started integer not null, submitted integer,
  revealed integer not null default 0, unique (test, account));
create index test_sheet_of on test_sheet(account);
-- "given" is when something was chosen, "arrived" when that came, if it was late.
create table test_choice(
  sheet integer not null references test_sheet on delete cascade,
  question integer not null references test_question on delete cascade, option integer not null,
  given integer not null default 0, arrived integer, primary key (sheet, question)) without rowid;
create index test_choice_of on test_choice(question);
`;

/**
 * What several batches were given is one test for a student who is in them. "origin" is the test that it was copied from,
 * and of a question the one there: that stays known when the test for staff is deleted.
 */
export const originsOfTests = `
alter table test add column origin integer;
create index test_by_origin on test(origin) where origin is not null;
update test set origin = master where master is not null;
alter table test_question add column origin integer;
with asked as (
  select id, test, text, options, row_number() over (partition by test, text, options order by id) place
  from test_question)
update test_question set origin = o.id
  from asked c join test t on t.id = c.test
    join asked o on o.test = t.master and o.text = c.text and o.options = c.options and o.place = c.place
  where c.id = test_question.id;
`;
