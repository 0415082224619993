/** The accounts service: sign-in, the person's accounts, module updates, reports of database failures. */
import type { PersonReply } from '../records.ts';
import { as, reads, service, writes } from '../service.ts';

/** How the service answers in `code`. */
export const loginCode = { ok: 0, unknownNumber: -1, wrong: 1, tooManyTries: 2, notSignedIn: 3, noPin: 4 } as const;

export interface OtpTargets {
  code: number;
  /** Opaque ids of the number itself, the recovery phone and the recovery e-mail; the texts are masked for display. */
  ecode: string | null;
  rphone: string | null;
  erphone: string | null;
  email: string | null;
  eemail: string | null;
}
/** "YY" a new PIN that may be skipped, "YN" one that may not, "NN" names and a PIN. */
export type NextStep = 'YY' | 'YN' | 'NN';

export const appLoginService = service(
  'appLoginService',
  {
    otpTargets: reads('ecodeTarget', 'public', 'phone', as<OtpTargets>()),
    sendOtp: writes('sendOtp', 'public', 'phone kind target', as<{ code: number }>()),
    checkOtp: writes(
      'validateOtp',
      'public',
      'phone otp',
      as<{ code: number; evcode: string | null; tmp: NextStep | null }>(),
    ),
    checkPin: writes('validatePin', 'public', 'evcode pin', as<{ code: number }>()),
    signIn: writes('refreshUser', 'public', 'evcode uuid model token pin', as<PersonReply>()),
    register: writes('addUser', 'public', 'evcode firstName lastName uuid model token pin', as<PersonReply>()),
    findWorksheets: reads(
      'chkWrksht',
      'public',
      'organisations phone',
      as<{ code: number; ecode: string; evcode: string }>(),
    ),
    moduleUpdate: reads('fetchUpdate', 'public', 'module stamp', as<string | null>()),
    timestamp: reads('getTimestamp', 'public', '', as<string | null>()),
    reportError: writes('addOVErr', 'public', 'error user phone statement frame model platform version', as<null>()),
  },
  'Login',
);
