/** The table of phones on which students answer exams and tests. */
export const seats = `
-- "device" is the hash of the phone's session key. "turn" is 1 for the first phone on which a student opens an exam, 2
-- for the next one, and always 0 in tests. "until" is when another phone took the exam over. "back" is when this phone
-- made its first call after that, or after the end of the exam or test, and 0 before: from then on, the phone has some
-- minutes to send the answers that it kept while it had no network.
create table seat(
  id integer primary key, exam_sheet integer references exam_sheet on delete cascade,
  test_sheet integer references test_sheet on delete cascade, device text not null, turn integer not null default 0,
  until integer, back integer not null default 0);
create unique index seat_in_exam on seat(exam_sheet, turn, device);
create unique index seat_in_test on seat(test_sheet, device);
create index seat_away on seat(device) where back = 0;
`;
