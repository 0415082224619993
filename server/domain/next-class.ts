/** Promotion: at the turn of the year the students of whole sections get a place in a later academic session. */
import { standardClasses } from '../../contract/services/classes.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { type AcademicSession, sessionOf } from './classes.ts';
import { today } from './clock.ts';
import { chargeForClass } from './fees.ts';
import { activateSession, tellMoved } from './moves.ts';
import { leftBehindSql, type Place } from './places.ts';

/** One line of a promotion: the students of one place go on to another. */
export interface Step {
  from: Place;
  to: Place;
}
/**
 * SQL for the students whom a step promotes; `e` is their enrolment in the place that they come from. `stepValues` has
 * the values of its parameters, and those of the place and session to which the students go.
 */
const studentsOfStepSql = `
  from enrolment e join account a on a.id = e.account
  where e.class = :fromClass and e.section is :fromSection and e.ended = 0 and a.active = 1 and a.branch = :branch`;
const stepValues = ({ branch }: Caller, { from, to }: Step, session: AcademicSession) => ({
  branch,
  session: session.id,
  fromClass: from.class,
  fromSection: from.section,
  toClass: to.class,
  toSection: to.section,
});

/** Returns a function that tells how many students of a place in this session have no place in a later one yet. */
export function waitingCounter({ branch, head }: Caller, session: AcademicSession) {
  const counts = store.all<Pick<Place, 'class' | 'section'> & { waiting: number }>(
    `select e.class, e.section, count(*) waiting from enrolment e join account a on a.id = e.account
     where e.academic_session = :session and e.ended = 0 and a.active = 1 and a.branch = :branch and not exists (
       select 1 from enrolment where account = e.account and academic_session in (
         select id from academic_session where branch = :head and starts > :starts))
     group by e.class, e.section`,
    { branch, head, session: session.id, starts: session.starts },
  );
  return ({ class: classId, section }: Place) =>
    counts.find(one => one.class === classId && one.section === section)?.waiting ?? 0;
}
/** SQL for the students of :branch who have a place in :session. */
const studentsOfSessionSql = `
  select e.account, e.class from enrolment e join account a on a.id = e.account
  where a.branch = :branch and a.active = 1 and e.ended = 0 and e.academic_session = :session`;
/** The year of school of a standard class: 12 for "Class 12 - Arts", and 0 for all classes below Class 1. */
function schoolYearOf({ level }: { level: number }) {
  const label = standardClasses.find(([standardLevel]) => standardLevel === level)?.[1];
  return Number(/^Class (\d+)/.exec(label ?? '')?.[1] ?? 0);
}
/** How many students of the caller's branch should be in a later class by today. */
export function countStudentsToPromote(caller: Caller) {
  const session = sessionOf(caller, caller.academicSession);
  if (!session) return 0;
  const isOver = session.ends < today();
  // After the end of the session all its students wait for the next one. Until then only those wait who were left
  // behind in an earlier session.
  const waiting = store.all<{ level: number; students: number }>(
    `select c.level, count(*) students from (${isOver ? studentsOfSessionSql : leftBehindSql}) w
       join class c on c.id = w.class group by c.level`,
    { branch: caller.branch, session: session.id },
  );
  const classes = store.all<{ level: number }>('select level from class where academic_session = ?', session.id);
  const lastYear = Math.max(...classes.map(schoolYearOf));
  // Once the others are promoted, students of the last class have finished school. Below Class 1 nobody can tell which
  // class is the last.
  const hasFinished = (year: number) => !isOver && lastYear > 0 && year >= lastYear;
  return waiting.reduce((sum, row) => (hasFinished(schoolYearOf(row)) ? sum : sum + row.students), 0);
}

/** Whether all students of a step have a place in the target session already, but another one than the step's. */
export function haveGoneElsewhere(caller: Caller, step: Step, session: AcademicSession) {
  const { all, elsewhere } = store.one<{ all: number; elsewhere: number }>(
    `select count(*) "all", count(*) filter (where exists (
       select 1 from enrolment later where later.account = e.account and later.academic_session = :session
         and not (later.class = :toClass and later.section is :toSection))) elsewhere ${studentsOfStepSql}`,
    stepValues(caller, step, session),
  )!;
  return all > 0 && elsewhere === all;
}
/**
 * Gives the students of each step their place in the session, and with `chargesFees` charges them the fees of the new
 * class. Students who have a place in the session keep it and are charged nothing. Returns how many were promoted.
 */
export const promote = (caller: Caller, steps: readonly Step[], session: AcademicSession, chargesFees: boolean) =>
  store.transaction(() => {
    const moved = steps.flatMap(step => {
      // The casts tell PostgreSQL the types of the selected values.
      const accounts = store
        .all<{ account: number }>(
          `insert into enrolment(account, academic_session, class, section, since)
           select e.account, cast(:session as integer), cast(:toClass as integer), cast(:toSection as integer), :today
           ${studentsOfStepSql} on conflict do nothing returning account`,
          { ...stepValues(caller, step, session), today: today() },
        )
        .map(({ account }) => account);
      if (chargesFees) chargeForClass(accounts, step.to.class, 'new year');
      return accounts;
    });
    // A session that has students begins by itself on its first day.
    if (moved.length) activateSession(caller, session.id);
    tellMoved(caller, moved);
    return moved.length;
  });
