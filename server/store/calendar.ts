/** The calendar of an institute. */
export const calendar = `
-- type: "H" holiday, "W" working day, "E" event. branch: null for all branches.
-- audience: "A" everybody, "T" staff, "S" students. website: 1 where the institute's website shows the entry.
create table calendar_entry(
  id integer primary key, organisation integer not null references organisation, branch integer references branch,
  name text not null, type text not null, starts text not null, ends text not null,
  audience text not null default 'A', website integer not null default 0);
create index calendar_of on calendar_entry(organisation, starts);
create index calendar_entry_by_branch on calendar_entry(branch) where branch is not null;
`;
