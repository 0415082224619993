/** The service with which the office edits the institute's calendar. */
import { calendarService } from '../../contract/services/calendar.ts';
import {
  addEntry,
  announceBySms,
  changeEntry,
  type Entry,
  entriesOf,
  removeEntry,
  showOnWebsite,
} from '../domain/calendar.ts';
import { withChanges } from '../domain/changes.ts';
import { invalid } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

const endsAfterStart = ({ starts, ends }: Entry) => starts <= ends;

serve(calendarService, {
  entries: (caller, { year }) => ({ entries: entriesOf(caller, year) }),

  addEntry: (caller, entry) => (endsAfterStart(entry) ? { id: addEntry(caller, entry) } : invalid),
  changeEntry(caller, { entry: stored, changed, ...entered }) {
    const entry = withChanges<Entry>(stored, entered, changed);
    if (!endsAfterStart(entry)) return invalid;
    changeEntry(caller, stored, entry);
    return {};
  },
  deleteEntry(caller, { entry }) {
    removeEntry(caller, entry);
    return {};
  },
  showEntryOnWebsite(_, { entry, shown }) {
    showOnWebsite(entry, shown);
    return {};
  },
  // The app also sends `confirmed`, which is always true and doesn't belong to the entry.
  announceEntry(caller, { confirmed: _, ...entry }) {
    if (!endsAfterStart(entry)) return invalid;
    const refusal = announceBySms(caller, entry);
    return refusal ?? {};
  },
});
