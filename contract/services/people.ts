/**
 * The people of a branch: students by class and section, staff, their details and rights. A place is a section, or a
 * class that has none; in a coaching institute a batch of a course. Numbers go to the server as the main one and, after
 * a ",", the other one.
 */
import { adds, as, does, type RowOf, reads, service, sets, takesBack, valued } from '../service.ts';

const documentType = 'type:addressProof-1|idProof-2|marksheet-3|other-4' as const;
export const documentTypeNames = {
  addressProof: 'Address Proof',
  idProof: 'ID Proof',
  marksheet: 'Marksheet',
  other: 'Others',
} as const;
export type DocumentType = keyof typeof documentTypeNames;

const keeps = ['students', 'colleagues'] as const;
export const bloodGroups = ['A+', 'A-', 'B+', 'B-', 'AB+', 'AB-', 'O+', 'O-'];

/**
 * `changed` names the fields that were changed, joined by ",": two who save the same record then lose nothing. `code` is
 * the one-time password that came to a new number of one's own. A student who gets another class goes `from` one `to` the
 * other.
 */
const details =
  'first last phones mail $bid $otype member:member role from:place? to:place? mother father address changed? code? gender? birth? blood? postcode?';
const newcomer = 'admissionId:words18 first last gender:M|F|T phones $session classId place:place birth fee:yes';
const personal = 'mother? father? address? gender? birth? blood? postcode?';

/** Answers a new number of one's own that is not proved yet: a password is on its way there. */
export const unprovedNumber = 12_347;

export const peopleService = service('dwrCoachingOVService', {
  /** `ended`: students who are no longer there. */
  students: reads('getStuList', 'students', 'place:place $bid $otype $session', {
    students:
      'schRes: id name phone mail? ended:1/0? photo? mother? father? address? other? gender? birth? blood? postcode?',
  }),
  /** `number` stands for the new one where the person signs in with another from now on. */
  changeDetails: sets('updDetails', keeps, details, { number: as<string | undefined>() }),
  endStudents: takesBack('terminateStudent', 'students', 'students:student[] reason:words500 $eovid $bid $otype'),
  takeBackStudent: takesBack('revertTer', 'students', 'place? student:student $eovid $bid $otype'),

  /** The next free admission id of a year. */
  nextAdmissionId: reads('getAdmId', 'addStudent', 'year $bid $otype', { id: as<string | null>('res') }),
  /** `fee`: charges the admission fee. Answers the opaque id of the new student. */
  admitStudent: adds(
    'setStudentDetailsS',
    'addStudent',
    `${newcomer} $bid $hbid $otype $eovid day mother father address mail blood?`,
    {
      key: as<string>('xl'),
    },
  ),

  /** `ended`: who worked here. */
  staff: reads('getEmpList', 'colleagues', '$bid $otype', {
    staff: `schRes: id name phone ended:1/0 mail? photo? other? ${personal}`,
  }),
  addColleague: adds('setEmpDetails', 'colleagues', 'first last phones mail $bid $otype $eovid birth gender blood?', {
    id: as<number>('lastInsertId'),
  }),
  /** `ends`: or appoints again. */
  endMember: sets('updStat', keeps, 'member:member ends:yes role $bid $otype'),
  /** `before`: the rights on which the new ones were based; what somebody else has changed meanwhile stays. */
  changeRights: sets('updEmpAccess', 'colleagues', 'member:member access $bid $otype before?'),

  /** Documents, of staff the rights, of a coaching student the batches: `ended` are those that were left. */
  details: reads('getEmpDtls', keeps, 'role member:member $bid $otype', {
    documents: `schRes: file name _ ${documentType}`,
    enrolments: 'subLst: id course batch since? ended:1/0 place',
    rights: as<string | null>('xl'),
  }),
  addDocument: adds('saveDocument', keeps, `file:upload name ${documentType} member:member $otype`),
  changeDocument: sets('updDocument', keeps, `${documentType} document:document $otype`),
  deleteDocument: takesBack('delDocument', keeps, 'document:document $otype'),
  /** Everybody changes the own photo. */
  changePhoto: sets('updPhoto', 'anyone', 'file:upload person:portrait $otype'),
  /** `unproved`: while one-time passwords don't go to the second number. */
  profile: reads('getProfile', 'anyone', '$ovid $otype $sid $role', {
    people:
      'schRes: name phone mail? photo? other? number? mother? father? birth? gender? address? bloodGroup? place? unproved:yes?',
  }),
  /** One-time passwords go to the second number too, once its owner has read the one that comes there first. */
  proveOther: does('proveAltNo', 'anyone', 'code?'),
});
export type Enrolment = RowOf<typeof peopleService, 'details', 'enrolments'>;
export type Profile = RowOf<typeof peopleService, 'profile', 'people'>;
export type Colleague = RowOf<typeof peopleService, 'staff', 'staff'>;
export type PersonDocument = RowOf<typeof peopleService, 'details', 'documents'>;
export type StudentRow = RowOf<typeof peopleService, 'students', 'students'>;

/** Coaching institutes read their batches by the same name. */
export const placeService = service(
  'dwrCoachingOVService',
  {
    /**
     * `all`: students who have gone on to a later session are counted as well.
     * `promoted`: when all students of a place have gone on to a later session; `waiting`: how many have not.
     * `earlier`: one of an earlier session, which stands here for those alone.
     */
    places: reads(
      'getStuLstBtch',
      ['students', 'addStudent', 'addSms', 'addFee', 'promotion'],
      'list:used-1|all-2 $bid $otype $session',
      {
        places: 'schRes: className name id students# classId promoted:yes? waiting# earlier:yes?',
      },
    ),
  },
  'Orvell',
  'S',
);
export type SchoolPlace = RowOf<typeof placeService, 'places', 'places'>;

/** `key` is somebody's opaque id. */
const known = 'name=firstName id=ovId key=xd place=sectionId? classId=courseId?';
const family = 'father=fatherName? mother=motherName? registration=regNo? bloodGroup=bloodGroup? address=address1?';
export const profile = ['search', 'students', 'addStudent', 'addFee', 'dues'] as const;

/** The id of an academic session with its first and last day. */
export const sessionText = ({ id, starts, ends }: Record<'id' | 'starts' | 'ends', string | number>) =>
  [id, starts, ends].join('@');
export const sessionIdIn = (text: string) => text.split('@')[0] ?? '';

/** A search answers no more than these; whoever writes on finds the others. */
export const searchLimit = 100;
/** Finding people, and the whole picture of a student. */
export const profileService = service('dwrChatService', {
  /** `session`: as `sessionText` writes the one that the page works in. Answers the one that was searched. */
  search: reads('dashSearch', 'search', '$otype $hbid text session', {
    people: `userDetailsList: role=role ${known} className=clsName? placeName=secName? phones=contactNo`,
    session: as<string>('sesId'),
  }),
  student: reads('getUsrDtls', profile, 'student:student session role $bid place $otype', {
    students: `userDetailsList: ${family} gender=gender? birth=dob? photo=photoUrl? phones=contactNo fees=fees`,
    relatives: `relList: ${known}`,
    /** Attendance, a letter for each day of the session. */
    attendance: as<string>('att'),
    /** A student who has gone on to a later session by now: fees are received there. */
    promoted: valued('1/0?', 'nxtSec'),
  }),
  remarks: reads('getRmkList', profile, 'student:student $bid $otype', {
    remarks: 'suggestionList: author=description text=title time=createdDate',
  }),
  addRemark: adds('addRmk', profile, 'student:student text:words500 $bid $otype $eovid'),
  /** Where a message to a student alone goes: the group of the class, and the student's id there. */
  addressee: reads('getUsrChtDtls', profile, 'student:student $otype $bid place', {
    group: as<string>('orgId'),
    id: as<string>('byId'),
  }),
});
export type FoundPerson = RowOf<typeof profileService, 'search', 'people'>;
export type Remark = RowOf<typeof profileService, 'remarks', 'remarks'>;
