/**
 * The portal: people sign in with a user id and a password, at an address of its own or in a frame of their institute's
 * site, and find themselves, their colleagues or class, and their documents.
 */
import type { SentAccount } from '../records.ts';
import { as, method, service } from '../service.ts';

/** How the portal refuses; its page has a text for each. */
export const portalCode = {
  otherInstitute: 33,
  /** The reply says how many more tries there are. */
  notUnlocked: 34,
  wrong: 36,
  /** A password has to be chosen first; of an unlocking, that nobody is signed in. */
  signInAnew: 37,
  tooManyTries: 39,
  oldIsWrong: 43,
  noMoreCodes: 1008,
} as const;

interface Opened {
  /** The key that the account's calls carry. */
  cookieString: string;
}

export const portalSignIn = service(
  'dwrLoginService',
  {
    /** `site`: the institute in whose site the portal is framed. A one-time password leads to a new password. */
    tryLogin: method('public', 'user password site?', as<Opened>()),
    resetPassword: method('public', 'user password', as<object>()),
    /** Sends a one-time password to a number or address, if its person has this name. */
    resetPwd: method('public', 'contact name', as<object>()),
    /** Answers whose account is locked; nothing when nobody is signed in. */
    lock: method('public', '', as<string | null>()),
    unlock: method('public', 'password', as<Opened>()),
    logOut: method('public', '', as<null>()),
  },
  'Login',
);

export const portalService = service('dwrLoginService', {
  /** Whose portal it is, and the same person's accounts in other branches. */
  getApps: method('anyone', '', { account: as<SentAccount>(), others: 'id branch' }),
  tryBranchLogin: method('anyone', 'account', { cookieString: as<string>() }),
});

const listed = { userDetailsList: 'name=firstName id=ovId key=xd photo=photoUrl? group=grpId' } as const;
const contact = 'phone=contactNo other=contactNo2? mail=emailId? address=address1?';
export const fellowService = service('dwrDashboardService', {
  changePwd: method('anyone', 'old password'),
  getStaff: method('staff', '', listed),
  getTeachers: method('student', '', listed),
  getClassmates: method('student', '', listed),
  getFiles: method('anyone', '', { noticeList: 'name=title id=xn' }),
  getPopUpProfileDtls: method('staff', 'key:colleague', {
    userDetailsList: `${contact} gender? bloodGroup? birth=dob? father=fatherName? mother=motherName? number=regNo?`,
  }),
});

export const fellowSms = service('dwrSMSService', {
  sendProfileSMS: method(['mnMnu_5', 'mnMnu_15'], 'key:colleague text'),
});
