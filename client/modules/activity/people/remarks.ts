/** What staff have remarked on a student. */
import { text } from '../../../../contract/rules.ts';
import { profileService, type Remark } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { name as ownName } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { notes } from '../../../kit/notes.ts';
import { go } from '../../../kit/screens.ts';

const server = serviceOf(profileService);

const state = store({ key: '', name: '', remarks: [] as readonly Remark[] });

const form = createForm([
  { name: 'text', label: 'Remark', kind: 'area', rule: text(1, 500), placeholder: 'Type your remark here...' },
]);
const screen = formScreen({
  title: 'Remarks',
  purpose: () => state.name,
  form,
  async save({ text }) {
    const saved = await ask(server.addRemark({ key: state.key, text }, form), { done: texts.saved });
    if (saved) state.remarks = [{ author: ownName, text, time: 'now' }, ...state.remarks];
    return saved;
  },
  more: () =>
    notes(
      'Previous Remarks',
      state.remarks.map(({ author, text, time }) => ({ title: author, text, time })),
    ),
});

export async function showRemarks({ key, name }: { key: string; name: string }) {
  const reply = await ask(server.remarks({ key }), { cover: true });
  if (!reply) return;
  Object.assign(state, { key, name, remarks: reply.remarks });
  form.begin(`remark ${key}`);
  go(screen);
}
