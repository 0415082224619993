/**
 * The calls of the portal. People sign in there with a user id and a password, on its own page or in a frame of their
 * institute's site. They find their profile, their colleagues or classmates, and their documents.
 */
import { type Account, accountFields } from '../records.ts';
import { adds, as, does, type RowOf, reads, service, sets } from '../service.ts';

/** Why the portal refuses a call. `client/portal/session.ts` and `signin.ts` have what people read then. */
export const portalCode = {
  /** The person signs in on the site of an institute to which the account doesn't belong. */
  otherInstitute: 33,
  /** A wrong password for a locked account. The reply says how many tries are left. */
  notUnlocked: 34,
  wrongPassword: 36,
  /** Sent only by `signIn`, after a one-time password: the person has to choose a password first. */
  choosePassword: 37,
  /** Sent by the other calls, with the same number: the session has ended, or is too old to choose a password. */
  signInAnew: 37,
  tooManyTries: 39,
  wrongOldPassword: 43,
} as const;

/** The reply of calls that open an account: the key that the account's later calls have to send. */
const openedReply = { key: as<string>('cookieString') };

export const portalSignIn = service(
  'dwrLoginService',
  {
    /**
     * `site` is the id of the institute whose site shows the portal in a frame. After a one-time password the call
     * is refused with the code `choosePassword`.
     */
    signIn: does('tryLogin', 'public', 'user password site?', openedReply),
    choosePassword: sets('resetPassword', 'public', 'user password', as<object>()),
    /** Sends a one-time password to a mobile number or mail address, if it belongs to somebody with this name. */
    sendPassword: does('resetPwd', 'public', 'contact name', as<object>()),
    /** Locks the open account. Returns the name of the person whose account is locked, or null when there is none. */
    lock: does('lock', 'public', '', as<string | null>()),
    unlock: does('unlock', 'public', 'password', openedReply),
    signOut: does('logOut', 'public', '', as<null>()),
  },
  { context: 'Login' },
);

export const portalService = service('dwrLoginService', {
  /** The open account, and the accounts of the same person in other branches. */
  accounts: reads('getApps', 'anyone', '', { account: as<Account>('account', accountFields), others: 'id branch' }),
  /** `account` is the `id` of one of the `others`. */
  openAccount: does('tryBranchLogin', 'anyone', 'account', openedReply),
});

/**
 * The people of a list. `group` is the id of a chat group that they share with the caller. `teaches` has the subjects
 * that a teacher teaches the caller's class. They travel in the field `gender`, which these lists don't need otherwise.
 */
const peopleList = {
  people: 'userDetailsList: name=firstName id=ovId key=xd photo=photoUrl? group=grpId teaches=gender?',
} as const;
/** `other` is a second phone number. */
const contact = 'phone=contactNo other=contactNo2? mail=emailId? address=address1? postcode=postcode?';
const family = 'gender? bloodGroup? birth=dob? father=fatherName? mother=motherName? registration=regNo?';
const town = { city: as<string>(), state: as<string>(), country: as<string>() };
/** The caller's own profile, and the caller's fellows: colleagues, or the teachers and classmates of a student. */
export const portalPeopleService = service('dwrDashboardService', {
  /** `people` has one row, the caller. `place` is a student's class. */
  profile: reads('getProfileDtls', 'anyone', '', {
    people: `userDetailsList: name=firstName photo=photoUrl? ${contact} ${family}`,
    place: as<string | null>('cName'),
    ...town,
  }),
  /** `old` is the password until now, and `password` the new one. */
  changePassword: sets('changePwd', 'anyone', 'old password'),
  staff: reads('getStaff', 'staff', '', peopleList),
  teachers: reads('getTeachers', 'student', '', peopleList),
  classmates: reads('getClassmates', 'student', '', peopleList),
  /** The caller's own documents. `id` is that of the file. */
  documents: reads('getFiles', 'anyone', '', { documents: 'noticeList: name=title id=xn' }),
  /** The card of a colleague or classmate. Students get no more than the class of a classmate, as in the app. */
  card: reads('getPopUpProfileDtls', 'anyone', 'fellow:fellow', {
    cards: `userDetailsList: ${contact} ${family}`,
    place: as<string | null>('cName'),
    ...town,
  }),
});
/** A colleague, teacher or classmate in a list. */
export type Fellow = RowOf<typeof portalPeopleService, 'staff', 'people'>;
export type FellowCard = RowOf<typeof portalPeopleService, 'card', 'cards'>;

export const fellowSms = service('dwrSMSService', {
  send: adds('sendProfileSMS', ['enquiries', 'addSms'], 'colleague:colleague text:words1000'),
});
