/** What an institute tells its people. */
import { watchFiles } from './files.ts';

export const feed = `
-- Ids grow for ever: a device asks for what is newer than the last id that it holds.
create table feed_item(
  id integer primary key autoincrement, time integer not null, title text not null, text text not null,
  files text not null default '');
create index feed_title on feed_item(title);
${watchFiles({ table: 'feed_item' })}
-- Who finds an item, by the push topics that these people hold.
create table feed_audience(
  topic text not null, item integer not null references feed_item on delete cascade,
  primary key (topic, item)) without rowid;
create index feed_audience_of on feed_audience(item);
`;
