/** The tables of assignments: the worksheets that teachers hand out, and the answers of the students. */
import { watchFiles } from './files.ts';

export const assignments = `
-- "material" is the worksheet, a file of a chapter. "due" is the last day. "place" is the name of the class on the day
-- of handing out, "7-B": it stays when the class is renamed.
create table assignment(
  id integer primary key, material integer not null references material on delete cascade,
  author integer not null references account on delete cascade, class integer not null references class on delete cascade,
  place text not null, title text not null, instructions text not null, due text not null, created integer not null);
create index assignment_of on assignment(author);
create index assignment_file on assignment(material);
create index assignment_by_class on assignment(class);
-- The worksheet's file is kept as long as the assignment, also after it was deleted from its chapter.
${watchFiles({ table: 'assignment', filesIn: '(select link from material where id = new.material)' })}
-- "state" is "N" while the student has to answer, "S" when the answer is submitted, and "Y" when a teacher accepted it.
-- If the teacher gives the answer back, the state is "N" again.
-- "rating" and "comment" are the teacher's. The rating is 1 to 5, or 0 for none.
create table submission(
  id integer primary key, assignment integer not null references assignment on delete cascade,
  account integer not null references account on delete cascade, state text not null default 'N',
  text text not null default '', files text not null default '', submitted integer,
  rating integer not null default 0, comment text not null default '', reviewed integer,
  unique (assignment, account));
create index submission_of on submission(account);
${watchFiles({ table: 'submission' })}
`;
