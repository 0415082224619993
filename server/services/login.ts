/** The calls of the sign-in. Only people who have proved a mobile number get its people and accounts. */
import { canAlwaysOpenWorksheets } from '../../contract/deployment.ts';
import { isName } from '../../contract/names.ts';
import { appLoginService, loginCode, type NextStep, type SignedIn } from '../../contract/services/login.ts';
import { accountsOf, peopleOf } from '../domain/accounts.ts';
import { mayChangeSecret } from '../domain/budget.ts';
import { checkOtp, deleteOtp, otpTargets, sendOtp } from '../domain/codes.ts';
import { keepError } from '../domain/database-errors.ts';
import { hasWorksheets } from '../domain/institutes.ts';
import { tellOfLockedPin } from '../domain/news.ts';
import { namePerson } from '../domain/persons.ts';
import {
  checkPin,
  hasFourDigits,
  hasJustProvedNumber,
  isPortalSession,
  isTrialNumber,
  numberKeyOf,
  numberOf,
  type Outcome,
  phoneOf,
  setPin,
} from '../domain/signin.ts';
import { newerArchive, newestStamp } from '../domain/updates.ts';
import { servePublic, type Visitor } from '../remoting.ts';
import { settings } from '../settings.ts';

/** "spent" is the last wrong PIN that was allowed. From the next one on, the outcome is "blocked". */
const codeOfOutcome: Record<Outcome | 'spent', number> = {
  spent: loginCode.wrong,
  right: loginCode.ok,
  wrong: loginCode.wrong,
  blocked: loginCode.tooManyTries,
};

/** The mobile number with which the visitor is signed in to the app. A portal password signs nobody in to the app. */
const signedInNumber = ({ session }: Visitor) => (session && !isPortalSession(session) ? session.phone : undefined);
/**
 * The number that `numberKey` stands for, if the visitor is signed in with it. The phone got this key in the reply to its
 * one-time password. It won't send the password again, so the password is deleted.
 */
function provedNumber(visitor: Visitor, numberKey: string) {
  const phone = signedInNumber(visitor);
  if (!phone || numberOf(numberKey) !== phone) return undefined;
  deleteOtp(phone, visitor.asker);
  return phone;
}

/**
 * The people and accounts of a number. When all its people have changed their number, the reply signs the device out.
 */
function personReply(phone: string): SignedIn {
  const people = peopleOf(phone);
  if (!people.length) return { code: loginCode.notSignedIn };
  return { code: loginCode.ok, fileServer: settings.fileServer, people, accounts: accountsOf(phone) };
}

function nextStep(phone: string): NextStep {
  const isNameMissing = peopleOf(phone).some(({ firstName }) => !firstName);
  if (isNameMissing) return 'namesAndPin';
  // Nobody can set a PIN for the trial number, so the app must not insist on one.
  if (isTrialNumber(phone)) return 'optionalPin';
  return phoneOf(phone)?.pin ? 'optionalPin' : 'pin';
}

const isShortName = (text: string) => isName(text) && text.length <= 50;

servePublic(appLoginService, {
  otpTargets(_, { phone }) {
    if (phoneOf(phone)) return { code: loginCode.ok, ...otpTargets(phone) };
    return { code: loginCode.unknownNumber, ownId: null, phone: null, phoneId: null, mail: null, mailId: null };
  },

  async sendOtp({ asker }, { phone, target }) {
    const { outcome, ...sent } = await sendOtp(phone, target, asker);
    return { code: outcome === 'sent' ? loginCode.ok : loginCode.notSent, ...sent };
  },

  async checkOtp(visitor, { phone, otp }) {
    const outcome = await checkOtp(phone, otp, visitor.asker);
    if (outcome !== 'right') return { code: codeOfOutcome[outcome], numberKey: null, next: null };
    visitor.signIn(phone, { byOtp: true });
    return { code: loginCode.ok, numberKey: numberKeyOf(phone), next: nextStep(phone) };
  },

  async checkPin(visitor, { numberKey, pin }) {
    const phone = numberOf(numberKey);
    if (!phone) return { code: loginCode.wrong };
    // The owner of the number has proved it before, but left the sign-in without choosing a PIN.
    if (!phoneOf(phone)?.pin) return { code: loginCode.noPin };
    const outcome = await checkPin(phone, pin);
    if (outcome === 'right') visitor.signIn(phone, { byOtp: false });
    if (outcome === 'spent') tellOfLockedPin(phone);
    return { code: codeOfOutcome[outcome] };
  },

  async signIn(visitor, { numberKey, pin }) {
    // Without a number and a PIN the call asks who is signed in. Pages need this when they have stored no number, or
    // when the person has got another number on another device.
    const asksWhoIsSignedIn = !numberKey && !pin;
    const phone = asksWhoIsSignedIn ? signedInNumber(visitor) : provedNumber(visitor, numberKey);
    if (!phone) return { code: loginCode.notSignedIn };
    // This PIN is a new one, which the person has just chosen.
    if (pin) {
      if (!hasFourDigits(pin) || !hasJustProvedNumber(visitor.session!)) return { code: loginCode.notSignedIn };
      if (!mayChangeSecret(phone)) return { code: loginCode.tooManyTries };
      await setPin(visitor.session!, pin);
    }
    return personReply(phone);
  },

  async register(visitor, { numberKey, firstName, lastName, pin }) {
    const phone = provedNumber(visitor, numberKey);
    const { session } = visitor;
    if (!phone || !session || !hasJustProvedNumber(session)) return { code: loginCode.notSignedIn };
    if (![firstName, lastName].every(isShortName) || !hasFourDigits(pin)) return { code: loginCode.wrong };
    if (!mayChangeSecret(phone)) return { code: loginCode.tooManyTries };
    // With the time of the proof, people can enter their name again if the first reply was lost.
    namePerson(phone, firstName, lastName, session.proved);
    await setPin(session, pin);
    return personReply(phone);
  },

  findWorksheets(_, { organisations, phone }) {
    const instituteIds = organisations.split(',').filter(id => /^\d+$/.test(id));
    return {
      code: loginCode.ok,
      byInstitute: instituteIds.some(hasWorksheets),
      byNumber: canAlwaysOpenWorksheets(settings.deployment.trial, phone),
    };
  },

  // A stamp is the time at which an archive of the app was built.
  moduleUpdate: (_, { module, stamp }) => newerArchive(module, stamp),
  timestamp: () => newestStamp(),

  reportError(_, { error, user, phone, statement, frame, model, platform, version }) {
    const short = (text: string) => text.slice(0, 4000);
    keepError({
      phone: short(phone),
      user: short(user),
      error: short(error),
      statement: short(statement),
      frame: short(frame),
      device: short([model, platform, version].join(' ')),
    });
    return null;
  },
});
