/**
 * The handlers of attendance. A sheet is the list of people whose attendance is taken. Of all that a page sends with
 * it, only today's letters are saved, such as "P" for present.
 */
import { staffLetters, toSheet } from '../../contract/days.ts';
import {
  attendanceService,
  checkInService,
  readNotice,
  subjectAttendanceService,
  toReport,
} from '../../contract/services/attendance.ts';
import type { Caller } from '../domain/accounts.ts';
import { colleaguesOf, sessionRegister, takeAttendance, tellMarked, whyClosed } from '../domain/attendance.ts';
import { type Group, isOfClass, placeIdOf } from '../domain/chat.ts';
import { studentsOf } from '../domain/chat-members.ts';
import { checkInOrOut, checkInRulesOf, ownTimes, setCheckInRules, timesToday } from '../domain/check-in.ts';
import { type AcademicSession, type Named, sessionBefore, sessionIdOf, sessionOf } from '../domain/classes.ts';
import { dayLength, today } from '../domain/clock.ts';
import { leaveToday } from '../domain/leave.ts';
import { calendarYear, lessonReader, lessonRegister } from '../domain/lesson-attendance.ts';
import { tellApart } from '../domain/namesakes.ts';
import { invalid, noSession, notAllowed, refuse } from '../domain/refusals.ts';
import { rulesOf } from '../domain/rules.ts';
import { serve } from '../remoting.ts';

/** The rows of a sheet. `daysOf` returns somebody's attendance, or undefined while there is none. */
const sheetRows = (people: readonly Named[], daysOf: (account: number) => string | undefined) =>
  people.map(({ id, name }) => {
    const days = daysOf(id);
    // A person has one record in a session, so the account's id also names the record.
    return { record: days === undefined ? null : id, days: days ?? null, id, name };
  });
/** Who of these people is on leave today. */
const leavesOf = (people: readonly Named[]) =>
  people.flatMap(({ id, name }) => {
    const leave = leaveToday(id);
    return leave ? [{ id, from: leave.starts, to: leave.ends, reason: leave.reason, name }] : [];
  });
const sessionRow = ({ id, starts, ends }: AcademicSession, group?: Group) => ({
  place: group ? placeIdOf(group) : null,
  session: id,
  starts,
  ends,
  className: group?.name ?? null,
});
/** The running session and the previous one: in April the office still has to count the attendance of March. */
function runningAndPreviousSession(caller: Caller, session: AcademicSession) {
  const previous = sessionBefore(caller, session);
  return previous ? [session, previous] : [session];
}
/** Returns a function that reads somebody's days of a session in the format of a sheet. */
const sheetDays = (session: AcademicSession) => (account: number) => {
  const days = sessionRegister(session).read(account);
  return days && toSheet(days, session.starts);
};

const sessionOfClass = (caller: Caller, group: Group) => sessionOf(caller, sessionIdOf(group));
const runningSession = (caller: Caller) => sessionOf(caller, caller.academicSession);

/**
 * Whether a date, as "17-Apr-2018", is at most one day from today. A page sends the date that it shows, but the server
 * always saves for today. A larger difference means that the date of the phone is wrong.
 */
const isNearToday = (date: string) => Math.abs(Date.parse(`${date} UTC`) - Date.parse(today())) <= dayLength;
const wrongPhoneDate = refuse('Please check the date of this phone');
/** Why attendance can't be saved today, or undefined if it can. */
const refusalOfDay = (caller: Caller, session: AcademicSession, date: string, group?: Group) =>
  whyClosed(caller, session, group) ?? (isNearToday(date) ? undefined : wrongPhoneDate);

/** Today's letters by account. Pages send both lists in the same order. Undefined when a letter isn't allowed. */
function lettersOf({ marked, letters }: { marked: string[]; letters: string[] }, allowed: string) {
  const isAllowed = (letter: string) => letter.length === 1 && allowed.includes(letter);
  if (marked.length !== letters.length || !letters.every(isAllowed)) return undefined;
  return new Map(marked.map((id, index) => [id, letters[index]!]));
}
/** Present, late and absent. */
const studentLetters = 'PLA';
const allStaffLetters = Object.keys(staffLetters).join('');

serve(attendanceService, {
  classSheet(caller, { group }) {
    const session = group.class && sessionOfClass(caller, group);
    if (!session) return notAllowed;
    const refusal = whyClosed(caller, session, group);
    if (refusal) return refusal;
    const people = tellApart(studentsOf(group));
    return {
      people: sheetRows(people, sheetDays(session)),
      leaves: leavesOf(people),
      sessions: [sessionRow(session, group)],
      marksLate: !!rulesOf(caller.organisation)['late marks'],
      // This call is for staff, and of the staff only the teachers of a class and administrators can open its group.
      isTeacher: true,
    };
  },
  saveClassSheet(caller, { group, date, ...sent }) {
    const session = sessionOfClass(caller, group);
    const letters = lettersOf(sent, studentLetters);
    if (!session || !letters) return invalid;
    const refusal = refusalOfDay(caller, session, date, group);
    if (refusal) return refusal;
    return takeAttendance(sessionRegister(session), studentsOf(group), letters, sent.untapped) ?? notAllowed;
  },

  staffSheet(caller, { group }) {
    const session = runningSession(caller);
    // The sheet of the staff is opened in their own chat group.
    if (isOfClass(group)) return notAllowed;
    if (!session) return noSession;
    return {
      // While no session runs, this makes the reply a refusal. The page still shows the attendance that comes with it.
      ...whyClosed(caller, session),
      people: sheetRows(tellApart(colleaguesOf(caller)), sheetDays(session)),
      sessions: runningAndPreviousSession(caller, session).map(one => sessionRow(one)),
      times: timesToday(caller).map(({ account, ...times }) => ({ id: account, ...times })),
      checksIn: !!checkInRulesOf(caller),
    };
  },
  saveStaffSheet(caller, { date, notices, ...sent }) {
    const session = runningSession(caller);
    const letters = lettersOf(sent, allStaffLetters);
    if (!session || !letters) return invalid;
    const refusal = refusalOfDay(caller, session, date);
    if (refusal) return refusal;
    const people = colleaguesOf(caller);
    if (!takeAttendance(sessionRegister(session), people, letters, sent.untapped)) return notAllowed;
    // Colleagues are told when half a day was marked for which they hadn't checked in. The office can also unlock a half
    // and leave it without a tick: then it isn't marked.
    for (const notice of new Set(notices)) {
      const { account, half, letter } = readNotice(notice);
      const isMarked = staffLetters[letter]?.includes(half);
      if (isMarked && people.some(({ id }) => String(id) === account)) tellMarked(caller, Number(account), half);
    }
    return {};
  },
  staffReport(caller, { kind, session }) {
    if (kind === 'times') return { rows: timesToday(caller).map(toReport.times) };
    const daysOf = sheetDays(session);
    return { rows: colleaguesOf(caller).map(({ id }) => toReport.days({ account: id, days: daysOf(id) ?? null })) };
  },

  ownAttendance(caller) {
    const session = runningSession(caller);
    if (!session) return noSession;
    const rules = checkInRulesOf(caller);
    const times = ownTimes(caller);
    const [ownRow] = sheetRows([{ id: caller.account, name: '' }], sheetDays(session));
    const sessions = runningAndPreviousSession(caller, session);
    const previousSessions = sessions.slice(1);
    return {
      // As in `staffSheet`, a refusal comes with the attendance.
      ...whyClosed(caller, session),
      records: ownRow?.record ? [{ ...ownRow, came: times?.came ?? null, left: times?.left ?? null }] : [],
      before: previousSessions.map(one => ({ days: sheetDays(one)(caller.account) ?? null })),
      checkIn: rules ? [rules] : [],
      sessions: sessions.map(one => sessionRow(one)),
    };
  },
  checkIn(caller, { direction }) {
    const session = runningSession(caller);
    if (!session) return noSession;
    const rules = checkInRulesOf(caller);
    if (!rules) return invalid;
    const refusal = whyClosed(caller, session);
    if (refusal) return refusal;
    const time = checkInOrOut(caller, session, rules, direction);
    return time ? { time } : refuse('Please check in first');
  },
});

serve(subjectAttendanceService, {
  subjectSheet(_, { group, subject }) {
    if (subject.class !== group.class) return notAllowed;
    const people = tellApart(studentsOf(group));
    const year = today().slice(0, 4);
    return {
      people: sheetRows(people, lessonReader(group.section, subject)),
      leaves: leavesOf(people),
      sessions: [
        // Lessons are not counted by academic sessions, but by calendar years.
        { place: placeIdOf(group), session: year, ...calendarYear(year), className: group.name },
      ],
    };
  },
  saveSubjectSheet(_, { group, subject, date, ...sent }) {
    const letters = lettersOf(sent, studentLetters);
    if (subject.class !== group.class) return notAllowed;
    if (!letters) return invalid;
    if (!isNearToday(date)) return wrongPhoneDate;
    return (
      takeAttendance(lessonRegister(group.section, subject), studentsOf(group), letters, sent.untapped) ?? notAllowed
    );
  },
});

const isCoordinate = (typed: string, highest: number) => typed.trim() !== '' && Math.abs(Number(typed)) <= highest;

serve(checkInService, {
  checkInRules(caller) {
    const rules = checkInRulesOf(caller);
    return { rules: rules ? [rules] : [] };
  },
  saveCheckInRules(caller, { latitude, longitude, range, starts, latest, ends }) {
    const isPosition = isCoordinate(latitude, 90) && isCoordinate(longitude, 180);
    const isRange = Number.isInteger(range) && range >= 0 && range < 100_000;
    const areTimesInOrder = starts <= latest && latest < ends;
    if (!isPosition || !isRange || !areTimesInOrder) return invalid;
    setCheckInRules(caller, { latitude: Number(latitude), longitude: Number(longitude), range, starts, latest, ends });
    return {};
  },
});
