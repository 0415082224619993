/** The routes of the school buses and the students who travel on them. */
export const routes = `
create table route(
  id integer primary key, branch integer not null references branch, name text not null, bus text not null,
  registration text not null, bus_phone text not null, driver text not null, driver_phone text not null);
create index route_in on route(branch);
create table traveller(
  id integer primary key, route integer not null references route on delete cascade,
  account integer not null references account on delete cascade, unique (route, account));
create index traveller_of on traveller(account);
`;
