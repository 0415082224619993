/**
 * The questions with which a branch of a coaching institute asks for feedback, numbered from 0. A question that was
 * left empty has no row.
 */
export const questionnaire = `
create table questionnaire(
  branch integer not null references branch, number integer not null, text text not null,
  primary key (branch, number)) without rowid;
`;
