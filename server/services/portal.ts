/** The portal: sign-in by password, the lock, and the people whom somebody works or learns with. */
import { type Account, roles } from '../../contract/records.ts';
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
import { callerWith } from '../domain/callers.ts';
import { checkOtp, deleteOtp, isSharedCode, sendOtpBy } from '../domain/codes.ts';
import { documentsOf } from '../domain/documents.ts';
import { sendSms } from '../domain/messages.ts';
import { wholeName } from '../domain/names.ts';
import { canSend } from '../domain/outbox.ts';
import {
  accountOfUser,
  accountsNamed,
  type Fellow,
  fellowsOf,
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
import { opaque } from '../domain/secrets.ts';
import { endSession, hasFourDigits, maySetPin } from '../domain/signin.ts';
import { serve, servePublic } from '../remoting.ts';
import { settings } from '../settings.ts';

/** The id that a site sends which belongs to no single institute. */
const anyInstitute = '-1';
const wrong = { errorCode: refusal.wrong };
const tooMany = { errorCode: refusal.tooManyTries };

/** Whether somebody may sign in on the site of this institute. */
const maySignInAt = (site: string, { organisation, member }: Account) =>
  [anyInstitute, organisation].includes(site) || settings.portalGuests.includes(member);

servePublic(portalSignIn, {
  async signIn({ asker, signIn }, { user, password, site }) {
    const account = accountOfUser(user);
    const tried = account ?? { member: '', phone: `user ${user.slice(0, 40)}` };
    const asCode =
      hasFourDigits(password) || isSharedCode(password) ? await checkOtp(tried.phone, password, asker) : 'wrong';
    // A password may have as many digits as a long code.
    const byCode = hasFourDigits(password) || asCode === 'right';
    const outcome = byCode ? asCode : await tryPassword(tried, password, asker);
    if (!account || outcome !== 'right') return outcome === 'blocked' ? tooMany : wrong;
    if (site && !maySignInAt(site, account)) return { errorCode: refusal.otherInstitute };
    const session = signIn(account.phone, byCode);
    return byCode ? { errorCode: refusal.signInAnew } : { key: openPortal(session, account) };
  },

  async choosePassword({ session, asker }, { user, password }) {
    const account = accountOfUser(user);
    if (!session || !maySetPin(session) || account?.phone !== session.phone) return { errorCode: refusal.signInAnew };
    if (!isPassword(password)) return invalid;
    if (!mayChangeSecret(session.phone)) return tooMany;
    await setPassword(Number(account.member), session.phone, password, session.hash);
    deleteOtp(session.phone, asker);
    endSession(session);
    return {};
  },

  async sendPassword({ asker }, { contact, name }) {
    const { way, accounts } = accountsNamed(name, contact);
    // The same answer as for people who are known: nobody can find out who is.
    if (!accounts[0] || !canSend(way.channel)) return {};
    const number = accounts[0].phone;
    const users = accounts
      .filter(({ phone }) => phone === number)
      .map(
        ({ member, branchName, role }) => `${member} (${branchName}, ${role === roles.student ? 'student' : 'staff'})`,
      );
    const { outcome } = await sendOtpBy(way, number, asker, ` Your user id: ${users.join(', ')}.`);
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
    if (outcome === 'blocked') return tooMany;
    if (outcome === 'wrong') return { errorCode: refusal.notUnlocked, number: triesLeft(account.phone, asker) };
    return { key: openPortal(session, account) };
  },
  signOut({ session }) {
    if (session) endSession(session);
    return null;
  },
});

const ownAccounts = ({ phone, person, organisation, device: hash }: Caller) =>
  accountsOf(phone).filter(({ id }) => {
    const own = callerWith({ phone, hash, proved: null }, Number(id));
    return own?.person === person && own.organisation === organisation;
  });

serve(portalService, {
  accounts(caller) {
    const own = ownAccounts(caller);
    const isOpen = ({ id }: Account) => id === String(caller.account);
    return {
      // With its login key the account could be opened in the app too, which asks for no password.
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
const nowhere = { city: '', state: '', country: '' };
const townOf = async ({ postcode }: { postcode: string | null }) =>
  (postcode && (await placeOfPostcode(postcode))) || nowhere;
const isPupil = ({ role }: Pick<Fellow, 'role'>) => role === roles.student;

serve(fellowService, {
  async changePassword(caller, { old, password }) {
    if (!isPassword(password)) return invalid;
    if (!mayChangeSecret(caller.phone)) return tooMany;
    const asker = { device: '', address: `portal ${caller.device}` };
    const outcome = await tryPassword(accountOfUser(String(caller.account))!, old, asker);
    if (outcome !== 'right') return { errorCode: outcome === 'blocked' ? refusal.tooManyTries : refusal.oldIsWrong };
    await setPassword(caller.account, caller.phone, password, caller.device);
    return {};
  },
  staff: caller => fellowRows(fellowsOf(caller, 'B')),
  teachers: caller =>
    fellowRows(
      fellowsOf(caller, 'S').filter(one => !isPupil(one)),
      subjectsTaught(caller),
    ),
  classmates: caller => fellowRows(fellowsOf(caller, 'S').filter(isPupil)),
  documents: ({ account }) => ({
    documents: documentsOf({ id: account }).map(({ name, file }) => ({ name, id: file })),
  }),
  async profile(caller) {
    const { registration: number, ...profile } = profileOf({ id: caller.account });
    return { people: [{ ...profile, number }], place: classNameOf(caller), ...(await townOf(profile)) };
  },
  async card(caller, { key: fellow }) {
    // A student's fellows are of the same class.
    if (caller.student) return { cards: [], place: isPupil(fellow) ? classNameOf(caller) : null, ...nowhere };
    const { registration: number, ...profile } = profileOf(fellow);
    return { cards: [{ ...profile, number }], place: null, ...(await townOf(profile)) };
  },
});

serve(fellowSms, {
  send({ branch }, { key: colleague, text }) {
    const { phone, other } = profileOf(colleague);
    return sendSms(branch, [phone, other ?? ''], text) ?? {};
  },
});
