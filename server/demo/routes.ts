/** A bus route of the demo's school, on which the students of classes 6 and 7 travel. */
import type { Caller } from '../domain/accounts.ts';
import { addRoute } from '../domain/routes.ts';
import { store } from '../store/store.ts';

export function fillRoutes(main: number) {
  const route = addRoute({ branch: main } as Caller, {
    name: 'Route 3, Lake Road',
    bus: '3',
    registration: 'MH 12 AB 3456',
    busPhone: '9000000903',
    driver: 'Suresh Pawar',
    driverPhone: '9000000904',
  });
  store.run(
    `insert into traveller(route, account) select ?, e.account from running_session r
       join enrolment e on e.academic_session = r.id join account a on a.id = e.account and a.branch = r.branch
       join class c on c.id = e.class where r.branch = ? and c.name in ('6', '7')`,
    route,
    main,
  );
}
