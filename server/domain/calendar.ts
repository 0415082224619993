/** The calendar of an institute. Everybody who can see an entry is told when it is added, changed or cancelled. */
import { daysText } from '../../contract/dates.ts';
import type { Refusal } from '../../contract/service.ts';
import type { CalendarEntry } from '../../contract/services/feed.ts';
import { type Audience, topicOf } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { AcademicSession } from './classes.ts';
import { today } from './clock.ts';
import { addFeedItem } from './feed.ts';
import { contactsOf, sendSms } from './messages.ts';
import { notify } from './push.ts';

export interface Entry {
  name: string;
  type: 'holiday' | 'event' | 'workingDay';
  starts: string;
  ends: string;
  /** Whether the entry is for the caller's branch or for the whole institute. */
  reach: 'branch' | 'institute';
  audience: 'everybody' | 'staff' | 'students';
}
export interface StoredEntry extends Entry {
  id: number;
  /** 1 if the institute's website shows the entry. */
  website: number;
}

/** The letters of the types and audiences in the table. */
const typeLetters = { holiday: 'H', event: 'E', workingDay: 'W' } as const;
const audienceLetters = { everybody: 'A', staff: 'T', students: 'S' } as const;
const typeSql = "case type when 'H' then 'holiday' when 'E' then 'event' else 'workingDay' end";
const columnsSql = `id, name, starts, ends, website, ${typeSql} type,
  case when branch is null then 'institute' else 'branch' end reach,
  case audience when 'A' then 'everybody' when 'T' then 'staff' else 'students' end audience`;
const rowOf = (caller: Caller, { name, type, starts, ends, reach, audience }: Entry) => ({
  branch: reach === 'institute' ? null : caller.branch,
  name,
  type: typeLetters[type],
  starts,
  ends,
  audience: audienceLetters[audience],
});

const concernsBranchSql = 'organisation = :organisation and (branch is null or branch = :branch)';
export const entryOf = ({ organisation, branch }: Caller, id: string) =>
  store.one<StoredEntry>(`select ${columnsSql} from calendar_entry where ${concernsBranchSql} and id = :id`, {
    organisation,
    branch,
    id,
  });
/** All entries with a day in this year, whoever they are for, ordered by their first day. The office edits them. */
export const entriesOf = ({ organisation, branch }: Caller, year: string) =>
  store.all<StoredEntry>(
    `select ${columnsSql} from calendar_entry
     where ${concernsBranchSql} and starts <= :last and ends >= :first order by starts, id`,
    { organisation, branch, first: `${year}-01-01`, last: `${year}-12-31` },
  );

const typeNames = { holiday: 'Holiday', event: 'Event', workingDay: 'Working day' } as const;
const audienceOf = ({ organisation, branch }: Caller, { reach, audience }: Entry) =>
  reach === 'institute' ? { organisation, who: audience } : { branch, who: audience };
const entryText = ({ name, type, starts, ends }: Entry) => `${typeNames[type]}: ${name}, ${daysText(starts, ends)}`;

/** Tells people about an entry. If its last day is over, they get no news, but their calendars are updated. */
function tell({ type, account, branch }: Caller, audience: readonly Audience[], lastDay: string, text: string) {
  if (lastDay >= today()) {
    addFeedItem({ type, kind: 'Calendar', text, audience, author: account, mailedBy: branch });
  } else {
    const topics = audience.map(group => topicOf(type, group));
    notify(topics, 'summary');
  }
}

export const addEntry = (caller: Caller, entry: Entry) =>
  store.transaction(() => {
    const id = store.add('calendar_entry', { organisation: caller.organisation, ...rowOf(caller, entry) });
    tell(caller, [audienceOf(caller, entry)], entry.ends, entryText(entry));
    return id;
  });
/** The staff and the students of each branch for whom an entry is. */
function groupsOf({ organisation, branch }: Caller, { reach, audience }: Entry) {
  const allBranches = store.all<{ id: number }>('select id from branch where organisation = ?', organisation);
  const branches = reach === 'institute' ? allBranches : [{ id: branch }];
  const kinds = audience === 'everybody' ? (['staff', 'students'] as const) : [audience];
  return branches.flatMap(({ id }) => kinds.map(who => ({ branch: id, who })));
}
export const changeEntry = (caller: Caller, old: StoredEntry, entry: Entry) =>
  store.transaction(() => {
    store.change('calendar_entry', old.id, rowOf(caller, entry));
    const lastDay = [old.ends, entry.ends].sort().at(-1)!;
    tell(caller, [audienceOf(caller, entry)], lastDay, `Changed: ${entryText(entry)}`);
    // Students who have read of a holiday would stay at home, although it is only for the staff now.
    const groupsNow = groupsOf(caller, entry);
    const formerGroups = groupsOf(caller, old).filter(
      former => !groupsNow.some(({ branch, who }) => branch === former.branch && who === former.who),
    );
    if (formerGroups.length) tell(caller, formerGroups, old.ends, `Not for you any more: ${entryText(old)}`);
  });
export const removeEntry = (caller: Caller, entry: StoredEntry) =>
  store.transaction(() => {
    store.run('delete from calendar_entry where id = ?', entry.id);
    tell(caller, [audienceOf(caller, entry)], entry.ends, `Cancelled: ${entryText(entry)}`);
  });

export function announceBySms(caller: Caller, entry: Entry): Refusal | undefined {
  const { branch, institute, branches } = store.one<{ branch: string; institute: string; branches: number }>(
    `select b.name branch, o.name institute, (select count(*) from branch where organisation = o.id) branches
     from branch b join organisation o on o.id = b.organisation where b.id = ?`,
    caller.branch,
  )!;
  // A family can have children in several branches, and the entry is only for one of them. A branch can have the name of
  // its institute.
  const isForOneOfSeveral = entry.reach === 'branch' && branches > 1 && branch !== institute;
  const sender = isForOneOfSeveral ? `${branch}, ${institute}` : institute;
  const numbers = contactsOf(audienceOf(caller, entry)).map(({ phone }) => phone);
  return sendSms(caller.branch, numbers, `${sender}: ${entryText(entry)}`);
}

/** Shows an entry on the institute's website, or hides it there. */
export const showOnWebsite = ({ id }: StoredEntry, isShown: boolean) =>
  store.change('calendar_entry', id, { website: Number(isShown) });

/**
 * The entries that the caller sees, ordered by their first day. Entries that were over when the running session began
 * are left out. Without a running session, all entries that are over are left out.
 */
export const calendarOf = (caller: Caller, session: AcademicSession | undefined) =>
  store.all<CalendarEntry>(
    `select id, name, starts, ends, ${typeSql} type from calendar_entry
     where ${concernsBranchSql} and ends >= :since
       and (:isAdmin = 1 or audience in ('${audienceLetters.everybody}', :audience))
     order by starts, id`,
    {
      organisation: caller.organisation,
      branch: caller.branch,
      since: session && session.starts < today() ? session.starts : today(),
      isAdmin: Number(caller.admin),
      audience: audienceLetters[caller.student ? 'students' : 'staff'],
    },
  );
