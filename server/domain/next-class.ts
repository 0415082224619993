/** At the turn of the year whole sections go from one academic session to a later one, each student once. */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { type AcademicSession, sessionOf } from './classes.ts';
import { today } from './clock.ts';
import { chargeForClass } from './fees.ts';
import { letBegin, tellMoved } from './moves.ts';
import { leftBehindSql, type Place } from './places.ts';

const studentsInSql = `
  from enrolment e join account a on a.id = e.account
  where e.class = ? and e.section is ? and e.ended = 0 and a.active = 1 and a.branch = ?`;

/** Answers a function that tells how many students of a place have not gone on to a later session. */
export function waitingIn({ branch, head }: Caller, session: AcademicSession) {
  const counted = store.all<Pick<Place, 'class' | 'section'> & { waiting: number }>(
    `select e.class, e.section, count(*) waiting from enrolment e join account a on a.id = e.account
     where e.academic_session = ? and e.ended = 0 and a.active = 1 and a.branch = ? and not exists (
       select 1 from enrolment where account = e.account and academic_session in (
         select id from academic_session where branch = ? and starts > ?))
     group by e.class, e.section`,
    session.id,
    branch,
    head,
    session.starts,
  );
  return ({ class: classId, section }: Place) =>
    counted.find(one => one.class === classId && one.section === section)?.waiting ?? 0;
}
/** How many students of a branch should have gone on by today: their academic session is over, or another one runs. */
export function waitingToday(caller: Caller) {
  const running = sessionOf(caller, caller.academicSession);
  if (!running) return 0;
  const { branch } = caller;
  return store.one<{ waiting: number }>(
    running.ends < today()
      ? `select count(*) waiting from enrolment e join account a on a.id = e.account
         where a.branch = :branch and a.active = 1 and e.ended = 0 and e.academic_session = :session`
      : `select count(*) waiting from (${leftBehindSql}) l`,
    { branch, session: running.id },
  )!.waiting;
}

export interface Step {
  from: Place;
  to: Place;
}
/** Whether all students of a place have gone somewhere else in the session. */
export function haveGoneElsewhere({ branch }: Caller, { from, to }: Step, session: AcademicSession) {
  const { all, elsewhere } = store.one<{ all: number; elsewhere: number }>(
    `select count(*) "all", count(*) filter (where exists (
       select 1 from enrolment n where n.account = e.account and n.academic_session = ?
         and not (n.class = ? and n.section is ?))) elsewhere ${studentsInSql}`,
    session.id,
    to.class,
    to.section,
    from.class,
    from.section,
    branch,
  )!;
  return all > 0 && elsewhere === all;
}
/** Whoever has a place in the session keeps it and is charged nothing. Answers how many went on. */
export const promote = (caller: Caller, steps: readonly Step[], session: AcademicSession, charges: boolean) =>
  store.transaction(() => {
    const moved = steps.flatMap(({ from, to }) => {
      const together = store
        .all<{ account: number }>(
          `insert into enrolment(account, academic_session, class, section, since)
           select e.account, cast(? as integer), cast(? as integer), cast(? as integer), ? ${studentsInSql}
           on conflict do nothing returning account`,
          session.id,
          to.class,
          to.section,
          today(),
          from.class,
          from.section,
          caller.branch,
        )
        .map(({ account }) => account);
      if (charges) chargeForClass(together, to.class, 'new year');
      return together;
    });
    if (moved.length) letBegin(caller, session.id);
    tellMoved(caller, moved);
    return moved.length;
  });
