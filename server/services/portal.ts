/**
 * The calls of the portal: signing in with a password, the lock, and the lists and cards of colleagues and classmates.
 */
import { latinDigits } from '../../contract/digits.ts';
import type { Account } from '../../contract/records.ts';
import {
  fellowSms,
  portalCode,
  portalPeopleService,
  portalService,
  portalSignIn,
} from '../../contract/services/portal.ts';
import { accountsOf, type Caller } from '../domain/accounts.ts';
import { type Asker, triesLeft } from '../domain/attempts.ts';
import { mayChangeSecret } from '../domain/budget.ts';
import { callerByAccount } from '../domain/callers.ts';
import { checkOtp, deleteOtp, isSharedCode, sendOtpBy } from '../domain/codes.ts';
import { documentsOf } from '../domain/documents.ts';
import { sendSms } from '../domain/messages.ts';
import { fullName } from '../domain/names.ts';
import { canSend } from '../domain/outbox.ts';
import {
  accountByUserId,
  type Fellow,
  fellowsOf,
  findAccountsByName,
  isPassword,
  lockedAccount,
  lockPortal,
  openPortal,
  setPassword,
  subjectsTaught,
  tryPassword,
} from '../domain/portal.ts';
import { townOfPostcode } from '../domain/postcodes.ts';
import { classNameOf, profileOf } from '../domain/profile.ts';
import { codeNotSent, invalid, notAllowed } from '../domain/refusals.ts';
import { isStudent } from '../domain/roles.ts';
import { signedKey } from '../domain/secrets.ts';
import { endSession, hasFourDigits, hasJustProvedNumber, type Outcome, type Session } from '../domain/signin.ts';
import { serve, servePublic } from '../remoting.ts';
import { settings } from '../settings.ts';

/** Sent instead of an institute's id by sites that are for all institutes. */
const anyInstitute = '-1';
const wrongPassword = { errorCode: portalCode.wrongPassword };
const tooManyTries = { errorCode: portalCode.tooManyTries };

/** Whether an account can sign in on the site of an institute. The settings can allow single accounts on every site. */
const maySignInAt = (site: string, { organisation, member }: Account) =>
  [anyInstitute, organisation].includes(site) || settings.portalGuests.includes(member);

/** Checks a text that was typed as a password. People can also type a one-time password there. */
async function checkTyped(
  account: Pick<Account, 'member' | 'phone'>,
  typed: string,
  asker: Asker,
): Promise<{ outcome: Outcome; isOtp: boolean }> {
  // Whoever copies a one-time password from a message may copy a blank with it.
  const otp = latinDigits(typed).trim();
  const checkAsOtp = () => checkOtp(account.phone, otp, asker);
  // Four digits, also those of a Hindi keyboard, are always a one-time password.
  if (hasFourDigits(otp)) return { outcome: await checkAsOtp(), isOtp: true };
  // Twelve digits can be a shared one, which works on any device, or a password that somebody has chosen.
  if (isSharedCode(typed) && (await checkAsOtp()) === 'right') return { outcome: 'right', isOtp: true };
  return { outcome: await tryPassword(account, typed, asker), isOtp: false };
}

servePublic(portalSignIn, {
  async signIn({ asker, signIn }, { user, password, site }) {
    const account = accountByUserId(user);
    // A password for an unknown user id is checked too. Otherwise the quick reply would tell that the id doesn't exist.
    // Wrong tries are counted by phone number, and for an unknown user id by a text such as "user 123".
    const tried = account ?? { member: '', phone: `user ${user.slice(0, 40)}` };
    const { outcome, isOtp } = await checkTyped(tried, password, asker);
    if (!account || outcome !== 'right') return outcome === 'blocked' ? tooManyTries : wrongPassword;
    if (site && !maySignInAt(site, account)) return { errorCode: portalCode.otherInstitute };
    const session = signIn(account.phone, { byOtp: isOtp });
    // People who have typed a one-time password have to choose a password first.
    return isOtp ? { errorCode: portalCode.choosePassword } : { key: openPortal(session, account) };
  },

  async choosePassword({ session, asker }, { user, password }) {
    const account = accountByUserId(user);
    if (!session || !hasJustProvedNumber(session) || account?.phone !== session.phone)
      return { errorCode: portalCode.signInAnew };
    if (!isPassword(password)) return invalid;
    if (!mayChangeSecret(session.phone)) return tooManyTries;
    // Nothing is saved if the office has just given the person another number.
    const saved = await setPassword(Number(account.member), session.phone, password, session.hash);
    if (!saved) return { errorCode: portalCode.signInAnew };
    deleteOtp(session.phone, asker);
    // The page now asks for the new password, which starts a session of its own.
    endSession(session);
    return {};
  },

  async sendPassword({ asker }, { contact, name }) {
    const { destination, accounts } = findAccountsByName(name, contact);
    // The reply is the same as after a sent message, so nobody can find out who has an account.
    if (!accounts[0] || !canSend(destination.channel)) return {};
    // A mail address can belong to several numbers. The password is for the first one.
    const number = accounts[0].phone;
    const users = accounts
      .filter(({ phone }) => phone === number)
      .map(account => `${account.member} (${account.branchName}, ${isStudent(account) ? 'student' : 'staff'})`);
    const { outcome } = await sendOtpBy(destination, number, asker, ` Your user id: ${users.join(', ')}.`);
    return outcome === 'sent' ? {} : codeNotSent;
  },

  lock({ session }) {
    const account = session && lockPortal(session);
    return account ? fullName(account.firstName, account.lastName) : null;
  },
  async unlock({ session, asker }, { password }) {
    const account = session && lockedAccount(session);
    if (!account) return { errorCode: portalCode.signInAnew };
    const outcome = await tryPassword(account, password, asker);
    if (outcome === 'blocked') return tooManyTries;
    if (outcome === 'wrong') return { errorCode: portalCode.notUnlocked, number: triesLeft(account.phone, asker) };
    return { key: openPortal(session, account) };
  },
  signOut({ session }) {
    if (session) endSession(session);
    return null;
  },
});

/** The session of a call, for opening another account. `proved` stays empty: it only matters for a new PIN or password. */
const sessionOf = ({ phone, sessionHash: hash }: Caller): Session => ({ phone, hash, proved: null });
/** The caller's accounts in all branches of the institute, without those of relatives who share the number. */
const ownAccounts = (caller: Caller) =>
  accountsOf(caller.phone).filter(({ id }) => {
    const owner = callerByAccount(sessionOf(caller), Number(id));
    return owner?.person === caller.person && owner.organisation === caller.organisation;
  });

serve(portalService, {
  accounts(caller) {
    const own = ownAccounts(caller);
    const isOpen = ({ id }: Account) => id === String(caller.account);
    return {
      // The login key is left out: with it the account could be opened in the app, which asks for no password.
      account: { ...own.find(isOpen)!, loginKey: '' },
      others: own
        .filter(({ branch }) => branch !== String(caller.branch))
        .map(({ id, branchName }) => ({ id, branch: branchName })),
    };
  },
  openAccount(caller, { account }) {
    const other = ownAccounts(caller).find(({ id }) => id === account);
    return other ? { key: openPortal(sessionOf(caller), other) } : notAllowed;
  },
});

const fellowRows = (fellows: readonly Fellow[], subjects = new Map<number, string>()) => ({
  people: fellows.map(({ id, name, photo, group }) => ({
    name,
    photo,
    id,
    key: signedKey('member', id),
    group,
    teaches: subjects.get(id) ?? null,
  })),
});
const noTown = { city: '', state: '', country: '' };
async function townOf({ postcode }: { postcode: string | null }) {
  if (!postcode) return noTown;
  return (await townOfPostcode(postcode)) ?? noTown;
}

serve(portalPeopleService, {
  async changePassword(caller, { old, password }) {
    if (!isPassword(password)) return invalid;
    if (!mayChangeSecret(caller.phone)) return tooManyTries;
    // Wrong tries are counted for this session, because a call of a signed-in person doesn't tell its address.
    const asker = { device: '', address: `portal ${caller.sessionHash}` };
    const outcome = await tryPassword(accountByUserId(String(caller.account))!, old, asker);
    if (outcome !== 'right')
      return { errorCode: outcome === 'blocked' ? portalCode.tooManyTries : portalCode.wrongOldPassword };
    // As in `choosePassword`, nothing is saved if the person has just got another number.
    const saved = await setPassword(caller.account, caller.phone, password, caller.sessionHash);
    return saved ? {} : notAllowed;
  },
  staff: caller => fellowRows(fellowsOf(caller, 'staff')),
  teachers: caller =>
    fellowRows(
      fellowsOf(caller, 'class').filter(fellow => !isStudent(fellow)),
      subjectsTaught(caller),
    ),
  classmates: caller => fellowRows(fellowsOf(caller, 'class').filter(isStudent)),
  documents: ({ account }) => ({
    documents: documentsOf({ id: account }).map(({ name, file }) => ({ name, id: file })),
  }),
  async profile(caller) {
    const profile = profileOf({ id: caller.account });
    return { people: [profile], place: classNameOf(caller), ...(await townOf(profile)) };
  },
  async card(caller, { fellow }) {
    // Students see the class of a classmate, which is their own, and no details of anybody.
    if (caller.student) return { cards: [], place: isStudent(fellow) ? classNameOf(caller) : null, ...noTown };
    const profile = profileOf(fellow);
    return { cards: [profile], place: null, ...(await townOf(profile)) };
  },
});

serve(fellowSms, {
  send({ branch }, { colleague, text }) {
    const { phone, other: secondPhone } = profileOf(colleague);
    const refusal = sendSms(branch, [phone, secondPhone ?? ''], text);
    return refusal ?? {};
  },
});
