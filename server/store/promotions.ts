/** Promotions: the banners of a branch, each with a page of details, contacts and pictures. */
import { watchFiles } from './files.ts';

export const promotions = `
-- "everywhere" is 1 for a promotion that all branches of the institute show. "colour" is the number of one of the ten
-- colours that a banner can have, from 1. "pictures" has the id, name and size of each file: "f1@a.jpg@2048@,".
create table promotion(
  id integer primary key, branch integer not null references branch on delete cascade,
  everywhere integer not null default 0, colour integer not null, heading text not null, subheading text not null,
  summary text not null, published integer not null default 0, pictures text not null default '');
create index promotion_of on promotion(branch);
${watchFiles({ table: 'promotion', filesIn: 'new.pictures' })}
create table promotion_detail(
  id integer primary key, promotion integer not null references promotion on delete cascade, heading text not null,
  text text not null);
create index promotion_detail_of on promotion_detail(promotion);
create table promotion_contact(
  id integer primary key, promotion integer not null references promotion on delete cascade, remark text not null,
  name text not null, phone text not null, mail text not null);
create index promotion_contact_of on promotion_contact(promotion);
-- The messages about a promotion that were sent to its audience.
create table promotion_message(
  id integer primary key, promotion integer not null references promotion on delete cascade, text text not null,
  time integer not null);
create index promotion_message_of on promotion_message(promotion);
`;
