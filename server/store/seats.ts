/** The table of phones on which students answer exams and tests. */
export const seats = `
-- "device" is the hash of the phone's session key.
-- "turn" is 1 for the first phone on which a student opens an exam, and 2 for the next one. In tests it is always 0.
-- "until" is the time when another phone took the exam over.
-- "back" is the time of this phone's first call after that, or after the end of the exam or test. Until then it is 0.
-- The phone may have had no network before this call, and now has some minutes to send the answers that it kept.
create table seat(
  id integer primary key, exam_sheet integer references exam_sheet on delete cascade,
  test_sheet integer references test_sheet on delete cascade, device text not null, turn integer not null default 0,
  until integer, back integer not null default 0);
create unique index seat_in_exam on seat(exam_sheet, turn, device);
create unique index seat_in_test on seat(test_sheet, device);
create index seat_away on seat(device) where back = 0;
`;
