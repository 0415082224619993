/** Marks of the exams that classes sit at school. */
export const marks = `
-- Teachers type the marks of the one active exam of a class. Students see the marks of an exam once it is published.
-- "theory" and "practical" are the maximum marks of the two parts.
create table term_exam(
  id integer primary key, class integer not null references class, name text not null,
  theory integer not null, practical integer not null default 0,
  active integer not null default 0, published integer not null default 0);
create index term_exam_of on term_exam(class);
create unique index term_exam_active on term_exam(class) where active = 1;
-- The maximum marks of subjects that are not marked out of the exam's theory and practical marks.
create table term_maximum(
  exam integer not null references term_exam on delete cascade, subject integer not null references subject,
  maximum integer not null, primary key (exam, subject)) without rowid;
create index term_maximum_in on term_maximum(subject);
-- In a subject that is marked in grades, "marks" are the grade's points.
create table mark(
  exam integer not null references term_exam, subject integer not null references subject,
  account integer not null references account on delete cascade, marks real, absent integer not null default 0,
  primary key (exam, subject, account)) without rowid;
create index mark_of on mark(account);
create index mark_in on mark(subject);

-- A grade stands for the marks from "lowest" to "highest" percent, both included.
create table grade(
  id integer primary key, branch integer not null references branch, name text not null, lowest real not null,
  highest real not null, point integer not null, remark text not null default '');
create index grade_of on grade(branch);
`;
