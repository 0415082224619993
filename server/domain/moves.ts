/**
 * Functions to be called when classes, sessions or the places of students have changed. They add the chat groups that
 * are missing, and let the phones of the people concerned load their places again.
 */
import type { OrgType } from '../../contract/records.ts';
import { type Audience, topicOf } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import { accountsOf, type Caller } from './accounts.ts';
import { waitForTurn } from './budget.ts';
import { today } from './clock.ts';
import { reapplyFile } from './institutes.ts';
import { addMissingGroups } from './places.ts';
import { notify } from './push.ts';

const tellPhones = (type: OrgType, audiences: readonly Audience[]) =>
  notify(
    audiences.map(audience => topicOf(type, audience)),
    'places',
  );

/** Tells the phones of people who belong to another place now, or to one more, or whose rights have changed. */
export const tellMoved = ({ type }: Pick<Caller, 'type'>, accounts: readonly number[]) =>
  tellPhones(
    type,
    accounts.map(account => ({ account })),
  );
/**
 * Tells the phones with this number that it has got an account: parents whose app is open see a second child as soon as
 * the office has admitted it.
 */
export function tellPhonesOf(number: string) {
  for (const { type, id } of accountsOf(number)) tellMoved({ type }, [Number(id)]);
}
/** To be called when a class or one of its sections was added, deleted or renamed. */
export function announceClassChange({ type, organisation }: Caller, classId: number) {
  addMissingGroups(organisation);
  tellPhones(type, [{ organisation, who: 'staff' }, { class: classId }]);
}
/** To be called when another academic session may be the running one, which concerns everybody in the institute. */
export function announceSessionChange({ type, organisation }: Pick<Caller, 'type' | 'organisation'>) {
  // The institute's file may name classes of the session that is running now.
  reapplyFile(organisation);
  addMissingGroups(organisation);
  tellPhones(type, [{ organisation, who: 'everybody' }]);
}
/**
 * To be called when a session gets a student. The session is switched on (status "P"), so that it begins by itself on
 * its first day.
 */
export function activateSession(caller: Caller, session: number) {
  const isSwitchedOn =
    store.run(
      "update academic_session set status = 'P' where id = ? and status <> 'P' and ends >= ?",
      session,
      today(),
    ) > 0;
  // In the holidays, next year's session becomes the running one when it gets its first student. `caller` was read when
  // the call began, so it still has the session that was running then.
  const running = store.one<{ id: number }>('select id from running_session where branch = ?', caller.branch);
  const isOtherRunning = running?.id !== caller.academicSession;
  if (isSwitchedOn || isOtherRunning) announceSessionChange(caller);
}

/** The day up to which phones have heard of sessions that began or ended. */
let announcedDay = today();
/** Tells phones soon after midnight when a session has begun or ended. Called every half minute. */
export async function announceSessionsAtMidnight() {
  const announcedBefore = announcedDay;
  // The two days are sorted because a test can also set the clock back.
  const [earlier, later] = [announcedBefore, today()].sort() as [string, string];
  if (earlier === later) return;
  const concernedInstitutes = store.all<{ organisation: number; type: OrgType }>(
    `select distinct o.id organisation, o.type from academic_session year join branch b on b.id = year.branch
       join organisation o on o.id = b.organisation
     where (year.starts > :earlier and year.starts <= :later) or (year.ends >= :earlier and year.ends < :later)`,
    { earlier, later },
  );
  announcedDay = today();
  try {
    for (const institute of concernedInstitutes) {
      // Between two institutes, the server answers the calls that have come in meanwhile.
      await waitForTurn('calendar');
      announceSessionChange(institute);
    }
  } catch (error) {
    // The database can't be reached, and some institutes have not been told. The next call tells all of them.
    announcedDay = announcedBefore;
    throw error;
  }
}
