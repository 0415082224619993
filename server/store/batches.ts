/** The batches of a coaching institute: how long each runs, what it costs, and until when its students may sign in. */
export const batches = `
create table batch(
  section integer primary key references section, starts text not null, ends text, until text,
  admission_fee integer not null default 0, monthly_fee integer not null default 0);
`;
