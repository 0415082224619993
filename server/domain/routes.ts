/** Routes of the school buses and the students who travel on them. */
import { isPhone } from '../../contract/phones.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { sessionOf } from './classes.ts';
import { fullNameSql } from './names.ts';
import { studentsIn } from './people.ts';
import type { Place } from './places.ts';

export interface Route {
  id: number;
  name: string;
  /** The school's own number for the bus. */
  bus: string;
  /** The number on the plate of the bus. */
  registration: string;
  busPhone: string;
  driver: string;
  driverPhone: string;
}
const columnsSql = 'id, name, bus, registration, bus_phone busPhone, driver, driver_phone driverPhone';
export const routeOf = ({ branch }: Caller, id: string) =>
  store.one<Route>(`select ${columnsSql} from route where id = ? and branch = ?`, id, branch);
export const routesOf = ({ branch }: Caller) =>
  store.all<Route & { travellers: number }>(
    `select ${columnsSql}, (
       select count(*) from traveller t join account a on a.id = t.account
       where t.route = route.id and a.active = 1) travellers
     from route where branch = ? order by lower(name), id`,
    branch,
  );

type RouteDetails = Omit<Route, 'id'>;
export const isValidRoute = ({ name, bus, registration, busPhone, driver, driverPhone }: RouteDetails) =>
  [name, bus, registration, driver].every(text => text.trim()) &&
  name.length <= 200 &&
  [bus, registration, driver].every(text => text.length <= 50) &&
  [busPhone, driverPhone].every(isPhone);
const toRow = ({ name, bus, registration, busPhone, driver, driverPhone }: RouteDetails) => ({
  name,
  bus,
  registration,
  bus_phone: busPhone,
  driver,
  driver_phone: driverPhone,
});
export const addRoute = ({ branch }: Pick<Caller, 'branch'>, route: RouteDetails) =>
  store.add('route', { branch, ...toRow(route) });
export const changeRoute = ({ id }: Route, route: RouteDetails) => store.change('route', id, toRow(route));

export interface Traveller {
  id: number;
  account: number;
  name: string;
  /** The student's class and section, "7 B". */
  place: string | null;
}
const travellersSql = `
  select t.id, t.account, coalesce(nullif(${fullNameSql}, ''), p.phone) name,
    (select c.name || coalesce(' ' || s.name, '') from belongs join class c on c.id = belongs.class
       left join section s on s.id = belongs.section where belongs.account = t.account
       order by belongs.id desc limit 1) place
  from traveller t join route r on r.id = t.route join account a on a.id = t.account join person p on p.id = a.person`;
export const travellersOn = ({ id }: Route) =>
  store.all<Traveller>(
    // PostgreSQL can use the computed column "name" in `lower(name)` only outside of the query that computes it.
    `select * from (${travellersSql} where r.id = ? and a.active = 1) listed order by lower(name), id`,
    id,
  );
export const travellerOf = ({ branch }: Caller, id: string) =>
  store.one<Traveller>(`${travellersSql} where t.id = ? and r.branch = ?`, id, branch);

/**
 * Puts these students on the route, and takes the other students of the place off it. If `changed` has ids, as "12,15",
 * all students but these stay as they are, because a colleague may have changed them meanwhile.
 */
export const setTravellers = (
  caller: Caller,
  route: Route,
  place: Place,
  students: readonly { id: number }[],
  changed: string,
) =>
  store.transaction(() => {
    const wanted = new Set(students.map(({ id }) => id));
    const changedIds = changed.split(',').filter(Boolean);
    const mayChange = ({ id }: { id: number }) => !changedIds.length || changedIds.includes(String(id));
    const session = sessionOf(caller, caller.academicSession);
    for (const { id } of studentsIn(caller, place, session).filter(mayChange)) {
      if (wanted.has(id)) store.addIfMissing('traveller', { route: route.id, account: id });
      else store.run('delete from traveller where route = ? and account = ?', route.id, id);
    }
  });

export const removeRoute = ({ id }: Route) => store.run('delete from route where id = ?', id);
export const removeTraveller = ({ id }: Traveller) => store.run('delete from traveller where id = ?', id);
