/** Tests of a subject, and the copies of them that batches take. */
export const tests = `
-- Type "A" a quiz, "O" an answer sheet. A scheduled one has a section, its times, and the test that it is a copy of.
create table test(
  id integer primary key, learning_subject integer not null references learning_subject on delete cascade,
  type text not null, title text not null, text text not null, options integer not null, reveal text not null default 'M',
  master integer references test on delete set null, section integer references section, starts integer, ends integer,
  published integer not null default 0);
create index test_in on test(learning_subject);
create unique index test_given on test(master, section);
create index test_of on test(section);
-- "options" is a list of texts, empty in answer sheets; "correct" counts from 1.
create table test_question(
  id integer primary key, test integer not null references test on delete cascade, text text not null default '',
  options text not null default '[]', correct integer);
create index test_question_in on test_question(test);
create table test_sheet(
  id integer primary key, test integer not null references test on delete cascade,
  account integer not null references account on delete cascade, started integer not null, submitted integer,
  unique (test, account));
create index test_sheet_of on test_sheet(account);
create table test_choice(
  sheet integer not null references test_sheet on delete cascade,
  question integer not null references test_question on delete cascade, option integer not null,
  primary key (sheet, question)) without rowid;
`;

/**
 * "given" is when something was chosen. "device" takes the test; what it chose in time is taken until "shut", which is
 * not known before the server has heard from it after the end.
 */
export const testTraces = `
alter table test_choice add column given integer not null default 0;
alter table test_sheet add column device text not null default '';
alter table test_sheet add column shut integer;
`;

/** Some tests belong to a chapter, and say how long they should take. */
export const chapterTests = `
alter table test add column chapter integer references chapter on delete cascade;
alter table test add column minutes integer;
create index test_in_chapter on test(chapter);
`;
