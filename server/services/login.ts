/** The accounts service. Who proved a number gets its people and accounts; nobody else does. */

import type { PersonReply } from '../../contract/records.ts';
import { appLoginService, loginCode as code } from '../../contract/services/login.ts';
import { accountsOf, peopleOf } from '../domain/accounts.ts';
import { keepError } from '../domain/database-errors.ts';
import { hasWorksheets } from '../domain/institutes.ts';
import { namePerson } from '../domain/people.ts';
import {
  checkOtp,
  checkPin,
  endOtp,
  isCode,
  maySetPin,
  numberOf,
  type Outcome,
  otpTargets,
  personKey,
  phoneOf,
  sendOtp,
  setPin,
} from '../domain/signin.ts';
import { installedStamp, newerArchive } from '../domain/updates.ts';
import { codeNotSent, Refused, servePublic, type Visitor } from '../remoting.ts';
import { settings } from '../settings.ts';

const codeOf: Record<Outcome, number> = { right: code.ok, wrong: code.wrong, blocked: code.tooManyTries };

/** The number that this visitor proved, when the id in the call names it. */
function provedNumber({ session, asker }: Visitor, evcode: string) {
  if (!session || numberOf(evcode) !== session.phone) return undefined;
  endOtp(session.phone, asker);
  return session.phone;
}

/** Whose people have all got other numbers is nobody's any more: then the device is signed out. */
function personReply(phone: string): PersonReply {
  const user = peopleOf(phone);
  if (!user.length) return { code: code.notSignedIn };
  return { code: code.ok, cfsvr: settings.fileServer, user, account: accountsOf(phone) };
}

const isName = (text: string) => /^[a-z]{1,50}$/i.test(text);

servePublic(appLoginService, {
  otpTargets(_, { phone }) {
    const found = phoneOf(phone);
    if (found) return { code: code.ok, ...otpTargets(found) };
    return { code: code.unknownNumber, ecode: null, rphone: null, erphone: null, email: null, eemail: null };
  },

  async sendOtp({ asker }, { phone, target }) {
    const outcome = await sendOtp(phone, target, asker);
    if (outcome === 'unknown' || outcome === 'unsent') throw new Refused(codeNotSent);
    return { code: outcome === 'sent' ? code.ok : code.tooManyTries };
  },

  async checkOtp(visitor, { phone, otp }) {
    const outcome = await checkOtp(phone, otp, visitor.asker);
    if (outcome !== 'right') return { code: codeOf[outcome], evcode: null, tmp: null };
    visitor.signIn(phone, true);
    const named = peopleOf(phone).every(person => person.fname);
    return { code: code.ok, evcode: personKey(phone), tmp: !named ? 'NN' : phoneOf(phone)?.pin ? 'YY' : 'YN' };
  },

  async checkPin(visitor, { evcode, pin }) {
    const phone = numberOf(evcode);
    // Sign-in was left before its last step.
    if (phone && !phoneOf(phone)?.pin) return { code: code.noPin };
    const outcome = phone ? await checkPin(phone, pin) : 'wrong';
    if (phone && outcome === 'right') visitor.signIn(phone, false);
    return { code: codeOf[outcome] };
  },

  async signIn(visitor, { evcode, pin }) {
    const phone = provedNumber(visitor, evcode);
    if (!phone) return { code: code.notSignedIn };
    if (pin) {
      if (!isCode(pin) || !maySetPin(visitor.session!)) return { code: code.notSignedIn };
      await setPin(visitor.session!, pin);
    }
    return personReply(phone);
  },

  async register(visitor, { evcode, firstName, lastName, pin }) {
    const phone = provedNumber(visitor, evcode);
    if (!phone || !maySetPin(visitor.session!)) return { code: code.notSignedIn };
    if (!isName(firstName) || !isName(lastName) || !isCode(pin)) return { code: code.wrong };
    namePerson(phone, firstName, lastName);
    await setPin(visitor.session!, pin);
    return personReply(phone);
  },

  findWorksheets(_, { organisations }) {
    const asked = organisations.split(',').filter(id => /^\d+$/.test(id));
    const enabled = asked.some(hasWorksheets);
    return { code: code.ok, ecode: enabled ? 'Y' : 'N', evcode: 'N' };
  },

  moduleUpdate: (_, { module, stamp }) => newerArchive(module, stamp),
  timestamp: () => installedStamp(),

  reportError(_, { error, user, phone, statement, frame, model, platform, version }) {
    const short = (text: string) => text.slice(0, 4000);
    keepError({
      ...{ phone: short(phone), user: short(user), error: short(error), statement: short(statement) },
      ...{ frame: short(frame), device: short([model, platform, version].join(' ')) },
    });
    return null;
  },
});
