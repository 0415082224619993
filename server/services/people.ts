/** The people of a branch: what forms send becomes names, numbers and details here. */
import { isDay } from '../../contract/dates.ts';
import { peopleService } from '../../contract/services/people.ts';
import { admit, nextAdmissionId } from '../domain/admission.ts';
import { today } from '../domain/clock.ts';
import { change, type Entered, isRight, moveTo, studentsIn, takeBack, terminate } from '../domain/people.ts';
import { placesOf } from '../domain/places.ts';
import { isPromoted } from '../domain/promotion.ts';
import { opaque } from '../domain/secrets.ts';
import { invalid, serve } from '../remoting.ts';

const genders = ['M', 'F', 'T'];

/** "9000000001,9000000002": the main number and the other one. */
function withPhones<T extends { phones: string }>({ phones, ...rest }: T) {
  const [phone = '', other = ''] = phones.split(',').map(one => one.trim());
  return { ...rest, phone, other };
}
const trimmed = (entered: Entered) =>
  Object.fromEntries(Object.entries(entered).map(([field, value]) => [field, value.trim()])) as unknown as Entered;

serve(peopleService, {
  getStuLstBtch: (caller, { list, session }) => ({
    schRes: placesOf(caller, session).map(place => ({
      className: place.className,
      name: place.name ?? '',
      id: place.id,
      students: String(place.students),
      classId: String(place.class),
      promoted: list === '1' && isPromoted(caller, place) ? 'Y' : null,
    })),
  }),

  getStuList: (caller, { place }) => ({
    schRes: studentsIn(caller, place).map(({ active, ...student }) => ({
      ...student,
      id: String(student.id),
      ended: active ? null : '1',
    })),
  }),

  updDetails(_, { id: member, from, to, changed, role: __, ...sent }) {
    const { mother, father, address, ...own } = withPhones(sent);
    const entered = trimmed(member.role === 'S' ? { ...own, mother, father, address } : own);
    if (!isRight(entered)) return invalid;
    change(member, entered, changed.split(',').filter(Boolean));
    // A page that names the same place twice may show an old one: only a change moves the student.
    if (to && to.id !== from?.id && member.role === 'S') moveTo(member.id, to);
    return {};
  },

  terminateStudent(caller, { id: students, reason }) {
    if (!reason.trim() || reason.length > 500) return invalid;
    for (const student of students) terminate(caller, student, reason.trim());
    return {};
  },

  revertTer(_, { id: student }) {
    takeBack(student);
    return {};
  },

  getAdmId: (caller, { year }) => ({ res: /^\d{4}$/.test(year) ? nextAdmissionId(caller, year) : null }),

  setStudentDetailsS(caller, { session, place, classId, fee: _, day, admissionId, ...sent }) {
    const entered = trimmed({ ...withPhones(sent), admission_id: admissionId, admitted: isDay(day) ? day : today() });
    const fits = place.session === (session?.id ?? null) && String(place.class) === classId;
    if (!fits || !isRight(entered) || !genders.includes(sent.gender) || !isDay(sent.birth)) return invalid;
    if (!entered.admission_id || entered.admission_id.length > 18) return invalid;
    const student = admit(caller, place, entered);
    return typeof student === 'number' ? { xl: opaque('member', student) } : student;
  },
});
