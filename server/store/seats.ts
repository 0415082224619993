/** The table of phones on which students answer exams and tests. */
export const seats = `
-- "turn" is what "turn" in the exam's sheet was when the phone opened the exam. "until" is the time when another phone
-- took the exam over, "back" the time when this phone first made a call after the end, or 0.
create table seat(
  id integer primary key, exam_sheet integer references exam_sheet on delete cascade,
  test_sheet integer references test_sheet on delete cascade, device text not null, turn integer not null default 0,
  until integer, back integer not null default 0);
create unique index seat_in_exam on seat(exam_sheet, turn, device);
create unique index seat_in_test on seat(test_sheet, device);
create index seat_away on seat(device) where back = 0;
`;
