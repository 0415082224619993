/** The accounts service: sign-in, the person's accounts, module updates, reports of database failures. */
import type { PersonReply } from '../records.ts';
import { as, method, service } from '../service.ts';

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
    ecodeTarget: method('public', 'phone', as<OtpTargets>()),
    sendOtp: method('public', 'phone kind target', as<{ code: number }>()),
    validateOtp: method('public', 'phone otp', as<{ code: number; evcode: string | null; tmp: NextStep | null }>()),
    validatePin: method('public', 'evcode pin', as<{ code: number }>()),
    refreshUser: method('public', 'evcode uuid model token pin', as<PersonReply>()),
    addUser: method('public', 'evcode firstName lastName uuid model token pin', as<PersonReply>()),
    chkWrksht: method('public', 'organisations phone', as<{ code: number; ecode: string; evcode: string }>()),
    fetchUpdate: method('public', 'module stamp', as<string | null>()),
    getTimestamp: method('public', '', as<string | null>()),
    addOVErr: method('public', 'error user phone statement frame model platform version', as<null>()),
  },
  'Login',
);
