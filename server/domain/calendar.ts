/** The calendar of a school: who sees an entry hears of it. */
import { daysText } from '../../contract/dates.ts';
import type { Refusal } from '../../contract/service.ts';
import type { CalendarEntry } from '../../contract/services/feed.ts';
import { type Group, topicOf } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { AcademicSession } from './classes.ts';
import { today } from './clock.ts';
import { addFeedItem } from './feed.ts';
import { reach, sendSms } from './messages.ts';
import { notify } from './push.ts';

export interface Entry {
  name: string;
  type: string;
  starts: string;
  ends: string;
  /** "B" the branch, "O" the institute. */
  reach: string;
  audience: string;
}
export type KeptEntry = Entry & { id: number };

const columns = `id, name, type, starts, ends, case when branch is null then 'O' else 'B' end reach, audience, website`;
const forBranch = 'organisation = ? and (branch is null or branch = ?)';
export const entryOf = ({ organisation, branch }: Caller, id: string) =>
  store.one<KeptEntry>(`select ${columns} from calendar_entry where ${forBranch} and id = ?`, organisation, branch, id);
/** Those that fall into a year, in the order of their days. */
export const entriesOf = ({ organisation, branch }: Caller, year: string) =>
  store.all<KeptEntry & { website: number }>(
    `select ${columns} from calendar_entry where ${forBranch} and starts <= ? and ends >= ? order by starts, id`,
    organisation,
    branch,
    `${year}-12-31`,
    `${year}-01-01`,
  );

const types: Record<string, string> = { H: 'Holiday', E: 'Event', W: 'Working day' };
const readers = { A: 'everybody', T: 'staff', S: 'students' } as const;

const audienceOf = ({ organisation, branch }: Caller, { reach, audience }: Entry): Group => {
  const who = readers[audience as keyof typeof readers];
  return reach === 'O' ? { organisation, who } : { branch, who };
};
const wordsOf = ({ name, type, starts, ends }: Entry) => `${types[type]}: ${name}, ${daysText(starts, ends)}`;

/** What is over needs no words, but everybody's calendar is drawn anew. */
function tell(caller: Caller, entry: Entry, text = wordsOf(entry)) {
  const audience = audienceOf(caller, entry);
  if (entry.ends < today()) notify([topicOf(caller.type, audience)], 'summary');
  else {
    const { type, account: author, branch: mailedFrom } = caller;
    addFeedItem({ type, kind: 'Calendar', text, audience: [audience], author, mailedFrom });
  }
}

export const addEntry = (caller: Caller, entry: Entry) =>
  store.transaction(() => {
    const id = store.add('calendar_entry', {
      organisation: caller.organisation,
      branch: entry.reach === 'O' ? null : caller.branch,
      name: entry.name,
      type: entry.type,
      starts: entry.starts,
      ends: entry.ends,
      audience: entry.audience,
    });
    tell(caller, entry);
    return id;
  });
export const changeEntry = (caller: Caller, old: KeptEntry, entry: Entry) =>
  store.transaction(() => {
    store.run(
      'update calendar_entry set branch = ?, name = ?, type = ?, starts = ?, ends = ?, audience = ? where id = ?',
      entry.reach === 'O' ? null : caller.branch,
      entry.name,
      entry.type,
      entry.starts,
      entry.ends,
      entry.audience,
      old.id,
    );
    tell(caller, entry, `Changed: ${wordsOf(entry)}`);
    // Whoever doesn't find it any more.
    notify([topicOf(caller.type, audienceOf(caller, old))], 'summary');
  });
export const removeEntry = (caller: Caller, entry: KeptEntry) =>
  store.transaction(() => {
    store.run('delete from calendar_entry where id = ?', entry.id);
    tell(caller, entry, `Cancelled: ${wordsOf(entry)}`);
  });

export function announce(caller: Caller, entry: Entry): Refusal | undefined {
  const { name } = store.one<{ name: string }>('select name from organisation where id = ?', caller.organisation)!;
  const numbers = reach(audienceOf(caller, entry)).map(({ phone }) => phone);
  return sendSms(caller.branch, numbers, `${name}: ${wordsOf(entry)}`);
}

export const showEntry = ({ id }: KeptEntry, website: boolean) =>
  store.run('update calendar_entry set website = ? where id = ?', Number(website), id);

/** The entries since the running session began, in the order of their days: a year's first holiday is known before. */
export const calendarOf = (caller: Caller, session: AcademicSession | undefined) =>
  store.all<CalendarEntry>(
    `select id, name, starts, ends, type from calendar_entry
     where organisation = ? and ends >= ? and (branch is null or branch = ?)
       and (audience = 'A' or ? or audience = ?) order by starts, id`,
    caller.organisation,
    session && session.starts < today() ? session.starts : today(),
    caller.branch,
    Number(caller.admin),
    caller.student ? 'S' : 'T',
  );
