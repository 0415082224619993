/** The accounts service: sign-in, the person's accounts, module updates, reports of database failures. */
import type { WordOf } from '../kinds.ts';
import { type Account, accountFields, type Person, personFields } from '../records.ts';
import { as, asRecord, does, type ReplyOf, reads, service, valued, type WireNames } from '../service.ts';

/** The values of `code` in the replies of this service. */
export const loginCode = {
  ok: 0,
  unknownNumber: -1,
  wrong: 1,
  tooManyTries: 2,
  notSignedIn: 3,
  noPin: 4,
  notSent: 5,
} as const;

/**
 * Where a one-time password can be sent: to the number itself, or to another phone or mail address that its owner has
 * proved. `phone` and `mail` have their middle hidden. `sendOtp` gets one of the three ids as its target.
 */
export interface OtpTargets {
  code: number;
  ownId: string | null;
  phone: string | null;
  phoneId: string | null;
  mail: string | null;
  mailId: string | null;
}
const targetFields: WireNames<OtpTargets> = {
  ownId: 'ecode',
  phone: 'rphone',
  phoneId: 'erphone',
  mail: 'email',
  mailId: 'eemail',
};
export interface SentOtp {
  code: number;
  /** How many digits the password has. */
  digits?: number;
  /**
   * The time of an earlier message whose password can still be used. It is set only if no new password was sent.
   */
  earlierMessage?: Date;
}
/**
 * What the app asks for after a right one-time password: a new PIN, a PIN that can be skipped, or names and a PIN.
 * Behind each word are the letters that travel.
 */
const nextStep = 'pin-YN|optionalPin-YY|namesAndPin-NN';
export type NextStep = WordOf<typeof nextStep>;

/** The reply to `signIn` and `register`: the people and accounts of the number. */
const signedIn = {
  code: as<number>(),
  fileServer: as<string | undefined>('cfsvr'),
  people: as<Person[] | undefined>('user', personFields),
  accounts: as<Account[] | undefined>('account', accountFields),
};

/** `numberKey` is the signed id of a mobile number. `checkOtp` returns it to people who have proved the number. */
export const appLoginService = service(
  'appLoginService',
  {
    otpTargets: reads('ecodeTarget', 'public', 'phone', asRecord<OtpTargets>(targetFields)),
    /** The server ignores `kind`. */
    sendOtp: does('sendOtp', 'public', 'phone kind target', asRecord<SentOtp>({ earlierMessage: 'before' })),
    checkOtp: does('validateOtp', 'public', 'phone otp', {
      code: as<number>(),
      numberKey: as<string | null>('evcode'),
      next: valued(`${nextStep}?`, 'tmp'),
    }),
    checkPin: does('validatePin', 'public', 'numberKey pin', { code: as<number>() }),
    /**
     * Returns the people and accounts of the number that `checkOtp` or `checkPin` has signed in. A `pin` becomes the
     * number's new PIN. Without `numberKey` and `pin`, the call asks who is signed in on this device. The server ignores
     * `uuid`, `model` and `token`, which describe the phone.
     */
    signIn: does('refreshUser', 'public', 'numberKey uuid model token pin', signedIn),
    /** Signs in people who have no names yet, and saves their names. */
    register: does('addUser', 'public', 'numberKey firstName lastName uuid model token pin', signedIn),
    /**
     * Whether worksheets can be opened: because one of the institutes has them, or because this phone number can open them
     * in any institute.
     */
    findWorksheets: reads('chkWrksht', 'public', 'organisations phone', {
      code: as<number>(),
      byInstitute: valued('yes', 'ecode'),
      byNumber: valued('yes', 'evcode'),
    }),
    /**
     * The file name of a module's newest archive, or null if the phone has it already. `stamp` is the time at which the
     * archive on the phone was built.
     */
    moduleUpdate: reads('fetchUpdate', 'public', 'module stamp', as<string | null>()),
    /** The time at which the newest module of the app was built. */
    timestamp: reads('getTimestamp', 'public', '', as<string | null>()),
    /** Reports a failure of the phone's database: the SQL `statement`, and the `frame` whose page ran it. */
    reportError: does('addOVErr', 'public', 'error user phone statement frame model platform version', as<null>()),
  },
  { context: 'Login' },
);
export type SignedIn = ReplyOf<typeof appLoginService, 'signIn'>;
