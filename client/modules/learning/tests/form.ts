/** The form with which staff add a test to a subject or change it. The questions have a screen of their own. */
import { html } from 'lit-html';
import { text } from '../../../../contract/rules.ts';
import { answersShown, limits, type Test } from '../../../../contract/services/tests.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { go, isOnTop } from '../../../kit/screens.ts';
import { optionsFromLabels } from '../../../kit/select.ts';
import type { SubjectTests } from '../courses/chapters.ts';
import { paperFields, typeField } from './paper-fields.ts';
import { openQuestions } from './questions.ts';
import { server } from './server.ts';

const form = createForm([
  typeField({ quizLabel: 'Quiz' }),
  { name: 'title', label: 'Title', placeholder: 'Title', rule: text(1, limits.title) },
  {
    name: 'reveal',
    label: 'Reveal Answers',
    kind: 'select',
    options: optionsFromLabels({ [answersShown.atOnce]: 'Immediate', [answersShown.byHand]: 'Manual' }),
  },
  // The number of options of each question, the number of questions, and the description.
  ...paperFields,
]);
const screenSettings = { form, closesAfterSave: true } as const;

export function addTest({ subject, reload }: SubjectTests) {
  form.openDraft(`test new ${subject.id}`);
  let addedTest: Test | undefined;
  go(
    formScreen({
      ...screenSettings,
      title: 'Add Assessment',
      keepsDraft: true,
      async save({ type, title, text, options, reveal, rows }) {
        const call = server.addTest(
          { subject: subject.key, type, title, text, options, reveal, rows: Number(rows) },
          form,
        );
        const reply = await ask(call, { onFailure: reload });
        if (!reply) return false;
        const { id, key } = reply;
        const fields = { title, text, options: Number(options), reveal, published: false, starts: null, ends: null };
        addedTest = { id, key, type: type as Test['type'], ...fields };
        return true;
      },
      // After a new test was saved, the screen for its questions opens over the list.
      afterLeaving() {
        if (!addedTest) return;
        void reload();
        void openQuestions(addedTest);
      },
    }),
  );
}
const fieldsOf = ({ type, title, text, options, reveal }: Test) => ({
  type,
  title,
  text,
  options: String(options),
  reveal,
  // The form for a changed test doesn't show the number of questions, but checks it all the same.
  rows: '1',
});
/** The fields that can be changed later. The type and the number of questions are only chosen when a test is added. */
const changeable = ['title', 'reveal', 'options', 'text'] as const;
export function changeTest(test: Test, list: SubjectTests) {
  const { id, key, type } = test;
  form.openDraft(`test ${id}`, fieldsOf(test));
  const screen = formScreen({
    ...screenSettings,
    title: 'Edit Assessment',
    view: () => html`<div class="form">${form.fields(changeable)}</div>`,
    async save(values) {
      const { title, text, options, reveal } = values;
      const fields = { type, title, text, options, reveal };
      const call = server.changeTest({ ...fields, test: key, changed: form.changed(), seen: form.seen() });
      const saved = await ask(call, {
        async onFailure() {
          // A colleague may have changed the test meanwhile. The form then takes over the newer values.
          await list.reload();
          const newer = list.tests.find(one => one.id === id);
          // The teacher may have opened another test in the same form since.
          if (newer && isOnTop(screen)) form.takeNewer(fieldsOf(newer));
        },
      });
      if (saved) void list.reload();
      return saved;
    },
  });
  go(screen);
}
