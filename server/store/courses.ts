/** The tables of the courses on the learning page: subjects with their chapters, topics and material. */
import { watchFiles } from './files.ts';

export const courses = `
-- Each branch has its own subjects; several classes can study one. In this and the tables below, "source" is the record
-- of the head branch from which a record was copied, and "changed" tells that the branch has changed the copy since.
-- Removed records keep their row, so that they are not copied again.
create table learning_subject(
  id integer primary key, branch integer not null references branch, name text not null, colour text not null,
  source integer references learning_subject, removed integer not null default 0);
create index learning_subject_in on learning_subject(branch);
create index learning_subject_by_source on learning_subject(source) where source is not null;
create table subject_class(
  id integer primary key, learning_subject integer not null references learning_subject on delete cascade,
  class integer not null references class on delete cascade, unique (learning_subject, class));
create index studied_in on subject_class(class);
-- The authors of a subject are the staff who write its chapters, material and exams.
create table subject_author(
  id integer primary key, learning_subject integer not null references learning_subject on delete cascade,
  account integer not null references account on delete cascade, unique (learning_subject, account));
create index author_of on subject_author(account);
-- Authors whom a branch has taken off a subject. "Sync Authors" doesn't make them authors again.
create table former_author(
  learning_subject integer not null references learning_subject on delete cascade,
  account integer not null references account on delete cascade, primary key (learning_subject, account)) without rowid;
create index former_author_by on former_author(account);
-- Links the subjects of a class's timetable to the learning subjects that teach them.
create table subject_taught(
  subject integer not null references subject on delete cascade,
  learning_subject integer not null references learning_subject on delete cascade,
  primary key (subject, learning_subject)) without rowid;
create index subject_taught_by_learning_subject on subject_taught(learning_subject);

create table chapter(
  id integer primary key, learning_subject integer not null references learning_subject on delete cascade,
  name text not null, published integer not null default 1,
  source integer references chapter, changed integer not null default 0, removed integer not null default 0);
create index chapter_of on chapter(learning_subject);
create index chapter_by_source on chapter(source) where source is not null;
create table topic(
  id integer primary key, chapter integer not null references chapter on delete cascade, name text not null,
  source integer references topic, changed integer not null default 0, removed integer not null default 0);
create index topic_of on topic(chapter);
create index topic_by_source on topic(source) where source is not null;
-- The "kind" of material is one of these:
-- "S" a summary, with a title and a text.
-- "F" a file: "title" is its name, "link" its id on the file server, and "tag" says what it contains, as "Notes".
-- "V" a video: "link" is its id at the video site, and "text" the address of its picture.
-- "account" is whoever added the material; copies from the head branch have none.
create table material(
  id integer primary key, chapter integer not null references chapter on delete cascade, kind text not null,
  title text not null, text text not null default '', link text not null default '', size integer not null default 0,
  duration text not null default '', tag text not null default '', account integer references account on delete set null,
  time integer not null,
  source integer references material, changed integer not null default 0, removed integer not null default 0);
create index material_of on material(chapter, kind);
create index material_link on material(link) where kind = 'F';
create index material_by_source on material(source) where source is not null;
create index material_by_account on material(account) where account is not null;
-- The file of a removed row isn't in use any more.
${watchFiles({ table: 'material', filesIn: "case when new.kind = 'F' and new.removed = 0 then new.link else '' end" })}
create table material_topic(
  material integer not null references material on delete cascade,
  topic integer not null references topic on delete cascade, primary key (material, topic)) without rowid;
create index material_about on material_topic(topic);

-- The chapters that are taught in a coaching batch.
create table batch_chapter(
  id integer primary key, section integer not null references section on delete cascade,
  chapter integer not null references chapter on delete cascade, unique (section, chapter));
create index batch_chapter_in on batch_chapter(chapter);
`;
