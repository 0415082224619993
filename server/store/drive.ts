/** The drive of a branch: folders with files. */
import { watchFiles } from './files.ts';

export const drive = `
-- "access" says who can see a folder and what is in it: everybody "A", the staff "T", students of some classes "S" or
-- the owner alone "F".
create table drive_folder(
  id integer primary key, branch integer not null references branch, parent integer references drive_folder,
  name text not null, access text not null default 'A', owner integer references account);
create index drive_folder_in on drive_folder(branch, parent);
create index drive_folder_by_owner on drive_folder(owner) where owner is not null;
create index drive_folder_by_parent on drive_folder(parent) where parent is not null;
-- The classes whose students can see a folder with the access "S".
create table drive_class(
  folder integer not null references drive_folder on delete cascade, class integer not null references class,
  primary key (folder, class)) without rowid;
create index drive_class_by_class on drive_class(class);
create table drive_file(
  id integer primary key, folder integer not null references drive_folder on delete cascade, file text not null,
  name text not null, size integer not null);
create index drive_file_in on drive_file(folder);
${watchFiles({ table: 'drive_file', filesIn: 'new.file' })}
`;
