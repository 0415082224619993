/**
 * The people of a branch: students by class and section, staff, their details and rights. A place is a section, or a
 * class that has none; in a coaching institute a batch of a course. A member is a student or a colleague. `other` is a
 * person's second phone number. `phones` is the main number, or both as in "9000000001,9000000002".
 */
import { orgTypes } from '../records.ts';
import { adds, as, columnList, does, type RowOf, reads, service, sets, takesBack, valued } from '../service.ts';

const documentType = 'type:addressProof-1|idProof-2|marksheet-3|other-4' as const;
export const documentTypeNames = {
  addressProof: 'Address Proof',
  idProof: 'ID Proof',
  marksheet: 'Marksheet',
  other: 'Others',
} as const;
export type DocumentType = keyof typeof documentTypeNames;

/**
 * The rights to look after students and staff. Methods for both take either right. The server then checks that it is
 * the right for the student or colleague whom the call is about.
 */
const managers = ['students', 'colleagues'] as const;
export const bloodGroups = ['A+', 'A-', 'B+', 'B-', 'AB+', 'AB-', 'O+', 'O-'];

const mainDetails = 'first last phones mail $bid $otype member:member role from:place? to:place? mother father address';
/**
 * The parameters of a change. `changed` lists the changed fields by their names in the form, as in "name,phone", so that
 * two people who save the same record don't undo each other's changes. `code` is the one-time password that was sent to
 * the caller's own new number. `from` and `to` are the old and the new place of a student who changes to another class or
 * section.
 */
const changedDetails = `${mainDetails} changed? code? gender? birth? blood? postcode?` as const;
const newStudent = 'admissionId:words18 first last gender:M|F|T phones $session classId place:place birth fee:yes';
const staffDetails = 'mother? father? address? gender? birth? blood? postcode?';
const ownProfile = columnList(
  'name',
  'phone',
  'mail?',
  'photo?',
  'other?',
  /** A student's admission id or a colleague's employee id. */
  'registration?',
  'mother?',
  'father?',
  'birth?',
  'gender?',
  'address?',
  'bloodGroup?',
  'place?',
  /** Set while the second number waits to be confirmed with `proveOther`. */
  'unproved:yes?',
);

/** The code of a refusal: the number is not proved yet, and a one-time password has been sent to it. */
export const unprovedNumber = 12_347;

export const peopleService = service('dwrCoachingOVService', {
  /** `ended` marks students who have left. */
  students: reads('getStuList', 'students', 'place:place $bid $otype $session', {
    students:
      'schRes: id name phone mail? ended:1/0? photo? mother? father? address? other? gender? birth? blood? postcode?',
  }),
  /**
   * When people change the number that they sign in with, the reply's `number` is the signed id of the new one. Phones
   * need it for the next sign-in, as the `numberKey` of `login.ts`.
   */
  changeDetails: sets('updDetails', managers, changedDetails, { number: as<string | undefined>() }),
  endStudents: takesBack('terminateStudent', 'students', 'students:student[] reason:words500 $eovid $bid $otype'),
  takeBackStudent: takesBack('revertTer', 'students', 'place? student:student $eovid $bid $otype'),

  /** The next free admission id of a year. */
  nextAdmissionId: reads('getAdmId', 'addStudent', 'year $bid $otype', { id: as<string | null>('res') }),
  /**
   * `day` is the day of admission, and `fee` charges the admission fee. The `key` in the reply is the signed id of the
   * new student.
   */
  admitStudent: adds(
    'setStudentDetailsS',
    'addStudent',
    `${newStudent} $bid $hbid $otype $eovid day mother father address mail blood?`,
    {
      key: as<string>('xl'),
      id: as<number>('lastInsertId'),
    },
  ),

  /** `ended` marks people who no longer work here. Only administrators can open the details of an administrator. */
  staff: reads('getEmpList', 'colleagues', '$bid $otype', {
    staff: `schRes: id name phone ended:1/0 mail? photo? other? ${staffDetails} isAdministrator:yes=adm?`,
  }),
  addColleague: adds('setEmpDetails', 'colleagues', 'first last phones mail $bid $otype $eovid birth gender blood?', {
    id: as<number>('lastInsertId'),
  }),
  /** Ends somebody's time at the branch, or takes the person back when `ends` is false. */
  endMember: sets('updStat', managers, 'member:member ends:yes role $bid $otype'),
  /** Changes only the rights in which `access` differs from `before`: colleagues may have changed others meanwhile. */
  changeRights: sets('updEmpAccess', 'colleagues', 'member:member access $bid $otype before?'),

  /**
   * `rights` are the rights of staff, `enrolments` the batches of a coaching student: `ended` marks one that was left.
   */
  details: reads('getEmpDtls', managers, 'role member:member $bid $otype', {
    documents: `schRes: file name _ ${documentType}`,
    enrolments: 'subLst: id course batch since? ended:1/0 batchId',
    rights: as<string | null>('xl'),
    /** Set for administrators, who have all rights. */
    isAdministrator: valued('yes?', 'adm'),
  }),
  addDocument: adds('saveDocument', managers, `file:upload name ${documentType} member:member $otype`),
  changeDocument: sets('updDocument', managers, `${documentType} document:document $otype`),
  deleteDocument: takesBack('delDocument', managers, 'document:document $otype'),
  /** People change their own photo, or the photo of somebody whose details they look after. */
  changePhoto: sets('updPhoto', 'anyone', 'file:upload person:photoOwner $otype'),
  /** The caller's own profile. */
  profile: reads('getProfile', 'anyone', '$ovid $otype $sid $role', { people: `schRes: ${ownProfile}` }),
  /**
   * Confirms the caller's second number. The first call has no `code`, and sends a one-time password to the number. The
   * second call has this password as its `code`. From then on one-time passwords go to the second number too.
   */
  proveOther: does('proveAltNo', 'anyone', 'code?'),
});
export type Enrolment = RowOf<typeof peopleService, 'details', 'enrolments'>;
export type Profile = RowOf<typeof peopleService, 'profile', 'people'>;
export type Colleague = RowOf<typeof peopleService, 'staff', 'staff'>;
export type PersonDocument = RowOf<typeof peopleService, 'details', 'documents'>;
export type StudentRow = RowOf<typeof peopleService, 'students', 'students'>;

const placeColumns = columnList(
  'className',
  'name',
  'id',
  'students#',
  'classId',
  /** Set when the place has students and all of them were promoted. */
  'promoted:yes?',
  /** How many of the `students` still wait for a promotion. With `counts: 'everybody'` it is all of them. */
  'waiting#',
  /** Set for a place of an earlier session. */
  'earlier:yes?',
);
/** For schools alone: in a coaching institute the same method name reads batches. */
export const placeService = service(
  'dwrCoachingOVService',
  {
    /** The classes and sections of a session, and those of earlier sessions in which students still wait. */
    places: reads(
      'getStuLstBtch',
      ['students', 'addStudent', 'addSms', 'addFee', 'promotion'],
      'counts:waiting-1|everybody-2 $bid $otype $session',
      {
        places: `schRes: ${placeColumns}`,
      },
    ),
  },
  { onlyFor: orgTypes.school },
);
export type SchoolPlace = RowOf<typeof placeService, 'places', 'places'>;

/** The columns of a person; `key` is the signed id. */
const personColumns =
  'name=firstName id=ovId key=xd place=sectionId? classId=courseId? className=clsName? placeName=secName?';
const detailColumns =
  'father=fatherName? mother=motherName? registration=regNo? bloodGroup=bloodGroup? address=address1?';
const studentColumns = 'gender=gender? birth=dob? photo=photoUrl? phones=contactNo balance=fees';
/** The rights of which any one opens the profile of a student. */
export const profileReaders = ['search', 'students', 'addStudent', 'addFee', 'dues'] as const;

/** Writes an academic session as "12@2026-04-01@2027-03-31": its id, first and last day. */
export const sessionText = ({ id, starts, ends }: Record<'id' | 'starts' | 'ends', string | number>) =>
  [id, starts, ends].join('@');
export const sessionIdIn = (text: string) => text.split('@')[0] ?? '';

/** The most people that a search returns. Whoever types more letters finds the others. */
export const searchLimit = 100;
/** The search for people, and the profile of a student. */
export const profileService = service('dwrChatService', {
  /** `session` is a `sessionText`: the page sends the session that it works in, and gets the one that was searched. */
  search: reads('dashSearch', 'search', '$otype $hbid text session', {
    people: `userDetailsList: role=role ${personColumns} phones=contactNo`,
    session: as<string>('sesId'),
  }),
  student: reads('getUsrDtls', profileReaders, 'student:student session role $bid place $otype', {
    students: `userDetailsList: ${detailColumns} ${studentColumns}`,
    /** The other students with the same phone number, who are mostly brothers and sisters. */
    siblings: `relList: ${personColumns}`,
    /** Attendance, a letter for each day from `attendanceStarts` on. */
    attendance: as<string>('att'),
    /** The first day of the student's session. Until somebody promotes the student, this is the previous session. */
    attendanceStarts: as<string | null>('attStart'),
    /** Set when the student was promoted to a later session, and so pays the fees there. */
    promoted: valued('1/0?', 'nxtSec'),
  }),
  remarks: reads('getRmkList', profileReaders, 'student:student $bid $otype', {
    remarks: 'suggestionList: author=description text=title time=createdDate',
  }),
  addRemark: adds('addRmk', profileReaders, 'student:student text:words500 $bid $otype $eovid'),
  /** Where a message to a single student is sent: the chat group of the class, and the student's id in it. */
  addressee: reads('getUsrChtDtls', profileReaders, 'student:student $otype $bid place', {
    group: as<string>('orgId'),
    id: as<string>('byId'),
  }),
});
export type FoundPerson = RowOf<typeof profileService, 'search', 'people'>;
export type Remark = RowOf<typeof profileService, 'remarks', 'remarks'>;
