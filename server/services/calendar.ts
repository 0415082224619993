/** The school's calendar, as the office keeps it. */
import { isDay } from '../../contract/dates.ts';
import { calendarService } from '../../contract/services/calendar.ts';
import {
  addEntry,
  announce,
  changeEntry,
  type Entry,
  entriesOf,
  isEntry,
  removeEntry,
  showEntry,
} from '../domain/calendar.ts';
import { withChanges } from '../domain/changes.ts';
import { readName } from '../domain/names.ts';
import { flag, invalid, serve } from '../remoting.ts';

function readEntry({ name: typed, type, starts, ends, reach, audience }: Entry): Entry | undefined {
  const name = readName(typed);
  const entry = { name: name ?? '', type, starts, ends, reach, audience };
  return name && isDay(starts) && isDay(ends) && starts <= ends && isEntry(entry) ? entry : undefined;
}

serve(calendarService, {
  entries: (caller, { year }) => ({
    entries: entriesOf(caller, year).map(({ id, website, ...entry }) => ({
      ...entry,
      id: String(id),
      website: flag(website),
    })),
  }),

  addEntry(caller, args) {
    const entry = readEntry(args);
    return entry ? { id: addEntry(caller, entry) } : invalid;
  },
  changeEntry(caller, { id: old, changed, ...args }) {
    const entry = readEntry(withChanges(old, args, changed));
    if (!entry) return invalid;
    changeEntry(caller, old, entry);
    return {};
  },
  deleteEntry(caller, { id: entry }) {
    removeEntry(caller, entry);
    return {};
  },
  showEntryOnWebsite(_, { id: entry, website }) {
    showEntry(entry, website === 'Y');
    return {};
  },
  announceEntry(caller, args) {
    const entry = readEntry(args);
    return entry ? (announce(caller, entry) ?? {}) : invalid;
  },
});
