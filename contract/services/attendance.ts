/**
 * Attendance: the sheets of a class and of the staff, and the check-in of colleagues. `days` is a text with a letter
 * for each day, as `days.ts` describes. To save a sheet, a page sends the accounts that were `marked`, and today's
 * `letters` in the same order. `untapped` has those of them whose letter nobody has chosen: who was not marked yet counts
 * as present, for example. The server ignores the other lists of people, which repeat the same letters. `type` is the
 * institute's type, one of `orgTypes`.
 */
import { orgTypes } from '../records.ts';
import { as, type ReplyOf, reads, service, sets, valued } from '../service.ts';

/**
 * `id` is the person's account, and `record` the id of the stored attendance. `record` and `days` are null until
 * attendance is first taken for that person.
 */
const personRow = 'record? days? id name';
/**
 * The reply to a saved sheet of students. `isOutdated`: a colleague has marked somebody in the same moment, and that letter
 * stays, so the page has to load the sheet again.
 */
const savedSheet = { isOutdated: as<boolean | undefined>('outdated') };
/** `place` and `className` are the class or section of a class's sheet. They are null in the sheet of the staff. */
const sessionRow = 'place? session starts ends className?';
/** `id` is the account of the student who is on leave. */
const leaveRow = 'id from to reason name';
/** `records` has the `record` of each row that has one. */
const studentLists = 'ids[] records[] session group:classGroup days[] marked[] letters[] absent[] present[] late[]';
/** `first` and `second` are the colleagues who were present only in that half of the day. */
const colleagueLists = 'ids[] records[] session days[] marked[] letters[] absent[] present[] late[] first[] second[]';
const sheetParams = '$bid $hbid allHaveRecords:O/N $eovid type';
const nameLists = 'presentNames[] lateNames[] absentNames[]';

export const attendanceService = service('dwrChatService', {
  /** `marksLate`: the institute marks students who come late. `isTeacher`: the caller teaches the class. */
  classSheet: reads('getStuAttList', 'staff', 'group:group branch type $role $eovid', {
    people: `attList: ${personRow}`,
    leaves: `lvList: ${leaveRow}`,
    sessions: `curSes: ${sessionRow}`,
    marksLate: valued('yes', 'sett'),
    isTeacher: valued('1/0', 'clst'),
  }),
  /** `notify` is false when today's attendance was taken before. */
  saveClassSheet: sets(
    'updateOvAttendance',
    'staff',
    `${studentLists} ${nameLists} date className ${sheetParams} absentCount# presentCount# lateCount# notify:yes untapped[]`,
    savedSheet,
  ),

  /**
   * `sessions` has the running session and the previous one. `checksIn` says whether the staff of this branch check in.
   * `times` has today's check-in times, each with the colleague's account as `id`. While no session runs, the reply is a
   * refusal that has all of this too: the attendance of the last session can still be read.
   */
  staffSheet: reads('getEmpAttList', 'chat', 'group:group branch type', {
    people: `attList: ${personRow}`,
    sessions: `curSes: ${sessionRow}`,
    times: 'attSett: id came? left?',
    checksIn: valued('1/0', 'xl'),
  }),
  /** `notices` name the halves of a day that were marked without a check-in, as `toNotice` writes them. */
  saveStaffSheet: sets(
    'updateOvAttendanceEmp',
    'chat',
    `${colleagueLists} date ${sheetParams} notices[] notify:yes untapped[]`,
  ),
  /**
   * Today's check-in times, or the days of a session. Both are sent in the same three columns, which `toReport` fills
   * and `readReport` reads.
   */
  staffReport: reads('getAttRecTdy', 'chat', '$bid $otype kind:times-1|days-2 session:session', {
    rows: 'schRes: first? second? third?',
  }),

  /**
   * The caller's own days in the running session, and as `before` in the previous one. `checkIn` says where and when
   * the staff check in: who comes after `latest` is late. Like `staffSheet`, a refusal has all of this too.
   */
  ownAttendance: reads('getEmpAtt', 'staff', '$eovid $bid $hbid $otype', {
    records: 'attList: record? days? id _ came? left?',
    before: 'attBefore: days?',
    checkIn: 'attSett: latitude longitude range# starts latest ends',
    sessions: `curSes: ${sessionRow}`,
  }),
  /** The server uses only `direction`, and returns the recorded time, "HH:MM". */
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
/** "57:fhP:fh" for account 57, the first half and the letter "P". The parts are "57", ":fh", "P" and ":fh". */
export const toNotice = (account: string, half: Half, letter: string) =>
  [account, halfSigns[half], letter, halfSigns[half]].join('');
export function readNotice(text: string): { account: string; half: Half; letter: string } {
  const [account = '', signAndLetter = ''] = text.split(':');
  return { account, half: text.endsWith(halfSigns.first) ? 'first' : 'second', letter: signAndLetter.slice(-1) };
}

type ReportRows = ReplyOf<typeof attendanceService, 'staffReport'>['rows'];
/** A colleague's row of a report: today's times of coming and leaving, or the days of a session. */
export interface StaffReport {
  account: string | number;
  came?: string | null;
  left?: string | null;
  days?: string | null;
}
/** Writes the rows of the two reports into the three columns that are sent. `readReport` reads them. */
export const toReport = {
  times: ({ account, came = null, left = null }: StaffReport) => ({ first: account, second: came, third: left }),
  days: ({ account, days = null }: StaffReport) => ({ first: null, second: days, third: account }),
};
export const readReport = {
  times: (rows: ReportRows): StaffReport[] =>
    rows.map(({ first, second, third }) => ({ account: first ?? '', came: second, left: third })),
  days: (rows: ReportRows): StaffReport[] => rows.map(({ second, third }) => ({ account: third ?? '', days: second })),
};

/** Attendance of a coaching institute, which is taken for each subject. */
export const subjectAttendanceService = service(
  'dwrChatService',
  {
    subjectSheet: reads('getStuAttListC', 'staff', 'group:group branch subject:subject type', {
      people: `attList: ${personRow}`,
      leaves: `lvList: ${leaveRow}`,
      sessions: `curSes: ${sessionRow}`,
    }),
    saveSubjectSheet: sets(
      'updateOvAttendanceC',
      'staff',
      `${studentLists} ${nameLists} date className ${sheetParams} subject:subject subjectName untapped[]`,
      savedSheet,
    ),
  },
  { onlyFor: orgTypes.coaching },
);
export type SubjectSheet = ReplyOf<typeof subjectAttendanceService, 'subjectSheet'>;

/**
 * The settings for where and when the staff of a branch check in. Times are "HH:MM", the range is in metres. Who comes
 * after `latest` is late.
 */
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
