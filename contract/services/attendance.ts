/**
 * Attendance: the sheets of a class and of the staff, and colleagues who check in by place. A sheet names its people by
 * their account; `days` has a letter for each day, and `codes` are those of today. What is saved is that one day, for
 * the people and codes of a sheet: all that a page sends beside them only repeats it.
 */
import { as, method, service } from '../service.ts';

const rows = 'record? days? id name';
const session = 'section? session starts ends className?';
const leaves = 'id from to reason name';
/** `records`: the ids of the rows that have one; `mode`: "O" when all of them do. */
const students = 'ids[] records[] session section:classGroup days[] notified[] codes[] absent[] present[] late[]';
const about = 'presentNames[] lateNames[] absentNames[] date className $bid $hbid mode $eovid type';
const colleagues = 'ids[] records[] session days[] notified[] codes[] absent[] present[] late[] first[] second[]';

export const attendanceService = service('dwrChatService', {
  /** `sett` "Y": lateness is marked. `clst` "1": the caller teaches the class. */
  getStuAttList: method('staff', 'group:group branch type $role $eovid', {
    attList: rows,
    lvList: leaves,
    curSes: session,
    sett: as<string>(),
    clst: as<string>(),
  }),
  /** `notify`: "N" when today was taken before. */
  updateOvAttendance: method('staff', `${students} ${about} absentCount# presentCount# lateCount# notify`),

  /** `xl` "1": staff check in, and `attSett` has today's times. */
  getEmpAttList: method('mChat', 'group:group branch type', {
    attList: rows,
    curSes: session,
    attSett: 'id came? left?',
    xl: as<string>(),
  }),
  /** `notices`: halves that were marked without a check-in, as "57:fhf:fh". */
  updateOvAttendanceEmp: method('mChat', `${colleagues} date $bid $hbid mode $eovid type notices[] notify`),
  /** `kind` "1": today's times, in rows of id, came and left; "2": the session's days, in rows of nothing, days and id. */
  getAttRecTdy: method('mChat', '$bid $otype kind session:session', { schRes: 'one? two? three?' }),

  /** The caller's own days; `attSett` says where and when the branch's staff check in. */
  getEmpAtt: method('staff', '$eovid $bid $hbid $otype', {
    attList: 'record? days? id _ came? left?',
    attSett: 'latitude longitude range starts latest ends',
    curSes: session,
  }),
  /** `direction`: "1" in, "2" out. Answers the time. */
  updEmpSmtAtt: method(
    'staff',
    'starts latest ends session sessionStarts sessionEnds days record id came left direction $otype $eovid $bid',
    { xl: as<string>() },
  ),
});

/** A coaching institute takes attendance in each subject. */
export const lessonService = service(
  'dwrChatService',
  {
    getStuAttListC: method('staff', 'group:group branch subject:subject type', {
      attList: rows,
      lvList: leaves,
      curSes: session,
    }),
    updateOvAttendanceC: method('staff', `${students} ${about} subject:subject subjectName`),
  },
  'Orvell',
  'C',
);

/** Where and when the staff of a branch check in; times are "HH:MM", the range is in metres. */
export const checkInService = service('dwrFCMService', {
  getSmrtAttSett: method('admin', '$bid $otype', { mrkList: 'latitude longitude range starts latest ends' }),
  addSmrtAttSett: method('admin', '$bid latitude longitude range# starts latest ends $otype'),
});
