/** The news of an institute for its people. */
import { watchFiles } from './files.ts';

export const feed = `
-- An id is never used twice, because a device asks for the items after the highest id that it has.
-- "title" is the kind of news with the id of its record, if it has one: "Notice@34". Later news about this record
-- replaces the item.
create table feed_item(
  id integer primary key autoincrement, time integer not null, title text not null, text text not null,
  files text not null default '');
create index feed_title on feed_item(title);
${watchFiles({ table: 'feed_item' })}
-- Who can read an item: the accounts that have one of these push topics, such as "SD34" for the account 34 of a school.
create table feed_audience(
  topic text not null, item integer not null references feed_item on delete cascade,
  primary key (topic, item)) without rowid;
create index feed_audience_of on feed_audience(item);
`;
