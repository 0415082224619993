/** The file that describes each institute, as it was last applied, and which branches it names. */
export const institutes = `
create table institute_file(organisation integer primary key references organisation, text text not null);
create table institute_branch(
  branch integer primary key references branch, name text not null, administrators text not null default '',
  sms_bought integer not null default 1000);
-- The institute's name at the bank; without it nobody pays online.
alter table organisation add column merchant text;
`;
