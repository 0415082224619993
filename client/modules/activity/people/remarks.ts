/** The remarks of staff about a student, with a form that adds one. */
import { text } from '../../../../contract/rules.ts';
import { profileService, type Remark } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { noteList } from '../../../kit/notes.ts';
import { createReading } from '../../../kit/reading.ts';
import { go } from '../../../kit/screens.ts';
import type { Student } from './student.ts';

const server = serviceOf(profileService);

export async function showRemarks(student: Pick<Student, 'key' | 'name'>) {
  const remarks = createReading<readonly Remark[]>();
  const readRemarks = async () => (await ask(server.remarks({ student: student.key }), { coversPage: true }))?.remarks;
  if (!(await remarks.open(readRemarks))) return;
  const form = createForm([
    { name: 'text', label: 'Remark', kind: 'area', rule: text(1, 500), placeholder: 'Type your remark here...' },
  ]);
  form.openDraft(`remark ${student.key}`);
  go(
    formScreen({
      title: 'Remarks',
      subtitle: student.name,
      form,
      save: ({ text }) => ask(server.addRemark({ student: student.key, text }, form), { successText: texts.saved }),
      listBelow: () =>
        noteList(
          'Previous Remarks',
          (remarks.value ?? []).map(({ author, text, time }) => ({ title: author, text, time })),
        ),
    }),
  );
}
