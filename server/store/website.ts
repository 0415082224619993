/** The table of the institutes' websites. */
import { watchFiles } from './files.ts';

export const website = `
-- A section has one part, with the number 1, or several, as slides and albums do. "texts" is a JSON record.
-- A deleted part keeps its row with an empty record, so that no other part gets its number.
create table website_part(
  branch integer not null references branch on delete cascade, section text not null, number integer not null,
  texts text not null, primary key (branch, section, number)) without rowid;
${watchFiles({
  table: 'website_part',
  filesIn: 'new.texts',
  rowKey: "new.branch || ' ' || new.section || ' ' || new.number",
})}
`;
