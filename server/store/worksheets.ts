/**
 * Worksheets that classes have as homework, and the work that students have handed in. The "section" of a worksheet is
 * null when it was given to the group of a whole class.
 */
export const worksheets = `
-- "code" names the worksheet in the worksheet module. "stars" is how many a student has to collect in it.
-- "deleted" is 1 after a teacher took the worksheet back.
create table worksheet(
  id integer primary key, branch integer not null references branch, class integer not null references class,
  section integer references section, day text not null, code text not null, subject text not null, topic text not null,
  stars integer not null default 0, creator integer not null references account, deleted integer not null default 0);
create index worksheet_for on worksheet(class, day);
create index worksheet_by_creator on worksheet(creator);
create index worksheet_by_section on worksheet(section) where section is not null;
create index worksheet_by_branch on worksheet(branch);
-- "rounds" is how many rounds the student has played. "picture" is a colouring as a data URL.
create table worksheet_submission(
  id integer primary key, worksheet integer not null references worksheet on delete cascade,
  account integer not null references account on delete cascade, rounds integer not null default 0,
  stars integer not null default 0, picture text, time integer not null, unique (worksheet, account));
create index worksheet_submission_by on worksheet_submission(account);
`;
