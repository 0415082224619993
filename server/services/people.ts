/**
 * Handlers for the people of a branch and for the places where students are listed. A person's second phone number is
 * called `other`.
 */
import { activityCodes } from '../../contract/codes.ts';
import { isDay } from '../../contract/dates.ts';
import { roles } from '../../contract/records.ts';
import { isAccess } from '../../contract/rights.ts';
import type { Refusal } from '../../contract/service.ts';
import { peopleService, placeService, unprovedNumber } from '../../contract/services/people.ts';
import { accountsOf, type Caller } from '../domain/accounts.ts';
import { admit, nextAdmissionId } from '../domain/admission.ts';
import { today } from '../domain/clock.ts';
import { masked } from '../domain/codes.ts';
import { sendConfirmation, tryConfirmation, useConfirmation } from '../domain/confirmation.ts';
import { addDocument, documentsOf, removeDocument, setDocumentType, setPhoto } from '../domain/documents.ts';
import { enrolmentsOf } from '../domain/enrolments.ts';
import { reapplyFile } from '../domain/institutes.ts';
import { duplicate } from '../domain/names.ts';
import { waitingCounter } from '../domain/next-class.ts';
import {
  accessOf,
  addAccount,
  areValidDetails,
  changeMember,
  changeRights,
  findNamesake,
  isBirthDate,
  movesOwnLogin,
  splitPhones,
  staffOf,
  studentsIn,
  takeBackMember,
  terminate,
  trimmed,
} from '../domain/people.ts';
import { type Place, placesOf, waitingPlacesOf } from '../domain/places.ts';
import { classNameOf, profileOf } from '../domain/profile.ts';
import { hasProvedNumber, isProved, mailOf, prove } from '../domain/recovery.ts';
import { codeNotSent, invalid, notAllowed, refuse } from '../domain/refusals.ts';
import { isStudent } from '../domain/roles.ts';
import { signedKey } from '../domain/secrets.ts';
import { moveSession, numberKeyOf } from '../domain/signin.ts';
import { serve } from '../remoting.ts';

const tooManyCodes = refuse('Too many passwords were sent. Please try again in ten minutes.');

const placeRow = (place: ReturnType<typeof placesOf>[number]) => ({
  className: place.className,
  name: place.name ?? '',
  id: place.id,
  students: place.students,
  classId: place.class,
});
serve(placeService, {
  places(caller, { counts, session }) {
    // Students wait until they are promoted to a later session. All students count as waiting in batches, which have no
    // session, and for callers who ask for `everybody`.
    const countAll = ({ students }: { students: number }) => students;
    const countWaiting = counts === 'waiting' && session ? waitingCounter(caller, session) : countAll;
    const ofSession = placesOf(caller, session).map(place => {
      const waiting = countWaiting(place);
      const promoted = place.students > 0 && waiting === 0;
      return { ...placeRow(place), waiting, promoted: promoted || null, earlier: null };
    });
    const ofEarlierSessions = waitingPlacesOf(caller, session).map(place => ({
      ...placeRow(place),
      waiting: place.students,
      promoted: null,
      earlier: true,
    }));
    return { places: [...ofSession, ...ofEarlierSessions] };
  },
});

/**
 * Calls `save` once the caller has proved a phone number, because a mistyped one would give the account to a stranger.
 * The page calls twice. The first call has no `code`: a one-time password is sent to the number, and nothing is saved.
 * The second call has the password as its `code`. `what` ends the message, as in "123456 is the password to sign in".
 */
async function onceProved<T extends object>(
  caller: Caller,
  { phone, what, code }: Record<'phone' | 'what' | 'code', string>,
  save: () => T,
) {
  if (!hasProvedNumber(caller)) return notAllowed;
  if (!code) {
    const outcome = await sendConfirmation(caller, what, phone);
    if (outcome === 'unsent') return codeNotSent;
    // The page tells people who have other accounts that these keep the old number.
    const others = accountsOf(caller.phone).length - 1;
    return outcome === 'ready' ? { errorCode: unprovedNumber, others } : tooManyCodes;
  }
  // `codeHash` is undefined when the password is wrong.
  const codeHash = await tryConfirmation(caller, what, code);
  // The server runs this function in a transaction, so the password is used up and the number saved together.
  return () => {
    if (!codeHash || !useConfirmation(caller, what, codeHash)) return { errorCode: activityCodes.wrongOtp };
    return save();
  };
}
/** Saves a new number that callers sign in with themselves, and keeps this device signed in with it. */
const saveOwnNumber = (caller: Caller, phone: string, code: string, save: () => Refusal | undefined) =>
  onceProved(caller, { phone, code, what: `sign in with the number ${phone}` }, () => {
    const refusal = save();
    if (refusal) return refusal;
    moveSession(caller.sessionHash, phone);
    return { number: numberKeyOf(phone) };
  });

/**
 * The names of the fields that a call changes. Some pages don't send these names. Such pages have only the fields listed
 * here, so nothing else is saved, and the birthday stays as it is. They have the parents and the address only for
 * students of a school, who have a `place`, and send them empty for everybody else.
 */
function changedFieldsOf(changedNames: string, place: Place | undefined) {
  if (changedNames) return changedNames.split(',').filter(Boolean);
  const contactFields = ['name', 'phone', 'other', 'mail'];
  return place ? [...contactFields, 'mother', 'father', 'address'] : contactFields;
}

serve(peopleService, {
  students: (caller, { place, session }) => ({
    students: studentsIn(caller, place, session).map(({ active, ...student }) => ({
      ...student,
      ended: active ? null : true,
    })),
  }),

  changeDetails(caller, { member, from, to, changed: changedNames, code, role: _, ...sent }) {
    // The details in the form. `role` isn't one of them: nobody's role changes here.
    const entered = trimmed(splitPhones(sent));
    const changed = changedFieldsOf(changedNames, from);
    if (!areValidDetails(entered, changed)) return invalid;
    // If the office chose no other place, `from` and `to` are equal. Then no place is saved, because a colleague may
    // have moved the student since the page was opened.
    const newPlace = isStudent(member) && to?.id !== from?.id ? to : undefined;
    // Here students only move within their academic session. Promotion takes them to a later one. Batches have no
    // session: students get into them by `enrol`.
    if (newPlace && (!newPlace.session || newPlace.session !== from?.session)) return invalid;
    const save = () => {
      const refusal = changeMember(caller, member, entered, changed, newPlace);
      // The institute's file names some colleagues by their name and number. After this change it may name this person.
      if (!refusal && !isStudent(member)) reapplyFile(caller.organisation);
      return refusal;
    };
    if (movesOwnLogin(caller, member, entered, changed)) return saveOwnNumber(caller, entered.phone, code, save);
    const refusal = save();
    if (refusal) return refusal;
    // If the reply of `saveOwnNumber` was lost, the caller sends the same number again, and still needs its key to stay
    // signed in.
    const sendsOwnNumber = member.person === caller.person && changed.includes('phone');
    return { number: sendsOwnNumber ? numberKeyOf(entered.phone) : undefined };
  },

  endStudents(caller, { students, reason }) {
    for (const student of students) terminate(caller, student, reason);
    return {};
  },

  takeBackStudent: (caller, { student }) => takeBackMember(caller, student) ?? {},

  nextAdmissionId: (caller, { year }) => ({ id: /^\d{4}$/.test(year) ? nextAdmissionId(caller, year) : null }),

  admitStudent(caller, { session, place, classId, fee, day, admissionId, ...sent }) {
    const entered = trimmed({ ...splitPhones(sent), admission_id: admissionId, admitted: isDay(day) ? day : today() });
    const isOfSession = place.session === (session?.id ?? null);
    const isOfClass = String(place.class) === classId;
    if (!isOfSession || !isOfClass || !areValidDetails(entered) || !isBirthDate(sent.birth)) return invalid;
    const idOrRefusal = admit(caller, place, entered, fee);
    if (typeof idOrRefusal !== 'number') return idOrRefusal;
    return { key: signedKey('member', idOrRefusal), id: idOrRefusal };
  },

  staff: caller => ({
    staff: staffOf(caller).map(({ active, role, ...member }) => ({
      ...member,
      ended: !active,
      isAdministrator: role === roles.administrator || null,
    })),
  }),

  addColleague(caller, sent) {
    const entered = trimmed(splitPhones(sent));
    if (!areValidDetails(entered)) return invalid;
    if (findNamesake(caller, 'staff', entered)) return duplicate;
    const id = addAccount(caller, roles.staff, entered);
    // The institute's file may already name this person.
    reapplyFile(caller.organisation);
    return { id };
  },

  endMember(caller, { member, ends }) {
    // Nobody ends their own account: somebody has to be left who can take people back.
    if (member.id === caller.account) return notAllowed;
    if (!ends) return takeBackMember(caller, member) ?? {};
    terminate(caller, member);
    return {};
  },

  changeRights(caller, { member, access, before }) {
    if (isStudent(member) || !isAccess(access)) return invalid;
    return changeRights(caller, member, access, before) ? {} : notAllowed;
  },

  details: (_, { member }) => ({
    documents: documentsOf(member),
    enrolments: enrolmentsOf(member),
    rights: accessOf(member),
    isAdministrator: member.role === roles.administrator || null,
  }),

  addDocument(caller, { file, name, type, member }) {
    addDocument(caller, member, file, name || file.name, type);
    return {};
  },
  changeDocument(_, { document, type }) {
    setDocumentType(document, type);
    return {};
  },
  deleteDocument(caller, { document }) {
    removeDocument(caller, document);
    return {};
  },
  changePhoto: (_, { file, person }) => (setPhoto(person, file) ? {} : invalid),

  profile(caller) {
    const profile = profileOf({ id: caller.account });
    const { phone, other } = profile;
    const canProveOther = !!other && other !== phone && !isProved(phone, other) && hasProvedNumber(caller);
    const more = { mail: mailOf(caller), place: classNameOf(caller), unproved: canProveOther || null };
    return { people: [{ ...profile, ...more }] };
  },
  proveOther(caller, { code }) {
    const { other } = profileOf({ id: caller.account });
    if (!other) return notAllowed;
    const what = `get the one-time passwords of ${masked(caller.phone)} at ${other}`;
    return onceProved(caller, { phone: other, code, what }, () => {
      prove(caller.phone, other);
      return {};
    });
  },
});
