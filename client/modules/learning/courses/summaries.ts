/** The summaries of the open lesson, which is a chapter or a topic. Students read them and staff write them. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { text } from '../../../../contract/rules.ts';
import type { Summary } from '../../../../contract/services/courses.ts';
import { isStudent } from '../../../frame/session.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { richText } from '../../../kit/richtext.ts';
import { go, isOnTop, optionsButton, showMenu } from '../../../kit/screens.ts';
import { addButton } from './add-button.ts';
import { keyOfOpenLesson, lessonContent } from './open-lesson.ts';
import { courses } from './server.ts';
import { chosenTopicKeys, firstTopicId, topicField, topicLabels } from './topic-field.ts';

const form = createForm([
  { name: 'heading', label: 'Heading', rule: text(1, 100) },
  { name: 'text', label: 'Summary', kind: 'area', rule: text(1, 500) },
  topicField,
]);
const fieldsOf = ({ heading, text, topics }: Summary) => ({ heading, text, topic: firstTopicId(topics) });
/** Opens the form for a new summary, or to change the given one. */
function write(edited?: Summary) {
  // Only students open topics, so the lesson is a chapter here.
  const chapter = keyOfOpenLesson();
  const screen = formScreen({
    title: edited ? 'Edit Summary' : 'Add Summary',
    form,
    closesAfterSave: true,
    save({ heading, text, topic }) {
      const values = { heading, text, topics: chosenTopicKeys(topic) };
      if (!edited) return lessonContent.save(courses.addSummary({ ...values, chapter }, form));
      const changes = { changed: form.changed(), seen: form.seen() };
      const call = courses.changeSummary({ ...values, summary: edited.key, ...changes });
      return lessonContent.save(call, {
        onFailure() {
          // A colleague may have changed the summary meanwhile. The form then takes over the newer values.
          const newer = lessonContent.value?.summaries.find(({ id }) => id === edited.id);
          if (newer && isOnTop(screen)) form.takeNewer(fieldsOf(newer));
        },
      });
    },
  });
  if (edited) form.openDraft(`summary ${edited.id}`, fieldsOf(edited));
  else form.openDraft(`summary of ${chapter}`);
  go(screen);
  void form.focus();
}
const openOptions = (summary: Summary) =>
  showMenu(
    [
      { label: 'Edit', run: () => write(summary) },
      {
        label: 'Delete',
        confirm: 'Are you sure ?',
        danger: true,
        run: () => lessonContent.save(courses.deleteSummary({ summary: summary.key })),
      },
    ],
    summary.heading,
  );

const card = (summary: Summary) => {
  const { heading, text, topics } = summary;
  return html`<li class="card">
  <div class="titled"><h2>${heading}</h2>${isStudent ? '' : optionsButton(heading, () => openOptions(summary))}</div>
  <p>${richText(text)}</p>${topicLabels(topics)}</li>`;
};

export const summariesView = () =>
  lessonContent.view(
    ({ summaries }) =>
      html`${addButton('Add Summary', () => write())}${
        summaries.length
          ? html`<ul class="cards" aria-label="Summaries">${repeat(summaries, ({ id }) => id, card)}</ul>`
          : noRows('book', { text: 'No summaries yet' })
      }`,
  );
