/** The tables of the institutes' videos, and of what the public video site said about them. */
export const videos = `
-- A category without a branch is for the whole institute. "audience" is "A" for everybody, "S" for students, "E" for
-- staff or "X" for the people who manage the community.
create table video_category(
  id integer primary key, organisation integer not null references organisation on delete cascade,
  branch integer references branch on delete cascade, name text not null, language text not null,
  audience text not null);
create index video_category_in on video_category(organisation);
create index video_category_by_branch on video_category(branch) where branch is not null;
-- "video" is the id at the public video site. "published" is 1 once it is published in the app, "website" once it is
-- published on the institute's website. "time" says when the video was added.
create table library_video(
  id integer primary key, category integer not null references video_category on delete cascade, video text not null,
  title text not null, published integer not null default 0, website integer not null default 0, time integer not null);
create index library_video_in on library_video(category);
-- The last video that each account watched in a category.
create table watched_video(
  account integer not null references account on delete cascade,
  category integer not null references video_category on delete cascade,
  video integer not null references library_video on delete cascade, primary key (account, category));
create index watched_video_of on watched_video(video);
create index watched_video_by_category on watched_video(category);
-- Answers of the video site. All institutes share them, so no text that anybody typed is saved here. "time"
-- says when the site answered.
create table site_video(
  id text primary key, title text not null, picture text not null, embeddable integer not null, time integer not null);
`;
