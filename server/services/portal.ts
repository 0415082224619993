/**
 * The calls of the portal: signing in with a password, the lock, and the lists and cards of colleagues and classmates.
 */
import type { Account } from '../../contract/records.ts';
import {
  fellowService,
  fellowSms,
  portalService,
  portalSignIn,
  portalCode as refusal,
} from '../../contract/services/portal.ts';
import { accountsOf, type Caller } from '../domain/accounts.ts';
import { triesLeft } from '../domain/attempts.ts';
import { mayChangeSecret } from '../domain/budget.ts';
import { callerByAccount } from '../domain/callers.ts';
import { checkOtp, deleteOtp, isSharedCode, sendOtpBy } from '../domain/codes.ts';
import { documentsOf } from '../domain/documents.ts';
import { sendSms } from '../domain/messages.ts';
import { wholeName } from '../domain/names.ts';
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
import { placeOfPostcode } from '../domain/postcodes.ts';
import { classNameOf, profileOf } from '../domain/profile.ts';
import { codeNotSent, invalid, notAllowed } from '../domain/refusals.ts';
import { isStudent } from '../domain/roles.ts';
import { opaque } from '../domain/secrets.ts';
import { endSession, hasFourDigits, maySetPin } from '../domain/signin.ts';
import { serve, servePublic } from '../remoting.ts';
import { settings } from '../settings.ts';

/** Sent instead of an institute's id by sites that are for all institutes. */
const anyInstitute = '-1';
const wrongPassword = { errorCode: refusal.wrong };
const tooManyTries = { errorCode: refusal.tooManyTries };

/** Whether an account can sign in on the site of an institute. The settings can allow single accounts on every site. */
const maySignInAt = (site: string, { organisation, member }: Account) =>
  [anyInstitute, organisation].includes(site) || settings.portalGuests.includes(member);

servePublic(portalSignIn, {
  async signIn({ asker, signIn }, { user, password, site }) {
    const account = accountByUserId(user);
    // A password for an unknown user id is checked too. Otherwise the quick reply would tell that the id doesn't exist.
    const tried = account ?? { member: '', phone: `user ${user.slice(0, 40)}` };
    // Four digits are always a one-time password. A long one-time password looks like a password of somebody's own, so
    // both are tried.
    const codeOutcome =
      hasFourDigits(password) || isSharedCode(password) ? await checkOtp(tried.phone, password, asker) : 'wrong';
    const isByCode = hasFourDigits(password) || codeOutcome === 'right';
    const outcome = isByCode ? codeOutcome : await tryPassword(tried, password, asker);
    if (!account || outcome !== 'right') return outcome === 'blocked' ? tooManyTries : wrongPassword;
    if (site && !maySignInAt(site, account)) return { errorCode: refusal.otherInstitute };
    const session = signIn(account.phone, isByCode);
    // Who signs in with a one-time password has to choose a password first.
    return isByCode ? { errorCode: refusal.signInAnew } : { key: openPortal(session, account) };
  },

  async choosePassword({ session, asker }, { user, password }) {
    const account = accountByUserId(user);
    if (!session || !maySetPin(session) || account?.phone !== session.phone) return { errorCode: refusal.signInAnew };
    if (!isPassword(password)) return invalid;
    if (!mayChangeSecret(session.phone)) return tooManyTries;
    await setPassword(Number(account.member), session.phone, password, session.hash);
    deleteOtp(session.phone, asker);
    endSession(session);
    return {};
  },

  async sendPassword({ asker }, { contact, name }) {
    const { destination, accounts } = findAccountsByName(name, contact);
    // The reply is the same as after a sent message, so nobody can find out who has an account.
    if (!accounts[0] || !canSend(destination.channel)) return {};
    const number = accounts[0].phone;
    const users = accounts
      .filter(({ phone }) => phone === number)
      .map(account => `${account.member} (${account.branchName}, ${isStudent(account) ? 'student' : 'staff'})`);
    const { outcome } = await sendOtpBy(destination, number, asker, ` Your user id: ${users.join(', ')}.`);
    return outcome === 'sent' ? {} : codeNotSent;
  },

  lock({ session }) {
    const account = session && lockPortal(session);
    return account ? wholeName(account.firstName, account.lastName) : null;
  },
  async unlock({ session, asker }, { password }) {
    const account = session && lockedAccount(session);
    if (!account) return { errorCode: refusal.signInAnew };
    const outcome = await tryPassword(account, password, asker);
    if (outcome === 'blocked') return tooManyTries;
    if (outcome === 'wrong') return { errorCode: refusal.notUnlocked, number: triesLeft(account.phone, asker) };
    return { key: openPortal(session, account) };
  },
  signOut({ session }) {
    if (session) endSession(session);
    return null;
  },
});

/** The caller's accounts in all branches of the institute. */
const ownAccounts = ({ phone, person, organisation, device: hash }: Caller) =>
  accountsOf(phone).filter(({ id }) => {
    const other = callerByAccount({ phone, hash, proved: null }, Number(id));
    return other?.person === person && other.organisation === organisation;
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
        .map(({ member, branchName }) => ({ id: member, branch: branchName })),
    };
  },
  openAccount(caller, { account }) {
    const other = ownAccounts(caller).find(({ member }) => member === account);
    return other ? { key: openPortal({ phone: caller.phone, hash: caller.device, proved: null }, other) } : notAllowed;
  },
});

const fellowRows = (fellows: readonly Fellow[], subjects = new Map<number, string>()) => ({
  people: fellows.map(({ id, name, photo, group }) => ({
    name,
    photo,
    id,
    key: opaque('member', id),
    group,
    teaches: subjects.get(id) ?? null,
  })),
});
const noTown = { city: '', state: '', country: '' };
const townOf = async ({ postcode }: { postcode: string | null }) =>
  (postcode && (await placeOfPostcode(postcode))) || noTown;

serve(fellowService, {
  async changePassword(caller, { old, password }) {
    if (!isPassword(password)) return invalid;
    if (!mayChangeSecret(caller.phone)) return tooManyTries;
    // Wrong tries are counted for this session, because a call of a signed-in person doesn't tell its address.
    const asker = { device: '', address: `portal ${caller.device}` };
    const outcome = await tryPassword(accountByUserId(String(caller.account))!, old, asker);
    if (outcome !== 'right') return { errorCode: outcome === 'blocked' ? refusal.tooManyTries : refusal.oldIsWrong };
    await setPassword(caller.account, caller.phone, password, caller.device);
    return {};
  },
  staff: caller => fellowRows(fellowsOf(caller, 'staff')),
  teachers: caller =>
    fellowRows(
      fellowsOf(caller, 'class').filter(one => !isStudent(one)),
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
  async card(caller, { key: fellow }) {
    // A student can only open cards of classmates and teachers, so a classmate's class is the caller's own.
    if (caller.student) return { cards: [], place: isStudent(fellow) ? classNameOf(caller) : null, ...noTown };
    const profile = profileOf(fellow);
    return { cards: [profile], place: null, ...(await townOf(profile)) };
  },
});

serve(fellowSms, {
  send({ branch }, { key: colleague, text }) {
    const { phone, other } = profileOf(colleague);
    return sendSms(branch, [phone, other ?? ''], text) ?? {};
  },
});
