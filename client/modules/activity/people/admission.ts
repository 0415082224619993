/** Admission of a student: to a section of the academic session on view, or to a batch with the first payment. */
import { activityCodes } from '../../../../contract/codes.ts';
import { mail, mobile, text } from '../../../../contract/rules.ts';
import { enrolmentService } from '../../../../contract/services/enrolments.ts';
import { peopleService } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { say, texts } from '../../../kit/messages.ts';
import { joinPhones, splitName } from '../../../kit/people.ts';
import { go } from '../../../kit/screens.ts';
import { yesOrNo } from '../../../kit/select.ts';
import { firstFees, proposedFees, toFees } from '../batches/first-fees.ts';
import { institute, may, refreshInstitute } from '../institute.ts';
import { moduleTexts } from '../texts.ts';
import { bloodGroup, dateOfBirth, genders, nameField, otherPhoneField } from './details.ts';
import { choosePlace, type Place, placeName } from './places.ts';

const school = serviceOf(peopleService);
const coaching = serviceOf(enrolmentService);

/**
 * The server proposes an admission id for the year of the academic session, such as "20260007", which the office can't
 * edit. Without a session it proposes none, and the office types the id.
 */
const state = store({ isIdProposed: false });

const form = createForm([
  nameField,
  {
    name: 'admissionId',
    label: 'Admission ID',
    rule: text(1, 18),
    isReadOnly: () => state.isIdProposed,
    isShown: () => isSchool,
  },
  { name: 'phone', label: 'Number', kind: 'phone', rule: mobile(1, 10), placeholder: 'Mobile' },
  otherPhoneField,
  { name: 'gender', label: 'Gender', kind: 'select', options: genders, initialValue: 'M', isShown: () => isSchool },
  { ...dateOfBirth, isShown: () => isSchool },
  { ...bloodGroup, isShown: () => isSchool },
  { name: 'mother', label: 'Mother', rule: text(0, 50), isShown: () => isSchool },
  { name: 'father', label: 'Father', rule: text(0, 50), isShown: () => isSchool },
  { name: 'address', label: 'Address', rule: text(0, 100), isShown: () => isSchool },
  { name: 'mail', label: 'Email', kind: 'mail', rule: mail(0, 50) },
  {
    name: 'withFee',
    label: 'Admission Fee',
    kind: 'choice',
    initialValue: 'Y',
    keptAfterSave: true,
    isShown: () => isSchool,
    options: yesOrNo,
  },
  ...firstFees,
]);

export const admitStudent = () => choosePlace(place => admitTo(place), { purpose: 'for the new student' });
/** Fills in the id that the server proposes. Returns false if the server couldn't be asked. */
async function proposeId() {
  const year = institute.session?.starts.split('-')[0];
  const reply = await ask(school.nextAdmissionId({ year }), { coversPage: true });
  if (!reply) return false;
  form.fill({ admissionId: reply.id ?? '' });
  state.isIdProposed = reply.id !== null;
  return true;
}
/**
 * Opens the form for a new student. `markInList` is called with the id of the new student, for the list beside which the
 * student opens.
 */
export async function admitTo(place: Place, markInList?: (id: string) => void) {
  // "Admission Fee" keeps the answer of the last admission, so an office that charges no fee answers "No" only once. A
  // draft has its own.
  const { withFee } = form.values;
  form.openDraft(`admission ${place.id}`, isSchool ? {} : proposedFees(place));
  if (!form.isChanged()) form.fill({ withFee });
  if (isSchool && !(await proposeId())) return;
  /** Opens the student who was admitted, once the form has been left. */
  let openAdmitted: (() => unknown) | undefined;
  go(
    formScreen({
      title: placeName(place),
      subtitle: 'New student',
      unsavedName: `New student in ${placeName(place)}`,
      form,
      closesAfterSave: true,
      async save(values) {
        openAdmitted = isSchool ? await admitToSchool(place, values, markInList) : await admitToBatch(place, values);
        return !!openAdmitted;
      },
      afterLeaving: () => {
        void openAdmitted?.();
      },
    }),
  );
}

type FormValues = ReturnType<typeof form.read>;
/** Resolves to a function that opens the new student, or to undefined when the server has refused. */
async function admitToSchool(
  place: Place,
  { name, phone, other, ...entered }: FormValues,
  markInList?: (id: string) => void,
) {
  const { first, last } = splitName(name);
  const { admissionId, gender, birth, blood, mother, father, address, mail } = entered;
  const call = school.admitStudent(
    {
      admissionId,
      gender,
      birth,
      blood,
      mother,
      father,
      address,
      mail,
      first,
      last,
      fee: form.isYes('withFee'),
      phones: joinPhones(phone, other),
      place: place.id,
      classId: place.classId,
      // Empty means the server's today. With a date, a second try after midnight would differ from the first one, and the
      // server would take it for another admission.
      day: '',
    },
    form,
  );
  const codes = {
    [activityCodes.admissionIdTaken]() {
      if (!state.isIdProposed) return form.showProblem('admissionId', moduleTexts.admissionIdTaken);
      // A colleague has used the proposed id for another student meanwhile, so the next one is proposed.
      say(moduleTexts.admissionIdTaken);
      void proposeId();
    },
  };
  const admitted = await ask(call, { successText: texts.added, onErrorCode: codes });
  if (!admitted) return undefined;
  const student = {
    name: `${first} ${last}`.trim(),
    key: admitted.key,
    place: place.id,
    classId: place.classId,
    placeLabel: placeName(place),
  };
  return async () => {
    markInList?.(String(admitted.id));
    await (await import('./profile.ts')).openProfile(student);
  };
}
/** Resolves to a function that opens the new student, or to undefined when the server has refused. */
async function admitToBatch(place: Place, { name, phone, other, mail, ...entered }: FormValues) {
  const { first, last } = splitName(name);
  const call = coaching.admitStudent(
    {
      ...toFees(entered),
      first,
      last,
      mail,
      phones: joinPhones(phone, other),
      batch: place.id,
      classId: place.classId,
    },
    form,
  );
  const admitted = await ask(call, { successText: texts.added });
  if (!admitted) return undefined;
  void refreshInstitute();
  const id = String(admitted.id);
  return async () => {
    if (may('students')) await (await import('./students.ts')).openAdmitted(id, place.id);
  };
}
