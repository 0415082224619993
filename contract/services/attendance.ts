/**
 * Attendance: the sheets of a class and of the staff, and colleagues who check in by place. A sheet names its people by
 * their account; `days` has a letter for each day (`days.ts`), and `codes` are those of today. What is saved is that
 * one day, for the people and codes of a sheet: all that a page sends beside them only repeats it.
 */
import { as, type ReplyOf, reads, service, sets, valued } from '../service.ts';

const personRow = 'record? days? id name';
const sessionRow = 'place? session starts ends className?';
const leaveRow = 'id from to reason name';
/** `records`: the ids of the rows that have one. */
const students = 'ids[] records[] session group:classGroup days[] notified[] codes[] absent[] present[] late[]';
const colleagues = 'ids[] records[] session days[] notified[] codes[] absent[] present[] late[] first[] second[]';
/** `known`: all of the rows have a record. */
const page = '$bid $hbid known:O/N $eovid type';
const names = `presentNames[] lateNames[] absentNames[] date className ${page}`;

export const attendanceService = service('dwrChatService', {
  /** `marksLate`: lateness is marked. `isTeacher`: the caller teaches the class. */
  classSheet: reads('getStuAttList', 'staff', 'group:group branch type $role $eovid', {
    people: `attList: ${personRow}`,
    leaves: `lvList: ${leaveRow}`,
    sessions: `curSes: ${sessionRow}`,
    marksLate: valued('yes', 'sett'),
    isTeacher: valued('1/0', 'clst'),
  }),
  /** `notify`: not when today was taken before. */
  saveClassSheet: sets(
    'updateOvAttendance',
    'staff',
    `${students} ${names} absentCount# presentCount# lateCount# notify:yes`,
  ),

  /**
   * `sessions`: also the last one, whose months can be counted. `checksIn`: staff check in, `times` has today's times.
   */
  staffSheet: reads('getEmpAttList', 'chat', 'group:group branch type', {
    people: `attList: ${personRow}`,
    sessions: `curSes: ${sessionRow}`,
    times: 'attSett: id came? left?',
    checksIn: valued('1/0', 'xl'),
  }),
  /** `notices`: halves that were marked without a check-in, as `toNotice` writes them. */
  saveStaffSheet: sets('updateOvAttendanceEmp', 'chat', `${colleagues} date ${page} notices[] notify:yes`),
  /**
   * Today's times, or the days of a session. Both come in the same three columns: `toReport` and `readReport` name
   * them.
   */
  staffReport: reads('getAttRecTdy', 'chat', '$bid $otype kind:times-1|days-2 session:session', {
    rows: 'schRes: first? second? third?',
  }),

  /**
   * The caller's own days, `before` those of the last session; `checkIn` says where and when the branch's staff check
   * in.
   */
  ownAttendance: reads('getEmpAtt', 'staff', '$eovid $bid $hbid $otype', {
    records: 'attList: record? days? id _ came? left?',
    before: 'attBefore: days?',
    checkIn: 'attSett: latitude longitude range# starts latest ends',
    sessions: `curSes: ${sessionRow}`,
  }),
  /** Answers the time. */
  checkIn: sets(
    'updEmpSmtAtt',
    'staff',
    'starts latest ends session sessionStarts sessionEnds days record id came left direction:in-1|out-2 $otype $eovid $bid',
    { time: as<string>('xl') },
  ),
});
export type StaffSheet = ReplyOf<typeof attendanceService, 'staffSheet'>;
export type OwnAttendance = ReplyOf<typeof attendanceService, 'ownAttendance'>;

export type Half = 'first' | 'second';
const halfSigns = { first: ':fh', second: ':sh' } as const;
/** As "57:fhf:fh": somebody's account, the half, the letter of the day, the half again. */
export const toNotice = (account: string, half: Half, letter: string) => [account, letter, ''].join(halfSigns[half]);
export function readNotice(text: string): { account: string; half: Half } {
  const [account = '', , sign] = text.split(':');
  return { account, half: `:${sign}` === halfSigns.first ? 'first' : 'second' };
}

type ReportRows = ReplyOf<typeof attendanceService, 'staffReport'>['rows'];
/** What a report tells of a colleague: when they came and left today, or their days of a session. */
export interface StaffReport {
  account: string | number;
  came?: string | null;
  left?: string | null;
  days?: string | null;
}
export const toReport = {
  times: ({ account, came = null, left = null }: StaffReport) => ({ first: account, second: came, third: left }),
  days: ({ account, days = null }: StaffReport) => ({ first: null, second: days, third: account }),
};
export const readReport = {
  times: (rows: ReportRows): StaffReport[] =>
    rows.map(({ first, second, third }) => ({ account: first ?? '', came: second, left: third })),
  days: (rows: ReportRows): StaffReport[] => rows.map(({ second, third }) => ({ account: third ?? '', days: second })),
};

/** A coaching institute takes attendance in each subject. */
export const lessonService = service(
  'dwrChatService',
  {
    lessonSheet: reads('getStuAttListC', 'staff', 'group:group branch subject:subject type', {
      people: `attList: ${personRow}`,
      leaves: `lvList: ${leaveRow}`,
      sessions: `curSes: ${sessionRow}`,
    }),
    saveLessonSheet: sets('updateOvAttendanceC', 'staff', `${students} ${names} subject:subject subjectName`),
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
