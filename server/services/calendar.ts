/** The school's calendar, as the office keeps it. */
import { calendarService } from '../../contract/services/calendar.ts';
import { addEntry, announce, changeEntry, type Entry, entriesOf, removeEntry, showEntry } from '../domain/calendar.ts';
import { withChanges } from '../domain/changes.ts';
import { invalid } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

const isSpan = ({ starts, ends }: Entry) => starts <= ends;

serve(calendarService, {
  entries: (caller, { year }) => ({ entries: entriesOf(caller, year) }),

  addEntry: (caller, entry) => (isSpan(entry) ? { id: addEntry(caller, entry) } : invalid),
  changeEntry(caller, { entry: stored, changed, ...entered }) {
    const entry = withChanges<Entry>(stored, entered, changed);
    if (!isSpan(entry)) return invalid;
    changeEntry(caller, stored, entry);
    return {};
  },
  deleteEntry(caller, { entry }) {
    removeEntry(caller, entry);
    return {};
  },
  showEntryOnWebsite(_, { entry, website }) {
    showEntry(entry, website);
    return {};
  },
  announceEntry(caller, { confirmed: _, ...entry }) {
    if (!isSpan(entry)) return invalid;
    return announce(caller, entry) ?? {};
  },
});
