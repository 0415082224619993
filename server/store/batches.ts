/**
 * The table of a coaching institute's batches. A batch is a section with dates and fees; "until" is the last day on
 * which its students may sign in.
 */
export const batches = `
create table batch(
  section integer primary key references section, starts text not null, ends text, until text,
  admission_fee integer not null default 0, monthly_fee integer not null default 0);
`;
