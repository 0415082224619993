/** The batches of a coaching institute and their lessons. */
export const timetable = `
-- A coaching institute's courses are its classes and the batches are their sections; a batch runs for some time.
create table batch(section integer primary key references section, starts text not null, ends text);
-- Weekday 0 is Sunday.
create table slot(
  id integer primary key, section integer not null references section, weekday integer not null,
  subject integer not null references subject, teacher integer not null references account,
  starts text not null, ends text);
create index slot_of on slot(section, weekday);
`;
