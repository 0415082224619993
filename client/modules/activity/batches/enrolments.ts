/** The batches of a student: joining another one with its first payment, leaving one and coming back. */
import { html } from 'lit-html';
import { enrolmentService } from '../../../../contract/services/enrolments.ts';
import type { Enrolment } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, schoolDay } from '../../../kit/dates.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { icon } from '../../../kit/icons.ts';
import { texts } from '../../../kit/messages.ts';
import { splitName } from '../../../kit/people.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { askSure, closeScreen, go } from '../../../kit/screens.ts';
import { refreshInstitute } from '../institute.ts';
import type { MemberTab } from '../people/member.ts';
import { choosePlace, placeName } from '../people/places.ts';
import { firstFees, proposedFees, toFees } from './first-fees.ts';

const server = serviceOf(enrolmentService);

type Enrolments = ReturnType<typeof createRecords<Enrolment>>;
interface Student {
  id: string;
  name: string;
  phone: string;
}
/** Called when the student has joined a batch, left it or come back. */
type OnChange = (batchId: string, hasLeft: boolean) => unknown;
const [registration, ...others] = firstFees;
const form = createForm([{ ...registration, label: 'Reg Fee' }, ...others]);
const join = ({ id: student, name, phone }: Student, enrolments: Enrolments, onChange: OnChange) =>
  choosePlace(
    (chosen, choosingScreen) => {
      const { id: batchId, classId, className, name: batchName } = chosen;
      // The form keeps the way of paying, so it has to be chosen only once when several students are enrolled. A draft has
      // its own.
      const { mode } = form.values;
      form.openDraft(`enrolment ${student} ${batchId}`, proposedFees(chosen));
      if (!form.isChanged()) form.fill({ mode });
      go(
        formScreen({
          title: placeName(chosen),
          unsavedName: `${name} in ${placeName(chosen)}`,
          form,
          async save(entered) {
            const { first: firstName } = splitName(name);
            // The server finds the student by the id, but pages send the first name and the phone number too.
            const call = server.enrol(
              { ...toFees(entered), first: firstName, phone, batch: batchId, classId, student },
              form,
            );
            const saved = await ask(call, { successText: texts.added });
            if (!saved) return false;
            const id = String(saved.id);
            // A student who comes back to a former batch has a row for it already. This row is removed first, because
            // the list scrolls only to a row that it didn't have before.
            enrolments.remove({ id });
            enrolments.add({
              id,
              course: className,
              batch: batchName,
              since: schoolDay(),
              ended: false,
              batchId,
            });
            const hasLeft = false;
            onChange(batchId, hasLeft);
            void refreshInstitute();
            // This closes the choice of the batch too, and leads back to the student.
            await closeScreen(choosingScreen);
            return true;
          },
        }),
      );
    },
    { purpose: `for ${name}` },
  );

/** Returns "Physics - Morning", for example. */
const nameOf = ({ course, batch }: Enrolment) => `${course} - ${batch}`;
const changeLabel = (enrolment: Enrolment) =>
  `${enrolment.ended ? 'Put back into' : 'Take out of'} ${nameOf(enrolment)}`;
/** Takes the student out of a batch, or puts somebody who has left it back in. */
async function change(enrolment: Enrolment, student: Student, enrolments: Enrolments, onChange: OnChange) {
  const { id, batchId } = enrolment;
  const leaves = !enrolment.ended;
  if (!(await askSure(`${changeLabel(enrolment)}: ${student.name}`))) return;
  const call = server.changeEnrolment({
    enrolment: id,
    change: leaves ? 'leave' : 'return',
    student: student.id,
    batch: batchId,
  });
  if (!(await ask(call))) return;
  enrolments.change(enrolment, { ended: leaves });
  onChange(batchId, leaves);
}

/**
 * The tab with a student's batches. `student` is a function, because another tab can change the name and number. `read`
 * loads the batches again after a save.
 */
export function enrolmentsOf(
  student: () => Student,
  stored: readonly Enrolment[],
  read: () => Promise<readonly Enrolment[] | undefined>,
  onChange: OnChange,
): MemberTab {
  const enrolments = createRecords<Enrolment>();
  enrolments.fill(stored, read);
  const row = (enrolment: Enrolment) => {
    const { since, ended } = enrolment;
    return recordRow({
      title: nameOf(enrolment),
      note: since ? `Enrolled on ${dateText(since)}` : undefined,
      isCrossedOut: ended,
      afterTitle: html`<button class="tool" aria-label=${changeLabel(enrolment)}
        @click=${() => change(enrolment, student(), enrolments, onChange)}>${icon(ended ? 'plus' : 'bin')}</button>`,
    });
  };
  return {
    view: () => enrolments.view(row, { label: 'Batches', icon: 'learn', whenEmpty: { text: 'In no batch yet' } }),
    actions: () => [{ label: 'Add to batch', run: () => join(student(), enrolments, onChange) }],
  };
}
