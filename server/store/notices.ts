/** The notices of a branch. */
import { watchFiles } from './files.ts';

export const notices = `
-- "audience" is "A" for everybody in the branch, "E" for its staff or "S" for its students.
-- "website" is 1 if the institute's website shows the notice.
create table notice(
  id integer primary key, branch integer not null references branch, author integer not null references account,
  text text not null, files text not null default '', audience text not null, website integer not null default 0,
  time integer not null);
create index notice_of on notice(branch);
create index notice_by_author on notice(author);
${watchFiles({ table: 'notice' })}
`;
