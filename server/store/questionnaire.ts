/** The questionnaire of a branch. A question without a text has no row. */
export const questionnaire = `
create table questionnaire(
  branch integer not null references branch, number integer not null, text text not null,
  primary key (branch, number)) without rowid;
`;
