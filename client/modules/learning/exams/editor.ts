/** The paper of a draft: its author adds sections and questions, everybody else reads it. */
import { html } from 'lit-html';
import { isStem, numbered } from '../../../../contract/paper.ts';
import { digits, text } from '../../../../contract/rules.ts';
import type { ExamRow, QuestionRow, SectionRow } from '../../../../contract/services/exams.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { go, optionsButton, type Screen, showMenu } from '../../../kit/screens.ts';
import { optionList, paperView } from '../paper-view.ts';
import { addQuestion, changeQuestion } from './question-form.ts';
import { exams, isAuthor, titleOf } from './staff.ts';

export interface Paper {
  exam: ExamRow;
  sections: readonly SectionRow[];
  questions: readonly QuestionRow[];
}
const paper = store<Paper>({ exam: {} as ExamRow, sections: [], questions: [] });

async function load(exam = paper.exam) {
  const reply = await ask(exams.questions({ exam: exam.key }), { cover: true });
  if (reply) Object.assign(paper, { exam, sections: reply.sections, questions: reply.questions });
  return !!reply;
}
export async function openPaper(exam: ExamRow) {
  if (await load(exam)) go(screen);
}
const reload = () => load();
const holdsStem = ({ id }: SectionRow) => paper.questions.some(one => one.section === id && isStem(one));

const form = createForm([
  { name: 'name', label: 'Section', placeholder: 'Section Name', rule: text(1, 100) },
  { name: 'remark', label: 'Sub Heading', placeholder: 'Sub Heading (Optional)', rule: text(0, 100) },
  {
    name: 'total',
    label: 'Total Questions',
    kind: 'number',
    placeholder: 'Total Questions (Optional)',
    rule: digits(0, 5),
  },
]);
const looks = { title: 'Add Section', form } as const;
function addSection() {
  const exam = paper.exam.key;
  form.begin(`exam ${paper.exam.id} section`);
  go(
    formScreen({
      ...looks,
      keeps: true,
      async save({ total, ...values }) {
        const call = exams.addSection({ exam, total: total || '0', ...values }, form);
        return (await ask(call, { done: texts.created, failed: reload })) && reload();
      },
    }),
  );
}
function changeSection({ id, key, name, remark, total }: SectionRow) {
  form.begin(`exam section ${id}`, { name, remark, total: total === '0' ? '' : total });
  go(
    formScreen({
      ...looks,
      edits: true,
      async save({ total, ...values }) {
        const call = exams.changeSection({ section: key, total: total || '0', ...values });
        return (await ask(call, { done: texts.updated })) && reload();
      },
    }),
  );
}
const remove = (call: () => Promise<unknown>) => ({
  label: 'Delete',
  danger: true,
  confirm: 'Are you sure ?',
  run: async () => (await ask(call(), { cover: true })) && reload(),
});

const sectionTools = (section: SectionRow) =>
  optionsButton(section.name, () =>
    showMenu(
      [
        { label: 'Edit', run: () => changeSection(section) },
        !holdsStem(section) && remove(() => exams.deleteSection({ section: section.key })),
      ],
      section.name,
    ),
  );
const questionTools = (question: QuestionRow, label: string) =>
  optionsButton(label, () =>
    showMenu(
      [
        { label: 'Edit', run: () => changeQuestion(paper, question, reload) },
        remove(() => exams.deleteQuestion({ question: question.key })),
      ],
      label,
    ),
  );
const add = () => addQuestion(paper, undefined, reload);

const screen: Screen = {
  title: () => titleOf(paper.exam),
  look: 'exam-paper',
  full: true,
  actions: () =>
    isAuthor(paper.exam)
      ? [
          { label: 'Add Section', run: addSection },
          { label: 'Add Question', run: add },
        ]
      : [],
  view() {
    const mayChange = isAuthor(paper.exam);
    if (!paper.sections.length)
      return html`${noRows('worksheet', true, {
        text: 'This paper is empty',
        hint: mayChange ? 'It begins with a section, such as "Part A".' : '',
      })}`;
    return html`${paperView(paper.sections, numbered(paper.questions), {
      empty: html`<p class="hint">No questions in this section yet</p>`,
      ...(mayChange ? { sectionTools, tools: ({ question, label }) => questionTools(question, label) } : {}),
      options: ({ options, correct }) =>
        optionList(options, index => (index === Number(correct) ? { look: 'right', note: 'Correct' } : {})),
      below: ({ question, label }) =>
        mayChange && isStem(question)
          ? html`<button class="quiet" aria-label="Add Sub Question to ${label}"
              @click=${() => addQuestion(paper, question, reload)}>Add Sub Question</button>`
          : '',
    })}`;
  },
};
