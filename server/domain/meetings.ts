/** Meetings with parents: the areas in which pupils are rated, and the cycles, which are the rounds of ratings. */
import type { Row } from '../../contract/service.ts';
import { areaCount } from '../../contract/services/meetings.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { AcademicSession, Named } from './classes.ts';

/**
 * A round of ratings. It has two switches: teachers can rate while it is `open`, and students can read the ratings once
 * it is published, which `isPublished` tells. Both are null until one of them is used for the first time.
 */
export type Cycle = Named & { academic_session: number; open: number | null };
export const cycleOf = ({ branch }: Caller, id: string) =>
  store.one<Cycle>('select id, name, academic_session, open from cycle where id = ? and branch = ?', id, branch);

/** The areas that were chosen for a session. Ratings are stored in the same order. */
export const chosenAreas = (session: number) =>
  store.all<Named>(
    `select a.id, a.name from session_area s join rating_area a on a.id = s.area
     where s.academic_session = ? order by s.position`,
    session,
  );
/** The areas that an institute can choose from: its own if it has any, otherwise the common ones. */
export const areasOf = ({ head }: Pick<Caller, 'head'>) =>
  store.all<Row<'id name'>>(
    `select id, name from rating_area
     where branch = :head or (branch is null and not exists (select 1 from rating_area where branch = :head))
     order by id`,
    { head },
  );
/** Replaces the areas of a session. Returns false and changes nothing unless `ids` are those of exactly four areas. */
export const chooseAreas = (caller: Pick<Caller, 'head'>, session: number, ids: readonly string[]) =>
  store.transaction(() => {
    const areas = areasOf(caller).filter(({ id }) => ids.includes(String(id)));
    if (areas.length !== areaCount || ids.length !== areaCount) return false;
    store.run('delete from session_area where academic_session = ?', session);
    for (const [position, { id }] of areas.entries())
      store.addWithoutId('session_area', { academic_session: session, position, area: id });
    return true;
  });

/** Whether another cycle of the session is open. Only one can be open at a time. */
export const isAnotherCycleOpen = ({ branch }: Caller, { id, academic_session }: Cycle) =>
  Boolean(
    store.one(
      'select 1 from cycle where branch = ? and academic_session = ? and open = 1 and id <> ?',
      branch,
      academic_session,
      id,
    ),
  );
export const isPublished = ({ id }: Cycle) =>
  Boolean(store.one('select 1 from cycle where id = ? and published = 1', id));

/**
 * The cycles of a session. `record` is only there to be sent: it is the `id` again, but null until one of the cycle's
 * switches was used.
 */
export const cyclesIn = ({ branch }: Caller, session: AcademicSession | undefined) =>
  store.all<{ record: number | null; id: number; name: string; open: number; published: number }>(
    `select case when open is not null then id end record, id, name, coalesce(open, 0) open,
       coalesce(published, 0) published
     from cycle where branch = ? and academic_session = ? order by id`,
    branch,
    session?.id,
  );
export const addCycle = ({ branch }: Caller, { id }: AcademicSession, name: string) =>
  store.add('cycle', { branch, academic_session: id, name });
/**
 * Turns one switch of a cycle on or off. If the other switch was never used, it changes from null to 0 ("off"): a cycle
 * counts as unused while `open` is null.
 */
export function switchCycle({ id }: Cycle, field: 'open' | 'published', isOn: boolean) {
  const other = field === 'open' ? 'published' : 'open';
  store.run(`update cycle set ${field} = ?, ${other} = coalesce(${other}, 0) where id = ?`, Number(isOn), id);
}
