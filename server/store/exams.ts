/** Timed exams: their papers, who sits them, and every answer that was given. */
import { watchFiles } from './files.ts';

export const exams = `
-- "state" is "D" for a draft and "P" for a published exam.
-- "locked" is 1 once the exam has been published, also after it became a draft again.
-- "results" is 1 while the results are published, and "marks_hidden" is 1 if they leave out the marks.
-- "rechecks" is 1 while students may ask for a re-check.
-- "revealed" is 1 once a student has read the right answers. From then on nobody can sit the exam.
-- "practice" is 1 for an exam that its author may publish without the right to publish exams. Students can sit it even
-- when the right answers are known.
create table exam(
  id integer primary key, branch integer not null references branch,
  author integer not null references account on delete cascade, title text not null,
  starts integer not null, ends integer not null, shuffle integer not null, instructions text not null,
  practice integer not null, state text not null default 'D', locked integer not null default 0,
  results integer not null default 0, rechecks integer not null default 0, marks_hidden integer not null default 0,
  revealed integer not null default 0, created integer not null);
create index exam_in on exam(branch, starts);
create index exam_by_author on exam(author);

-- A part of an exam is a class with the subject in which it is examined. "exam_student" has the students of each part.
create table exam_part(
  id integer primary key, exam integer not null references exam on delete cascade,
  class integer not null references class on delete cascade,
  learning_subject integer not null references learning_subject on delete cascade,
  unique (exam, class, learning_subject));
create index exam_part_by_learning_subject on exam_part(learning_subject);
create index exam_part_by_class on exam_part(class);
create table exam_student(
  part integer not null references exam_part on delete cascade,
  account integer not null references account on delete cascade, primary key (part, account)) without rowid;
create index exam_for on exam_student(account);

-- "total" is the number of questions as the author typed it, or 0.
create table exam_section(
  id integer primary key, exam integer not null references exam on delete cascade, name text not null,
  remark text not null, total integer not null);
create index exam_section_of on exam_section(exam);
-- A question of 0 marks is a stem, a text that several questions share. These questions have its id as "parent". Type
-- "O" has options, type "S" is answered in words. "correct" is the index of the right option, from 0.
create table exam_question(
  id integer primary key, exam integer not null references exam on delete cascade,
  section integer not null references exam_section, parent integer references exam_question, marks real not null,
  type text not null, text text not null, correct integer not null, options text not null, files text not null);
create index exam_question_of on exam_question(exam);
create index exam_question_in on exam_question(section);
create index exam_question_below on exam_question(parent);
${watchFiles({ table: 'exam_question' })}

-- A student has one sheet for an exam, and writes on it with one device at a time. When a student starts anew, the old
-- sheet stays in the table with "reset" = 1 and counts no more.
-- "turn" begins at 1 and goes up by 1 each time another device takes the exam over.
-- "held" is 1 while a device has the exam, and 0 after a teacher has let the student change to another one.
-- "started" is when the student first opened the exam, "login" when the present device did.
-- "saved" is when the student gave the last answer.
create table exam_sheet(
  id integer primary key, exam integer not null references exam on delete cascade,
  account integer not null references account on delete cascade, device text not null, model text not null,
  turn integer not null default 1, held integer not null default 1, login integer not null,
  started integer not null, saved integer, reset integer not null default 0);
create unique index exam_sheet_of on exam_sheet(exam, account) where reset = 0;
create index exam_sheet_by on exam_sheet(account);
create index exam_sheet_in on exam_sheet(exam);
-- "review" is 1 while the student has marked the answer to look at it again.
-- "time" is when the student gave the answer.
-- "arrived" is the time of arrival of an answer that came late, and null for all others.
-- "marks" are what a teacher gave. Without them a chosen option earns its marks by itself.
-- "checked" is 1 once a teacher has marked the answer. It is 0 while the answer has to be marked again: when a part of it
-- arrived later, when its question gives fewer marks now than the answer got, or when the student asks for a re-check, in
-- which case "recheck" is 1 too.
create table exam_answer(
  sheet integer not null references exam_sheet on delete cascade,
  question integer not null references exam_question on delete cascade, answer text not null default '',
  files text not null default '', review integer not null default 0, time integer, arrived integer,
  marks real, checked integer, remark text not null default '', recheck integer not null default 0,
  primary key (sheet, question)) without rowid;
create index exam_answer_to on exam_answer(question);
${watchFiles({ table: 'exam_answer', rowKey: "new.sheet || ' ' || new.question" })}
-- Every version of an answer, the current one included.
create table exam_version(
  id integer primary key, sheet integer not null references exam_sheet on delete cascade,
  question integer not null references exam_question on delete cascade, answer text not null, files text not null,
  time integer not null);
create index exam_version_of on exam_version(sheet, question);
create index exam_version_to on exam_version(question);
${watchFiles({ table: 'exam_version' })}
-- The photos that teachers have put in place of a student's photo, here "p1":
--   file  original
--   d1    p1        The teacher has drawn on p1. As long as the drawing d1 exists, p1 is kept too.
--   p1    p1        She has taken the drawing back, so p1 is in its own place again. This row must not keep p1.
create table exam_photo(file text primary key, original text not null) without rowid;
${watchFiles({
  table: 'exam_photo',
  filesIn: "case when new.original <> new.file then new.original else '' end",
  rowKey: 'new.file',
})}
create trigger file_gone after delete on file for each row begin
delete from exam_photo where file = old.id;
end;

-- The students who sit a part of an exam. Students who move to another class or leave the institute still sit the exams
-- that they have begun, but no others.
create view exam_sitter as
  select student.part, student.account from exam_student student join exam_part part on part.id = student.part
  where exists (select 1 from exam_sheet where exam = part.exam and account = student.account and reset = 0)
    or exists (select 1 from enrolment e join account a on a.id = e.account
      where e.account = student.account and e.class = part.class and e.ended = 0 and a.active = 1);
`;
