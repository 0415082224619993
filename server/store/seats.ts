/** Phones on which somebody answers an exam or a test. */
export const seats = `
-- "turn" is the exam's, "until" is when another phone took it over, "back" when this one was first heard of after its
-- part was over.
create table seat(
  id integer primary key, exam_sheet integer references exam_sheet on delete cascade,
  test_sheet integer references test_sheet on delete cascade, device text not null, turn integer not null default 0,
  until integer, back integer not null default 0);
create unique index seat_in_exam on seat(exam_sheet, turn, device);
create unique index seat_in_test on seat(test_sheet, device);
create index seat_away on seat(device) where back = 0;
`;
