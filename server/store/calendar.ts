/** The calendar of an institute. */
export const calendar = `
-- Holidays "H", working days "W" and events "E", of one branch or of all, for everybody "A", staff "T" or students "S".
create table calendar_entry(
  id integer primary key, organisation integer not null references organisation, branch integer references branch,
  name text not null, type text not null, starts text not null, ends text not null,
  audience text not null default 'A', website integer not null default 0);
create index calendar_of on calendar_entry(organisation, starts);
create index calendar_entry_by_branch on calendar_entry(branch) where branch is not null;
`;
