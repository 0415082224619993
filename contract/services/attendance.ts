/**
 * Attendance: the sheets of a class and of the staff, and colleagues who check in by place. A sheet names its people by
 * their account; `days` has a letter for each day, and `codes` are those of today. What is saved is that one day, for
 * the people and codes of a sheet: all that a page sends beside them only repeats it.
 */
import { as, type ReplyOf, reads, service, sets, valued } from '../service.ts';

const rows = 'record? days? id name';
const session = 'section? session starts ends className?';
const leaves = 'id from to reason name';
/** `records`: the ids of the rows that have one; `mode`: "O" when all of them do. */
const students = 'ids[] records[] session section:classGroup days[] notified[] codes[] absent[] present[] late[]';
const about = 'presentNames[] lateNames[] absentNames[] date className $bid $hbid mode $eovid type';
const colleagues = 'ids[] records[] session days[] notified[] codes[] absent[] present[] late[] first[] second[]';

export const attendanceService = service('dwrChatService', {
  /** `marksLate`: lateness is marked. `isTeacher`: the caller teaches the class. */
  classSheet: reads('getStuAttList', 'staff', 'group:group branch type $role $eovid', {
    people: `attList: ${rows}`,
    leaves: `lvList: ${leaves}`,
    sessions: `curSes: ${session}`,
    marksLate: valued('yes', 'sett'),
    isTeacher: valued('1/0', 'clst'),
  }),
  /** `notify`: not when today was taken before. */
  saveClassSheet: sets(
    'updateOvAttendance',
    'staff',
    `${students} ${about} absentCount# presentCount# lateCount# notify:yes`,
  ),

  /** `sessions`: also the last one, whose months can be counted. `checksIn`: staff check in, `times` has today's times. */
  staffSheet: reads('getEmpAttList', 'chat', 'group:group branch type', {
    people: `attList: ${rows}`,
    sessions: `curSes: ${session}`,
    times: 'attSett: id came? left?',
    checksIn: valued('1/0', 'xl'),
  }),
  /** `notices`: halves that were marked without a check-in, as "57:fhf:fh". */
  saveStaffSheet: sets(
    'updateOvAttendanceEmp',
    'chat',
    `${colleagues} date $bid $hbid mode $eovid type notices[] notify:yes`,
  ),
  /** `kind` "1": today's times, in rows of id, came and left; "2": the session's days, in rows of nothing, days and id. */
  staffReport: reads('getAttRecTdy', 'chat', '$bid $otype kind session:session', { rows: 'schRes: one? two? three?' }),

  /** The caller's own days, `before` those of the last session; `checkIn` says where and when the branch's staff check in. */
  ownAttendance: reads('getEmpAtt', 'staff', '$eovid $bid $hbid $otype', {
    records: 'attList: record? days? id _ came? left?',
    before: 'attBefore: days?',
    checkIn: 'attSett: latitude longitude range# starts latest ends',
    sessions: `curSes: ${session}`,
  }),
  /** `direction`: "1" in, "2" out. Answers the time. */
  checkIn: sets(
    'updEmpSmtAtt',
    'staff',
    'starts latest ends session sessionStarts sessionEnds days record id came left direction:1|2 $otype $eovid $bid',
    { time: as<string>('xl') },
  ),
});
export type StaffSheet = ReplyOf<typeof attendanceService, 'staffSheet'>;
export type StaffReport = ReplyOf<typeof attendanceService, 'staffReport'>['rows'];
export type OwnAttendance = ReplyOf<typeof attendanceService, 'ownAttendance'>;

/** A coaching institute takes attendance in each subject. */
export const lessonService = service(
  'dwrChatService',
  {
    lessonSheet: reads('getStuAttListC', 'staff', 'group:group branch subject:subject type', {
      people: `attList: ${rows}`,
      leaves: `lvList: ${leaves}`,
      sessions: `curSes: ${session}`,
    }),
    saveLessonSheet: sets('updateOvAttendanceC', 'staff', `${students} ${about} subject:subject subjectName`),
  },
  'Orvell',
  'C',
);
export type LessonSheet = ReplyOf<typeof lessonService, 'lessonSheet'>;

/** Where and when the staff of a branch check in; times are "HH:MM", the range is in metres. */
export const checkInService = service('dwrFCMService', {
  checkInRules: reads('getSmrtAttSett', 'admin', '$bid $otype', {
    rules: 'mrkList: latitude longitude range starts latest ends',
  }),
  saveCheckInRules: sets(
    'addSmrtAttSett',
    'admin',
    '$bid latitude longitude range# starts:time latest:time ends:time $otype',
  ),
});
