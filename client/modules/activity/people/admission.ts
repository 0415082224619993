/** Admission of a student to a section of the academic session on view. */
import { peopleService } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { today } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { say } from '../../../kit/messages.ts';
import { joinPhones, splitName } from '../../../kit/people.ts';
import { go } from '../../../kit/screens.ts';
import { institute } from '../institute.ts';
import { own } from '../messages.ts';
import { detailFields, genders } from './details.ts';
import { choosePlace, type Place, placeName } from './places.ts';
import { openProfile, type Student } from './profile.ts';

const server = serviceOf(peopleService);

const state = store({
  place: undefined as Place | undefined,
  /** The server proposes the next admission id; else the office writes its own. */
  proposed: false,
  /** Whose profile opens once the form has gone. */
  admitted: undefined as Student | undefined,
});
const taken = 33;

const [name, , other] = detailFields;
const form = createForm([
  name,
  { name: 'admissionId', label: 'Admission ID', rule: 'O_X_X_1_18', locked: () => state.proposed },
  { name: 'phone', label: 'Number', kind: 'phone', rule: 'M_X_X_1_10' },
  other,
  { name: 'gender', label: 'Gender', kind: 'select', options: genders, start: 'M' },
  { name: 'birth', label: 'DOB', kind: 'date', rule: 'O_X_X_10_10' },
  { name: 'mother', label: 'Mother', rule: 'O_X_X_0_50' },
  { name: 'father', label: 'Father', rule: 'O_X_X_0_50' },
  { name: 'address', label: 'Address', rule: 'O_X_X_0_100' },
  { name: 'mail', label: 'Email', kind: 'mail', rule: 'E_X_X_0_50' },
  {
    name: 'fee',
    label: 'Admission Fee',
    kind: 'choice',
    start: 'Y',
    stays: true,
    options: [
      { value: 'Y', label: 'Yes' },
      { value: 'N', label: 'No' },
    ],
  },
]);

export const admitStudent = () => choosePlace(openForm);
async function propose() {
  const year = institute.session?.starts.split('-')[0];
  const reply = await ask(server.getAdmId({ year }), { cover: true });
  if (!reply) return false;
  form.fill({ admissionId: reply.res ?? '' });
  state.proposed = reply.res !== null;
  return true;
}
async function openForm(place: Place) {
  if (!(await propose())) return;
  state.place = place;
  go(admission);
}

const admission = formScreen({
  title: () => placeName(state.place!),
  form,
  closes: true,
  async save({ name, phone, other, ...entered }) {
    const place = state.place!;
    const { first, last } = splitName(name);
    const call = server.setStudentDetailsS({
      ...{ ...entered, first, last },
      ...{ phones: joinPhones(phone, other), place: place.id, classId: place.classId, day: today() },
    });
    const codes = {
      // Somebody else has admitted a student meanwhile.
      [taken]() {
        say(own.admissionIdTaken);
        if (state.proposed) void propose();
      },
    };
    const admitted = await ask(call, { cover: true, done: 'Added Successfully', codes });
    if (!admitted) return undefined;
    state.admitted = { name: `${first} ${last}`.trim(), key: admitted.xl, place: place.id, classId: place.classId };
    return admitted;
  },
  left() {
    const { admitted } = state;
    state.admitted = undefined;
    if (admitted) void openProfile(admitted);
  },
});
