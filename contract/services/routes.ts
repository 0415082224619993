/** The school buses of a branch: their routes, who travels on them, and messages to those. */
import { as, method, service } from '../service.ts';

const route = 'name bus registration busPhone driver driverPhone';

export const routeService = service('dwrVTService', {
  getRoute: method('chlTrkBtn', '$bid $otype $role $eovid', { mrkList: `${route} _ _ _ id travellers` }),
  addRoute: method('chlTrkBtn', `${route} $bid $otype`, { lastInsertId: as<number>() }),
  updRoute: method('chlTrkBtn', `${route} id:route`),
  delRoute: method('chlTrkBtn', 'id:route'),
  /** The places whose students can travel. */
  selClsSec: method('chlTrkBtn', '$bid $otype', { schRes: 'name _ _ id title' }),
  /** `travels`: the id by which a student is taken off the route. */
  getSecStu: method('chlTrkBtn', '$bid $otype route:route place:place', { schRes: 'name id travels?' }),
  /** Those of the place who are to travel: the others of it don't any more. */
  addRouteMap: method('chlTrkBtn', 'route:route students:student[] $bid place:place?'),
  getRouteList: method('chlTrkBtn', '$bid route:route $otype', { schRes: 'name place student id' }),
  delRouteMap: method('chlTrkBtn', 'id:traveller'),
  /** `channel`: "A" in the app, "S" by SMS. */
  routeSmsSend: method('chlTrkBtn', 'channel text students:student[] $bid $hbid $otype'),
});
