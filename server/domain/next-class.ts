/** At the turn of the year whole sections go from one academic session to a later one, each student once. */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { type AcademicSession, sessionOf } from './classes.ts';
import { today } from './clock.ts';
import { chargeForClass } from './fees.ts';
import { activateSession, tellMoved } from './moves.ts';
import { leftBehindSql, type Place } from './places.ts';

export interface Step {
  from: Place;
  to: Place;
}
/**
 * The students who go one step, each by the enrolment "e" in the place that they come from. Takes `valuesOf` the
 * step.
 */
const studentsOfStepSql = `
  from enrolment e join account a on a.id = e.account
  where e.class = :fromClass and e.section is :fromSection and e.ended = 0 and a.active = 1 and a.branch = :branch`;
const valuesOf = ({ branch }: Caller, { from, to }: Step, session: AcademicSession) => ({
  branch,
  session: session.id,
  fromClass: from.class,
  fromSection: from.section,
  toClass: to.class,
  toSection: to.section,
});

/** Answers a function that tells how many students of a place have not gone on to a later session. */
export function waitingIn({ branch, head }: Caller, session: AcademicSession) {
  const counted = store.all<Pick<Place, 'class' | 'section'> & { waiting: number }>(
    `select e.class, e.section, count(*) waiting from enrolment e join account a on a.id = e.account
     where e.academic_session = :session and e.ended = 0 and a.active = 1 and a.branch = :branch and not exists (
       select 1 from enrolment where account = e.account and academic_session in (
         select id from academic_session where branch = :head and starts > :starts))
     group by e.class, e.section`,
    { branch, head, session: session.id, starts: session.starts },
  );
  return ({ class: classId, section }: Place) =>
    counted.find(one => one.class === classId && one.section === section)?.waiting ?? 0;
}
const studentsOfSessionSql = `
  select e.account from enrolment e join account a on a.id = e.account
  where a.branch = :branch and a.active = 1 and e.ended = 0 and e.academic_session = :session`;
/** How many students of a branch should be in a later class by today. */
export function waitingToday(caller: Caller) {
  const session = sessionOf(caller, caller.academicSession);
  if (!session) return 0;
  // Once the session is over all its students wait; while it runs, those who are still in an earlier one.
  const waitingSql = session.ends < today() ? studentsOfSessionSql : leftBehindSql;
  return store.one<{ waiting: number }>(`select count(*) waiting from (${waitingSql}) w`, {
    branch: caller.branch,
    session: session.id,
  })!.waiting;
}

/** Whether all students of a step have a place in the session already, and another one than the step leads to. */
export function haveGoneElsewhere(caller: Caller, step: Step, session: AcademicSession) {
  const { all, elsewhere } = store.one<{ all: number; elsewhere: number }>(
    `select count(*) "all", count(*) filter (where exists (
       select 1 from enrolment n where n.account = e.account and n.academic_session = :session
         and not (n.class = :toClass and n.section is :toSection))) elsewhere ${studentsOfStepSql}`,
    valuesOf(caller, step, session),
  )!;
  return all > 0 && elsewhere === all;
}
/**
 * Gives the students of each step their place in the session, and charges the fees of the new class if `charges` says
 * so. Students who have a place in the session keep it and are charged nothing. Answers how many went on.
 */
export const promote = (caller: Caller, steps: readonly Step[], session: AcademicSession, charges: boolean) =>
  store.transaction(() => {
    const moved = steps.flatMap(step => {
      const accounts = store
        .all<{ account: number }>(
          `insert into enrolment(account, academic_session, class, section, since)
           select e.account, cast(:session as integer), cast(:toClass as integer), cast(:toSection as integer), :today
           ${studentsOfStepSql} on conflict do nothing returning account`,
          { ...valuesOf(caller, step, session), today: today() },
        )
        .map(({ account }) => account);
      if (charges) chargeForClass(accounts, step.to.class, 'new year');
      return accounts;
    });
    if (moved.length) activateSession(caller, session.id);
    tellMoved(caller, moved);
    return moved.length;
  });
