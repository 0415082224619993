/**
 * Attendance of students and colleagues, by the day or, for students of a coaching institute, by the lesson. The
 * letters are explained in `contract/days.ts`.
 */
export const attendance = `
-- One letter for each day, from the session's first day on; "X" where no attendance was taken.
create table attendance(
  account integer not null references account, academic_session integer not null references academic_session,
  days text not null, primary key (account, academic_session)) without rowid;
create index attendance_in on attendance(academic_session);
-- A letter for each day of a year, in each subject. The step "attendanceOfBatches" below replaces this table.
create table lesson_attendance(
  account integer not null references account, subject integer not null references subject, year integer not null,
  days text not null, primary key (account, subject, year)) without rowid;
create index lesson_attendance_in on lesson_attendance(subject);

-- When colleagues came and left, "HH:MM".
create table check_in(
  account integer not null references account, day text not null, came text not null, "left" text,
  primary key (account, day)) without rowid;
-- Where and when the staff of a branch check in. "range" is how far away they can be, in metres. The working day begins
-- at "starts". Those who come after "latest" are late, and those who leave before "ends" miss the second half of the
-- day.
create table check_in_place(
  branch integer primary key references branch, latitude real not null, longitude real not null, range integer not null,
  starts text not null, latest text not null, ends text not null);
`;

/**
 * SQL for the last batch of a course that the student `e.account` was in. `ended` is 1 for a batch that the student has
 * left, so these come after the others.
 */
const lastBatchSql = `
    select latest.id from enrolment latest where latest.account = e.account and latest.class = e.class
    order by latest.ended, coalesce(latest.since, '') desc, latest.id desc limit 1`;
/**
 * Gives each batch of a coaching institute its own attendance. Before this step a student in two batches of a course
 * had one attendance for both, which doesn't say in which batch a lesson was. So both batches get all of its letters.
 * For a student who has left all batches of the course, only the last batch gets them.
 */
export const attendanceOfBatches = `
-- A letter for each day of a year, in each subject of a batch.
create table batch_attendance(
  enrolment integer not null references enrolment, subject integer not null references subject, year integer not null,
  days text not null, primary key (enrolment, subject, year)) without rowid;
create index batch_attendance_in on batch_attendance(subject);
insert into batch_attendance(enrolment, subject, year, days)
  select e.id, l.subject, l.year, l.days from lesson_attendance l join subject s on s.id = l.subject
    join enrolment e on e.account = l.account and e.class = s.class
  where e.ended = 0 or e.id = (${lastBatchSql});
drop table lesson_attendance;
`;
