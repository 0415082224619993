/**
 * Phones on which somebody answers an exam or a test. "turn" is the exam's, "until" is when another phone took it over,
 * "back" when this one was first heard of after its part was over. "arrived" is when an answer came that was late.
 */
export const seats = `
create table seat(
  id integer primary key, exam_sheet integer references exam_sheet on delete cascade,
  test_sheet integer references test_sheet on delete cascade, device text not null, turn integer not null default 0,
  until integer, back integer not null default 0);
create unique index seat_in_exam on seat(exam_sheet, turn, device);
create unique index seat_in_test on seat(test_sheet, device);
create index seat_away on seat(device) where back = 0;
insert into seat(exam_sheet, turn, device, back) select id, turn, signed, back from exam_sheet where signed <> '';
insert into seat(test_sheet, device, back)
  select id, device, case when shut > 900000 then shut - 900000 else 0 end from test_sheet where device <> '';
alter table exam_sheet drop column signed;
alter table exam_sheet drop column back;
alter table exam_answer add column arrived integer;
alter table test_sheet add column revealed integer not null default 0;
update test_sheet set revealed = 1 where shut = 0;
alter table test_sheet drop column shut;
alter table test_sheet drop column device;
alter table test_choice add column arrived integer;
`;
