/** The school buses of a branch: their routes, who travels on them, and messages to those. */
import { adds, as, type RowOf, reads, service, sets, takesBack } from '../service.ts';

const details = 'name bus registration busPhone driver driverPhone';

export const routeService = service('dwrVTService', {
  routes: reads('getRoute', 'buses', '$bid $otype $role $eovid', {
    routes: `mrkList: ${details} _ _ _ id travellers#`,
  }),
  addRoute: adds('addRoute', 'buses', `${details} $bid $otype`, { id: as<number>('lastInsertId') }),
  changeRoute: sets('updRoute', 'buses', `${details} route:route changed?`),
  deleteRoute: takesBack('delRoute', 'buses', 'route:route'),
  /** The places whose students can travel. */
  places: reads('selClsSec', 'buses', '$bid $otype', { places: 'schRes: name _ _ id title' }),
  /** `travels`: the id by which a student is taken off the route. */
  students: reads('getSecStu', 'buses', '$bid $otype route:route place:place', {
    students: 'schRes: name id travels?',
  }),
  /** Those of the place who are to travel. `changed`: whom the caller put on or took off; the others stay as they are. */
  chooseTravellers: sets('addRouteMap', 'buses', 'route:route students:student[] $bid place:place? changed?'),
  travellers: reads('getRouteList', 'buses', '$bid route:route $otype', {
    travellers: 'schRes: name place student id',
  }),
  removeTraveller: takesBack('delRouteMap', 'buses', 'traveller:traveller'),
  send: adds('routeSmsSend', 'buses', 'channel:app-A|sms-S text:words1000 students:student[] $bid $hbid $otype'),
});
export type Route = RowOf<typeof routeService, 'routes', 'routes'>;
export type Traveller = RowOf<typeof routeService, 'travellers', 'travellers'>;
