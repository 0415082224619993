/** The school buses of a branch: their routes, the students who travel on them, and messages to these students. */
import { adds, as, type RowOf, reads, service, sets, takesBack } from '../service.ts';

/** A route with its bus and driver. `registration` is the number plate of the bus. */
const details = 'name bus registration busPhone driver driverPhone';

export const routeService = service('dwrVTService', {
  routes: reads('getRoute', 'buses', '$bid $otype $role $eovid', {
    routes: `mrkList: ${details} _ _ _ id travellers#`,
  }),
  addRoute: adds('addRoute', 'buses', `${details} $bid $otype`, { id: as<number>('lastInsertId') }),
  changeRoute: sets('updRoute', 'buses', `${details} route:route changed?`),
  deleteRoute: takesBack('delRoute', 'buses', 'route:route'),
  /** The classes and sections whose students can be put on a route. Every row repeats the list's heading as `title`. */
  places: reads('selClsSec', 'buses', '$bid $otype', { places: 'schRes: name _ _ id title' }),
  /** `travellerId` is the id that `removeTraveller` needs. It is null for a student who is not on the route. */
  students: reads('getSecStu', 'buses', '$bid $otype route:route place:place', {
    students: 'schRes: name id travellerId?',
  }),
  /**
   * `students` are all students of the place who travel on the route from now on. If `changedIds` has ids, as "12,15",
   * only these students are put on the route or taken off it.
   */
  chooseTravellers: sets('addRouteMap', 'buses', 'route:route students:student[] $bid place:place? changedIds?'),
  /**
   * `student` is the student's id, and `id` the one that `removeTraveller` needs. `place` is the student's class and
   * section as people read them, "7 B".
   */
  travellers: reads('getRouteList', 'buses', '$bid route:route $otype', {
    travellers: 'schRes: name place student id',
  }),
  removeTraveller: takesBack('delRouteMap', 'buses', 'traveller:traveller'),
  send: adds('routeSmsSend', 'buses', 'channel:app-A|sms-S text:words1000 students:student[] $bid $hbid $otype'),
});
export type Route = RowOf<typeof routeService, 'routes', 'routes'>;
export type Traveller = RowOf<typeof routeService, 'travellers', 'travellers'>;
