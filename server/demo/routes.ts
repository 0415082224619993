/** A bus route of the demo's school, on which the students of classes 6 and 7 travel. */
import { addRoute } from '../domain/routes.ts';
import { store } from '../store/store.ts';

export function fillRoutes(headBranch: number) {
  const route = addRoute(
    { branch: headBranch },
    {
      name: 'Route 3, Lake Road',
      bus: '3',
      registration: 'MH 12 AB 3456',
      busPhone: '9000000903',
      driver: 'Suresh Pawar',
      driverPhone: '9000000904',
    },
  );
  store.run(
    `insert into traveller(route, account) select ?, account.id from account
       join belongs on belongs.account = account.id join class on class.id = belongs.class
     where account.branch = ? and class.name in ('6', '7') order by belongs.id`,
    route,
    headBranch,
  );
}
