/** The tables of tests in coaching institutes, with the choices of students. Options are numbered from 1. */
export const tests = `
-- "type" is "A" for a quiz, and "O" for an answer sheet, whose questions have no texts here. A copy that was scheduled
-- for a batch has "section", "starts", "ends" and "master", the test that it was made from. A chapter's test has
-- "chapter" and "minutes", the time it should take. "options" is how many options each question has. Students see the
-- right answers at once if "reveal" is "I". If it is "M", staff publish the answers, and "published" is then 1.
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
-- "options" is a JSON list of texts, empty in answer sheets. "correct" is the number of the right option, from 1.
create table test_question(
  id integer primary key, test integer not null references test on delete cascade, text text not null default '',
  options text not null default '[]', correct integer);
create index test_question_in on test_question(test);
-- A student's part in a test. "revealed" is 1 once the student has seen the right answers, or marks that tell them.
create table test_sheet(
  id integer primary key, test integer not null references test on delete cascade,
  account integer not null references account on delete cascade, started integer not null, submitted integer,
  revealed integer not null default 0, unique (test, account));
create index test_sheet_of on test_sheet(account);
-- "given" is when the student made the choice. "arrived" is the time of arrival of a choice that reached the server
-- after the end of the test, and null for all others.
create table test_choice(
  sheet integer not null references test_sheet on delete cascade,
  question integer not null references test_question on delete cascade, option integer not null,
  given integer not null default 0, arrived integer, primary key (sheet, question)) without rowid;
create index test_choice_of on test_choice(question);
`;

/**
 * Adds the column "origin" to the copies that were scheduled for batches: the id of the test from which a copy was
 * made, and for each question the id of the question there. Unlike "master", it stays when that test is deleted. If a
 * student's two batches have copies with the same origin, the student gets only one of them.
 *
 * In copies that were made before this step, each question gets as its origin the question of the original test that has
 * the same text and options. If a test has the same question several times, "place" numbers them, and the
 * second one in the copy comes from the second one in the original.
 */
export const originsOfTests = `
alter table test add column origin integer;
create index test_by_origin on test(origin) where origin is not null;
update test set origin = master where master is not null;
alter table test_question add column origin integer;
with asked as (
  select id, test, text, options, row_number() over (partition by test, text, options order by id) place
  from test_question)
update test_question set origin = original.id
  from asked copied join test on test.id = copied.test
    join asked original on original.test = test.master
      and original.text = copied.text and original.options = copied.options and original.place = copied.place
  where copied.id = test_question.id;
`;
