/**
 * The portal: people sign in with a user id and a password, at an address of its own or in a frame of their institute's
 * site, and find themselves, their colleagues or class, and their documents.
 */
import { type Account, accountFields } from '../records.ts';
import { adds, as, does, type RowOf, reads, service, sets } from '../service.ts';

/** How the portal refuses; its page has a text for each. */
export const portalCode = {
  otherInstitute: 33,
  /** The reply says how many more tries there are. */
  notUnlocked: 34,
  wrong: 36,
  /** To a sign-in: a password has to be chosen first. To an unlocking: nobody is signed in any more. */
  signInAnew: 37,
  tooManyTries: 39,
  oldIsWrong: 43,
} as const;

/** The reply with which an account opens: the key that its calls carry. */
const opened = { key: as<string>('cookieString') };

export const portalSignIn = service(
  'dwrLoginService',
  {
    /** `site`: the institute in whose site the portal is framed. A one-time password leads to a new password. */
    signIn: does('tryLogin', 'public', 'user password site?', opened),
    choosePassword: sets('resetPassword', 'public', 'user password', as<object>()),
    /** Sends a one-time password to a number or address, if its person has this name. */
    sendPassword: does('resetPwd', 'public', 'contact name', as<object>()),
    /** Answers whose account is locked; nothing when nobody is signed in. */
    lock: does('lock', 'public', '', as<string | null>()),
    unlock: does('unlock', 'public', 'password', opened),
    signOut: does('logOut', 'public', '', as<null>()),
  },
  'Login',
);

export const portalService = service('dwrLoginService', {
  /** Whose portal it is, and the same person's accounts in other branches. */
  accounts: reads('getApps', 'anyone', '', { account: as<Account>('account', accountFields), others: 'id branch' }),
  openAccount: does('tryBranchLogin', 'anyone', 'account', opened),
});

/** `teaches`: the subjects in which somebody teaches the caller's class. */
const listed = {
  people: 'userDetailsList: name=firstName id=ovId key=xd photo=photoUrl? group=grpId teaches=gender?',
} as const;
const contact = 'phone=contactNo other=contactNo2? mail=emailId? address=address1? postcode=postcode?';
const family = 'gender? bloodGroup? birth=dob? father=fatherName? mother=motherName? number=regNo?';
const town = { city: as<string>(), state: as<string>(), country: as<string>() };
export const fellowService = service('dwrDashboardService', {
  /** The caller's own; `place` is a student's class. */
  profile: reads('getProfileDtls', 'anyone', '', {
    people: `userDetailsList: name=firstName photo=photoUrl? ${contact} ${family}`,
    place: as<string | null>('cName'),
    ...town,
  }),
  changePassword: sets('changePwd', 'anyone', 'old password'),
  staff: reads('getStaff', 'staff', '', listed),
  teachers: reads('getTeachers', 'student', '', listed),
  classmates: reads('getClassmates', 'student', '', listed),
  documents: reads('getFiles', 'anyone', '', { documents: 'noticeList: name=title id=xn' }),
  /** Students learn the class alone: the app shows them no more of each other. */
  card: reads('getPopUpProfileDtls', 'anyone', 'key:fellow', {
    cards: `userDetailsList: ${contact} ${family}`,
    place: as<string | null>('cName'),
    ...town,
  }),
});
export type Fellow = RowOf<typeof fellowService, 'staff', 'people'>;
export type FellowCard = RowOf<typeof fellowService, 'card', 'cards'>;

export const fellowSms = service('dwrSMSService', {
  send: adds('sendProfileSMS', ['enquiries', 'addSms'], 'key:colleague text:words1000'),
});
