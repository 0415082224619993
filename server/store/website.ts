/** What institutes say on their websites. */
import { watchFiles } from './files.ts';

export const website = `
-- A section has one part or, as slides and albums, several by number. Its texts are a JSON record; an empty one was
-- deleted, and its number is given to no other.
create table website_part(
  branch integer not null references branch on delete cascade, section text not null, number integer not null,
  texts text not null, primary key (branch, section, number)) without rowid;
${watchFiles({
  table: 'website_part',
  text: 'new.texts',
  key: "new.branch || ' ' || new.section || ' ' || new.number",
})}
`;
