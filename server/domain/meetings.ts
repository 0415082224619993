/** Meetings with parents: what pupils are rated by, and when. */
import type { Row } from '../../contract/service.ts';
import { areaCount } from '../../contract/services/meetings.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { AcademicSession, Named } from './classes.ts';

/** `open`: teachers rate in it. */
export type Cycle = Named & { academic_session: number; open: number | null };
export const cycleOf = ({ branch }: Caller, id: string) =>
  store.one<Cycle>('select id, name, academic_session, open from cycle where id = ? and branch = ?', id, branch);

/** The areas of a session in the order of the ratings. */
export const chosenAreas = (session: number) =>
  store.all<Named>(
    `select a.id, a.name from session_area s join rating_area a on a.id = s.area
     where s.academic_session = ? order by s.position`,
    session,
  );
/** What the institute can choose from: its own areas, or the common ones. */
export const areasOf = ({ head }: Pick<Caller, 'head'>) =>
  store.all<Row<'id name'>>(
    `select id, name from rating_area
     where branch = @head or branch is null and not exists (select 1 from rating_area where branch = @head) order by id`,
    { head },
  );
/** Gives a session its areas. Answers whether these were as many as a session has. */
export const chooseAreas = (caller: Pick<Caller, 'head'>, session: number, ids: readonly string[]) =>
  store.transaction(() => {
    const areas = areasOf(caller).filter(({ id }) => ids.includes(String(id)));
    if (areas.length !== areaCount || ids.length !== areaCount) return false;
    store.run('delete from session_area where academic_session = ?', session);
    for (const [position, { id }] of areas.entries())
      store.addWithoutId('session_area', { academic_session: session, position, area: id });
    return true;
  });

/** Teachers rate in one cycle at a time. */
export const isOtherOpen = ({ branch }: Caller, { id, academic_session }: Cycle) =>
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
/** Both switches of a cycle are unset until one of them is used for the first time: that sets the other one to "off". */
export function switchCycle({ id }: Cycle, field: 'open' | 'published', isOn: boolean) {
  const other = field === 'open' ? 'published' : 'open';
  store.run(`update cycle set ${field} = ?, ${other} = coalesce(${other}, 0) where id = ?`, Number(isOn), id);
}
