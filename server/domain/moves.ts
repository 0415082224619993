/** Places changed: classes came or went, a year began, students moved. Groups follow, and devices look where they are. */
import type { OrgType } from '../../contract/records.ts';
import { type Group, topicOf } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { waitForTurn } from './budget.ts';
import { today } from './clock.ts';
import { reapplyFile } from './institutes.ts';
import { addMissingGroups } from './places.ts';
import { notify } from './push.ts';

const tellPhones = (type: OrgType, groups: readonly Group[]) =>
  notify(
    groups.map(group => topicOf(type, group)),
    'places',
  );

/** Tells people that they belong elsewhere now, or to one more place. */
export const tellMoved = ({ type }: Pick<Caller, 'type'>, accounts: readonly number[]) =>
  tellPhones(
    type,
    accounts.map(account => ({ account })),
  );
/** Called when a class, or a section of it, is new, gone or called otherwise. */
export function announceClassChange({ type, organisation }: Caller, classId: number) {
  addMissingGroups(organisation);
  tellPhones(type, [{ organisation, who: 'staff' }, { class: classId }]);
}
/** Called when another academic session may run: that concerns everybody in the institute. */
export function announceSessions({ type, organisation }: Pick<Caller, 'type' | 'organisation'>) {
  reapplyFile(organisation);
  addMissingGroups(organisation);
  tellPhones(type, [{ organisation, who: 'everybody' }]);
}
/**
 * A session in which students have a place begins on its day: nobody has to switch it on. In the holidays before that day
 * it runs from its first student on.
 */
export function activateSession(caller: Caller, session: number) {
  const isNews = store.run(
    "update academic_session set status = 'P' where id = ? and status <> 'P' and ends >= ?",
    session,
    today(),
  );
  const running = store.one<{ id: number }>('select id from running_session where branch = ?', caller.branch)?.id;
  if (isNews || running !== caller.academicSession) announceSessions(caller);
}

let knownDay = today();
/** Sessions begin and end at midnight without anybody's doing: phones that stay on hear of that. */
export async function announceSessionChanges() {
  const dayBefore = knownDay;
  // A test can also set the clock back.
  const [before, now] = [dayBefore, today()].sort() as [string, string];
  if (before === now) return;
  const turned = store.all<{ organisation: number; type: OrgType }>(
    `select distinct o.id organisation, o.type from academic_session y join branch b on b.id = y.branch
       join organisation o on o.id = b.organisation
     where (y.starts > :before and y.starts <= :now) or (y.ends >= :before and y.ends < :now)`,
    { before, now },
  );
  knownDay = today();
  try {
    for (const institute of turned) {
      await waitForTurn('calendar');
      announceSessions(institute);
    }
  } catch (error) {
    // The database went away, and some institutes have not heard: the next time all of them are told.
    knownDay = dayBefore;
    throw error;
  }
}
