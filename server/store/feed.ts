/** What an institute tells its people: feed items, attendance, calendar and drive. */
export const feed = `
-- Ids grow for ever: a device asks for what is newer than the last id that it holds.
create table feed_item(
  id integer primary key autoincrement, time integer not null, title text not null, text text not null,
  files text not null default '');
create index feed_title on feed_item(title);
-- Who finds an item, by the push topics that these people hold.
create table feed_audience(
  topic text not null, item integer not null references feed_item on delete cascade,
  primary key (topic, item)) without rowid;
create index feed_audience_of on feed_audience(item);

-- One letter for each day, from the session's first day on; "X" where nothing was taken.
create table attendance(
  account integer not null references account, academic_session integer not null references academic_session,
  days text not null, primary key (account, academic_session)) without rowid;

-- Holidays "H", working days "W" and events "E", of one branch or of all, for everybody "A", staff "T" or students "S".
create table calendar_entry(
  id integer primary key, organisation integer not null references organisation, branch integer references branch,
  name text not null, type text not null, starts text not null, ends text not null,
  audience text not null default 'A', website integer not null default 0);
create index calendar_of on calendar_entry(organisation, starts);

-- Folders for everybody "A", staff "T", students of some classes "S" or their owner alone "F". What lies in a folder
-- is seen by those who see the folder.
create table drive_folder(
  id integer primary key, branch integer not null references branch, parent integer references drive_folder,
  name text not null, access text not null default 'A', owner integer references account);
create index drive_folder_in on drive_folder(branch, parent);
create table drive_class(
  folder integer not null references drive_folder on delete cascade, class integer not null references class,
  primary key (folder, class)) without rowid;
create table drive_file(
  id integer primary key, folder integer not null references drive_folder on delete cascade, file text not null,
  name text not null, size integer not null);
create index drive_file_in on drive_file(folder);
`;
