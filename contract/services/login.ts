/** The accounts service: sign-in, the person's accounts, module updates, reports of database failures. */
import type { Choice } from '../kinds.ts';
import { type Account, accountFields, type Person, personFields } from '../records.ts';
import { as, does, type ReplyOf, reads, service, valued, type Wired } from '../service.ts';

/** How the service answers in `code`. */
export const loginCode = {
  ok: 0,
  unknownNumber: -1,
  wrong: 1,
  tooManyTries: 2,
  notSignedIn: 3,
  noPin: 4,
  notSent: 5,
} as const;

/** Where a one-time password can go. `own`, `phoneId` and `mailId` name the places in a call; people read the others. */
export interface OtpTargets {
  code: number;
  own: string | null;
  phone: string | null;
  phoneId: string | null;
  mail: string | null;
  mailId: string | null;
}
const targetFields: Wired<OtpTargets> = {
  own: 'ecode',
  phone: 'rphone',
  phoneId: 'erphone',
  mail: 'email',
  mailId: 'eemail',
};
export interface SentOtp {
  code: number;
  /** How many digits the password has. */
  digits?: number;
  /** An earlier password is still good, and no other was sent: when that one was. */
  before?: Date;
}
/** What follows a right one-time password: a new PIN, one that may be skipped, or names and a PIN. */
const nextStep = 'pin-YN|optionalPin-YY|namesAndPin-NN';
export type NextStep = Choice<typeof nextStep>;

/** What ends every road of sign-in: the people and accounts of the number. */
const signedIn = {
  code: as<number>(),
  fileServer: as<string | undefined>('cfsvr'),
  people: as<Person[] | undefined>('user', personFields),
  accounts: as<Account[] | undefined>('account', accountFields),
};

/** `person` is the opaque id of a number that was proved. */
export const appLoginService = service(
  'appLoginService',
  {
    otpTargets: reads('ecodeTarget', 'public', 'phone', as<OtpTargets>(undefined, targetFields)),
    sendOtp: does('sendOtp', 'public', 'phone kind target', as<SentOtp>()),
    checkOtp: does('validateOtp', 'public', 'phone otp', {
      code: as<number>(),
      person: as<string | null>('evcode'),
      next: valued(`${nextStep}?`, 'tmp'),
    }),
    checkPin: does('validatePin', 'public', 'person pin', { code: as<number>() }),
    signIn: does('refreshUser', 'public', 'person uuid model token pin', signedIn),
    register: does('addUser', 'public', 'person firstName lastName uuid model token pin', signedIn),
    /** Whether one of the institutes, or this number alone, has worksheets. */
    findWorksheets: reads('chkWrksht', 'public', 'organisations phone', {
      code: as<number>(),
      institute: valued('yes', 'ecode'),
      number: valued('yes', 'evcode'),
    }),
    moduleUpdate: reads('fetchUpdate', 'public', 'module stamp', as<string | null>()),
    timestamp: reads('getTimestamp', 'public', '', as<string | null>()),
    reportError: does('addOVErr', 'public', 'error user phone statement frame model platform version', as<null>()),
  },
  'Login',
);
export type SignedIn = ReplyOf<typeof appLoginService, 'signIn'>;
