/** Routes of the school buses, their travellers, and messages to them. */
import { routeService } from '../../contract/services/routes.ts';
import { withChanges } from '../domain/changes.ts';
import { sessionOf } from '../domain/classes.ts';
import { addFeedItem } from '../domain/feed.ts';
import { contactsOfAccounts, sendSms } from '../domain/messages.ts';
import { tellApart } from '../domain/namesakes.ts';
import { studentsIn } from '../domain/people.ts';
import { allPlacesOf } from '../domain/places.ts';
import { invalid, refuse } from '../domain/refusals.ts';
import {
  addRoute,
  changeRoute,
  isValidRoute,
  removeRoute,
  removeTraveller,
  routesOf,
  setTravellers,
  travellersOn,
} from '../domain/routes.ts';
import { serve } from '../remoting.ts';

const noRecipients = refuse('No Participants');

serve(routeService, {
  routes: caller => ({ routes: routesOf(caller) }),
  addRoute: (caller, route) => (isValidRoute(route) ? { id: addRoute(caller, route) } : invalid),
  changeRoute(_, { route: stored, changed, ...entered }) {
    const route = withChanges(stored, entered, changed);
    if (!isValidRoute(route)) return invalid;
    changeRoute(stored, route);
    return {};
  },
  deleteRoute(_, { route }) {
    removeRoute(route);
    return {};
  },

  places: caller => ({
    places: allPlacesOf(caller, sessionOf(caller, caller.academicSession)).map(({ id, name, className }) => ({
      name: name ? `${className} - ${name}` : className,
      id,
      // Pages show this above the list.
      title: 'Select Class',
    })),
  }),
  students(caller, { route, place }) {
    const travellerIds = new Map(travellersOn(route).map(({ id, account }) => [account, id]));
    return {
      students: tellApart(studentsIn(caller, place, sessionOf(caller, caller.academicSession)))
        .filter(({ active }) => active)
        .map(({ id, name, phone }) => ({
          name: name || phone,
          id,
          travellerId: travellerIds.get(id) ?? null,
        })),
    };
  },
  chooseTravellers(caller, { route, students, place, changedIds }) {
    // Some separately installed pages name no place when no student is ticked.
    if (place) setTravellers(caller, route, place, students, changedIds);
    return {};
  },
  travellers(_, { route }) {
    const students = travellersOn(route).map(({ id, account, name, place }) => ({
      id: account,
      name,
      place: place ?? '',
      travellerId: id,
    }));
    return {
      travellers: tellApart(students, ({ place }) => place).map(({ id, name, place, travellerId }) => ({
        name,
        place,
        student: id,
        id: travellerId,
      })),
    };
  },
  removeTraveller(_, { traveller }) {
    removeTraveller(traveller);
    return {};
  },

  send({ branch, type }, { channel, text, students }) {
    // The list of travellers may have been open since before a student left the school.
    const accounts = students.filter(({ active }) => active).map(({ id }) => id);
    if (!accounts.length) return noRecipients;
    if (channel === 'sms') {
      const numbers = contactsOfAccounts(accounts).map(({ phone }) => phone);
      const refusal = sendSms(branch, numbers, text);
      return refusal ?? {};
    }
    addFeedItem({ type, kind: 'Bus', text, audience: accounts.map(account => ({ account })), mailedBy: branch });
    return {};
  },
});
