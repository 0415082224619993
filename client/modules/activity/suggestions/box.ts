/**
 * The suggestion box, in which a student writes to the institute and finds the suggestions that he or she sent before.
 */
import { text } from '../../../../contract/rules.ts';
import type { RowOf } from '../../../../contract/service.ts';
import { coachingSuggestionBox, senderText, suggestionBox } from '../../../../contract/services/suggestions.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account, isSchool, nameAndClass, ownName } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { noteList } from '../../../kit/notes.ts';
import { go } from '../../../kit/screens.ts';

const server = serviceOf(suggestionBox);
/** Students of coaching institutes send their suggestions here, but read them from `server` like everybody else. */
const coaching = serviceOf(coachingSuggestionBox);

type Suggestion = RowOf<typeof suggestionBox, 'suggestions', 'suggestions'>;
/** What the student has suggested before, newest first. */
const state = store({ sent: [] as readonly Suggestion[] });
async function loadSent() {
  const reply = await ask(server.suggestions(), { coversPage: true });
  if (reply) state.sent = reply.suggestions;
  return !!reply;
}
const form = createForm([
  { name: 'title', label: 'Title', rule: text(5, 120) },
  {
    name: 'text',
    label: 'Suggestion',
    kind: 'area',
    rule: text(5, 1000),
    placeholder: 'Type your suggestion here...',
  },
]);
form.openDraft('suggestion');
const screen = formScreen({
  title: 'Suggestion Box',
  subtitle: nameAndClass,
  form,
  buttonLabel: 'Send',
  keepsDraft: true,
  refresh: loadSent,
  async save({ title, text }) {
    const sender = senderText(ownName, [account.className, account.sectionName].filter(Boolean).join('-'));
    const call = isSchool
      ? server.addSuggestion({ title, text, sender }, form)
      : coaching.addSuggestion({ title, text }, form);
    const saved = await ask(call, { successText: 'Sent Successfully' });
    // `noteList` shows the time "now" as it is, and all others as dates.
    if (saved) state.sent = [{ title, text, time: 'now' }, ...state.sent];
    return saved;
  },
  listBelow: () => noteList('Previous Suggestions', state.sent),
});

export async function openSuggestionBox() {
  if (await loadSent()) go(screen);
}
