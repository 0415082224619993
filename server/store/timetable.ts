/** The lessons of a coaching institute's batches. "section" is the batch, and "starts" and "ends" are as "09:00". */
export const timetable = `
-- Weekday 0 is Sunday.
create table slot(
  id integer primary key, section integer not null references section, weekday integer not null,
  subject integer not null references subject, teacher integer not null references account,
  starts text not null, ends text);
create index slot_of on slot(section, weekday);
create index slot_for on slot(subject);
create index slot_by_teacher on slot(teacher);
`;
