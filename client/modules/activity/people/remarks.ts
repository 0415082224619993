/** What staff have remarked on a student. */
import { text } from '../../../../contract/rules.ts';
import { profileService, type Remark } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { notes } from '../../../kit/notes.ts';
import { createReading } from '../../../kit/reading.ts';
import { go } from '../../../kit/screens.ts';

const server = serviceOf(profileService);

const state = { key: '', name: '' };
const remarks = createReading<readonly Remark[]>();

const form = createForm([
  { name: 'text', label: 'Remark', kind: 'area', rule: text(1, 500), placeholder: 'Type your remark here...' },
]);
const screen = formScreen({
  title: 'Remarks',
  purpose: () => state.name,
  form,
  save: ({ text }) => ask(server.addRemark({ key: state.key, text }, form), { done: texts.saved }),
  more: () =>
    notes(
      'Previous Remarks',
      (remarks.value ?? []).map(({ author, text, time }) => ({ title: author, text, time })),
    ),
});

export async function showRemarks({ key, name }: { key: string; name: string }) {
  if (!(await remarks.open(async () => (await ask(server.remarks({ key }), { cover: true }))?.remarks))) return;
  Object.assign(state, { key, name });
  form.begin(`remark ${key}`);
  go(screen);
}
