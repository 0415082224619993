/** The calls of the sign-in. Only people who have proved a mobile number get its people and accounts. */
import { isTrialNumber } from '../../contract/deployment.ts';
import { isName } from '../../contract/names.ts';
import { appLoginService, loginCode as code, type NextStep, type SignedIn } from '../../contract/services/login.ts';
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
  isEverybodysNumber,
  isPortalSession,
  maySetPin,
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
  spent: code.wrong,
  right: code.ok,
  wrong: code.wrong,
  blocked: code.tooManyTries,
};

/** The mobile number of the session, if the opaque id in the call stands for the same number. */
function provedNumber({ session, asker }: Visitor, numberKey: string) {
  if (!session || isPortalSession(session) || numberOf(numberKey) !== session.phone) return undefined;
  deleteOtp(session.phone, asker);
  return session.phone;
}

/**
 * The people and accounts of a number. When all its people have changed their number, the reply signs the device out.
 */
function personReply(phone: string): SignedIn {
  const people = peopleOf(phone);
  if (!people.length) return { code: code.notSignedIn };
  return { code: code.ok, fileServer: settings.fileServer, people, accounts: accountsOf(phone) };
}

function nextStep(phone: string): NextStep {
  const areNamed = peopleOf(phone).every(({ firstName }) => firstName);
  if (!areNamed) return 'namesAndPin';
  return phoneOf(phone)?.pin || isEverybodysNumber(phone) ? 'optionalPin' : 'pin';
}

const isShortName = (text: string) => isName(text) && text.length <= 50;

servePublic(appLoginService, {
  otpTargets(_, { phone }) {
    if (phoneOf(phone)) return { code: code.ok, ...otpTargets(phone) };
    return { code: code.unknownNumber, ownId: null, phone: null, phoneId: null, mail: null, mailId: null };
  },

  async sendOtp({ asker }, { phone, target }) {
    const { outcome, ...sent } = await sendOtp(phone, target, asker);
    return { code: outcome === 'sent' ? code.ok : code.notSent, ...sent };
  },

  async checkOtp(visitor, { phone, otp }) {
    const outcome = await checkOtp(phone, otp, visitor.asker);
    if (outcome !== 'right') return { code: codeOfOutcome[outcome], numberKey: null, next: null };
    visitor.signIn(phone, true);
    return { code: code.ok, numberKey: numberKeyOf(phone), next: nextStep(phone) };
  },

  async checkPin(visitor, { numberKey, pin }) {
    const phone = numberOf(numberKey);
    // The owner of the number has proved it before, but left the sign-in without choosing a PIN.
    if (phone && !phoneOf(phone)?.pin) return { code: code.noPin };
    const outcome = phone ? await checkPin(phone, pin) : 'wrong';
    if (phone && outcome === 'right') visitor.signIn(phone, false);
    if (phone && outcome === 'spent') tellOfLockedPin(phone);
    return { code: codeOfOutcome[outcome] };
  },

  async signIn(visitor, { numberKey, pin }) {
    // Without a number and a PIN the call asks who is signed in. Sites on another host ask so, as they store no number.
    const { session } = visitor;
    const sessionNumber = session && !isPortalSession(session) ? session.phone : undefined;
    const phone = numberKey || pin ? provedNumber(visitor, numberKey) : sessionNumber;
    if (!phone) return { code: code.notSignedIn };
    if (pin) {
      if (!hasFourDigits(pin) || !maySetPin(visitor.session!)) return { code: code.notSignedIn };
      if (!mayChangeSecret(phone)) return { code: code.tooManyTries };
      await setPin(visitor.session!, pin);
    }
    return personReply(phone);
  },

  async register(visitor, { numberKey, firstName, lastName, pin }) {
    const phone = provedNumber(visitor, numberKey);
    const { session } = visitor;
    if (!phone || !session?.proved || !maySetPin(session)) return { code: code.notSignedIn };
    if (![firstName, lastName].every(isShortName) || !hasFourDigits(pin)) return { code: code.wrong };
    if (!mayChangeSecret(phone)) return { code: code.tooManyTries };
    namePerson(phone, firstName, lastName, session.proved);
    await setPin(session, pin);
    return personReply(phone);
  },

  findWorksheets(_, { organisations, phone }) {
    const institutes = organisations.split(',').filter(id => /^\d+$/.test(id));
    return {
      code: code.ok,
      institute: institutes.some(hasWorksheets),
      number: isTrialNumber(settings.deployment.trial, phone),
    };
  },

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
