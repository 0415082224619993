/** Ratings of pupils, under the four areas of their academic session. */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { Group } from './chat.ts';
import { teaches } from './chat-members.ts';
import { type Named, subjectOf } from './classes.ts';
import { addOwnItems } from './feed.ts';
import { type Cycle, chosenAreas, cycleOf } from './meetings.ts';
import type { Pupil } from './pupils.ts';

/** The cycle in which a class is rated now. */
export const openCycle = ({ branch, class: classId }: Group) =>
  store.one<Cycle>(
    `select id, name, academic_session, open from cycle
     where branch = ? and open = 1 and academic_session = (select academic_session from class where id = ?)`,
    branch,
    classId,
  );

/** A rating for each area; 0 is none. */
export type Values = readonly number[];
export const isRating = (values: Values) => values.every(value => Number.isInteger(value) && value >= 0 && value <= 5);

interface Row {
  account: number;
  area: number;
  value: number;
}
/** The ratings of each pupil who has any. */
export function ratingsIn(cycle: Cycle, subject: Named) {
  const areas = chosenAreas(cycle.academic_session);
  const rows = store.all<Row>(
    'select account, area, value from rating where cycle = ? and subject = ?',
    cycle.id,
    subject.id,
  );
  const found = new Map<number, number[]>();
  for (const { account, area, value } of rows) {
    const at = areas.findIndex(({ id }) => id === area);
    if (at < 0) continue;
    if (!found.has(account)) found.set(account, [0, 0, 0, 0]);
    found.get(account)![at] = value;
  }
  return found;
}

/** Ratings have no ids of their own. */
export const ratingId = (cycle: Named, subject: Named, pupil: number) => [cycle.id, subject.id, pupil].join('-');
/** What somebody whom the caller teaches was rated. */
export function ratingOf(caller: Caller, id: string) {
  const [cycleId = '', subjectId = '', pupil = ''] = id.split('-');
  const cycle = cycleOf(caller, cycleId);
  const subject = subjectOf(caller, subjectId);
  return cycle && subject && teaches(caller, Number(pupil), subject.class)
    ? { cycle, subject, pupil: Number(pupil) }
    : undefined;
}

export interface Rated {
  pupil: number;
  values: Values;
}
export const rate = (cycle: Cycle, subject: Named, rated: readonly Rated[]) =>
  store.transaction(() => {
    const areas = chosenAreas(cycle.academic_session);
    for (const { pupil, values } of rated) {
      for (const [at, area] of areas.entries()) saveRating(cycle, subject, pupil, area, values[at] ?? 0);
    }
  });
function saveRating(cycle: Cycle, subject: Named, pupil: number, area: Named, value: number) {
  if (value) {
    store.upsert('rating', { cycle: cycle.id, subject: subject.id, account: pupil, area: area.id }, { value });
    return;
  }
  store.run(
    'delete from rating where cycle = ? and subject = ? and account = ? and area = ?',
    cycle.id,
    subject.id,
    pupil,
    area.id,
  );
}

interface Report {
  /** The subject. */
  name: string;
  values: Values;
}
/** What pupils were rated in each subject of a cycle: one of them, or all who have any. */
function reportsIn(cycle: Cycle, pupil?: number) {
  const areas = chosenAreas(cycle.academic_session);
  const areaIds = [0, 1, 2, 3].map(at => areas[at]?.id ?? 0);
  const valuesSql = areaIds.map(() => 'coalesce(max(r.value) filter (where r.area = ?), 0)').join(" || ',' || ");
  const rows = store.all<{ account: number; name: string; values: string }>(
    `select r.account, min(s.name) name, ${valuesSql} "values" from rating r join subject s on s.id = r.subject
     where r.cycle = ? ${pupil ? 'and r.account = ?' : ''} group by r.subject, r.account order by name`,
    ...areaIds,
    cycle.id,
    ...(pupil ? [pupil] : []),
  );
  const found = new Map<number, Report[]>();
  for (const { account, name, values } of rows) {
    if (!found.has(account)) found.set(account, []);
    found.get(account)!.push({ name, values: values.split(',').map(Number) });
  }
  return found;
}
/** The published cycles in which a pupil was rated, newest first. */
export const reportsOn = ({ id, class: classId }: Pupil) =>
  store
    .all<Cycle>(
      `select c.id, c.name, c.academic_session, c.open from cycle c
       where c.published = 1 and c.academic_session = (select academic_session from class where id = ?)
         and exists (select 1 from rating where cycle = c.id and account = ?) order by c.id desc`,
      classId,
      id,
    )
    .map(cycle => ({ name: cycle.name, subjects: reportsIn(cycle, id).get(id) ?? [] }));
const areaNamesIn = (session: number) => chosenAreas(session).map(({ name }) => name);
export const areaNamesFor = ({ class: classId }: Pick<Pupil, 'class'>) =>
  areaNamesIn(store.one<{ id: number }>('select academic_session id from class where id = ?', classId)!.id);

/** A cycle was published: everybody who was rated in it finds the report in the feed. */
export function tellReports(caller: Pick<Caller, 'type' | 'branch'>, cycle: Cycle) {
  const areaNames = areaNamesIn(cycle.academic_session).join();
  const lineOf = ({ name, values }: Report) => [name, ...values.map(value => value || '-')].join();
  const texts = new Map<number, string>();
  for (const [account, reports] of reportsIn(cycle))
    texts.set(account, `${areaNames}@@${reports.map(lineOf).join('\n')}`);
  addOwnItems(caller, { kind: 'PTM Report', record: cycle.id }, texts);
}
