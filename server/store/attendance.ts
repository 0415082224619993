/** Attendance beside the days of a school's session, which `feed.ts` has. */
export const attendance = `
-- The lessons of a coaching institute: a letter for each day of a year, in each subject.
create table lesson_attendance(
  account integer not null references account, subject integer not null references subject, year integer not null,
  days text not null, primary key (account, subject, year)) without rowid;

-- When colleagues came and left, "HH:MM", and where and when the staff of a branch check in.
create table check_in(
  account integer not null references account, day text not null, came text not null, "left" text,
  primary key (account, day)) without rowid;
create table check_in_place(
  branch integer primary key references branch, latitude real not null, longitude real not null, range integer not null,
  starts text not null, latest text not null, ends text not null);
`;
