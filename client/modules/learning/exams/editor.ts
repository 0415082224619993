/** The paper of a draft. Its author adds sections and questions; everybody else can only read it. */
import { html } from 'lit-html';
import { isStem, type Numbered, numbered } from '../../../../contract/paper.ts';
import { digits, text } from '../../../../contract/rules.ts';
import type { ExamRow, QuestionRow, SectionRow } from '../../../../contract/services/exams.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { closeScreen, go, optionsButton, showMenu } from '../../../kit/screens.ts';
import type { Call } from '../../../remote/client.ts';
import { optionList, paperView } from '../paper-view.ts';
import { addQuestion, changeQuestion } from './question-form.ts';
import { exams, headingOf, isAuthor } from './staff.ts';

export interface Paper {
  exam: ExamRow;
  sections: readonly SectionRow[];
  questions: readonly QuestionRow[];
}
/** The paper that is on the screen. */
interface OpenPaper extends Paper {
  /** Loads the paper again. Returns false if that failed. */
  reload(): Promise<boolean>;
}
/** Whether a section has a stem, which is a text that several questions share. */
const hasStem = ({ questions }: Paper, { id }: SectionRow) =>
  questions.some(question => question.section === id && isStem(question));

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
/** The stored `total` of a section whose author has left this optional field empty. */
const noTotal = '0';
/** What the forms for a new and for an existing section have in common. People know both by this title. */
const common = { title: 'Add Section', form } as const;
function addSection(paper: OpenPaper) {
  const { exam, reload } = paper;
  form.openDraft(`exam ${exam.id} section`);
  const goOnToQuestion = async () => {
    if (await closeScreen(sectionScreen)) addQuestion(paper, undefined, reload);
  };
  const sectionScreen = formScreen({
    ...common,
    keepsDraft: true,
    belowFields: () =>
      paper.sections.length
        ? html`<button type="button" class="main soft" @click=${goOnToQuestion}>Add Question</button>`
        : '',
    async save({ total, ...values }) {
      const call = exams.addSection({ exam: exam.key, total: total || noTotal, ...values }, form);
      const added = await ask(call, { successText: texts.created, onFailure: reload });
      if (added) await reload();
      // The section is saved even if the paper could not be reloaded. If this returned false, the form would stay
      // filled, and a second section would be added.
      return added;
    },
  });
  go(sectionScreen);
}
function changeSection({ id, key, name, remark, total }: SectionRow) {
  form.openDraft(`exam section ${id}`, { name, remark, total: total === noTotal ? '' : total });
  go(
    formScreen({
      ...common,
      editsRecord: true,
      async save({ total, ...values }) {
        const call = exams.changeSection({ section: key, total: total || noTotal, ...values });
        return ask(call, { successText: texts.updated });
      },
    }),
  );
}
/** The menu item that deletes a section or a question, by the given call. */
const deletionItem = (call: () => Call<unknown>) => ({
  label: 'Delete',
  danger: true,
  confirm: 'Are you sure ?',
  run: () => ask(call()),
});

/**
 * The menu of a section. The server deletes only empty sections. For a section with a stem, the menu doesn't even have
 * "Delete".
 */
const sectionTools = (paper: OpenPaper, section: SectionRow) =>
  optionsButton(section.name, () =>
    showMenu(
      [
        { label: 'Edit', run: () => changeSection(section) },
        !hasStem(paper, section) && deletionItem(() => exams.deleteSection({ section: section.key })),
      ],
      section.name,
    ),
  );
const questionTools = (paper: OpenPaper, question: QuestionRow, label: string) =>
  optionsButton(label, () =>
    showMenu(
      [
        { label: 'Edit', run: () => changeQuestion(paper, question, paper.reload) },
        deletionItem(() => exams.deleteQuestion({ question: question.key })),
      ],
      label,
    ),
  );
/** The buttons of sections and questions, which only the paper's author sees. */
const authorTools = (paper: OpenPaper) => ({
  sectionTools: (section: SectionRow) => sectionTools(paper, section),
  questionTools: ({ question, label }: Numbered<QuestionRow>) => questionTools(paper, question, label),
  belowQuestion: ({ question, label }: Numbered<QuestionRow>) =>
    isStem(question)
      ? html`<button class="quiet" aria-label="Add Sub Question to ${label}"
          @click=${() => addQuestion(paper, question, paper.reload)}>Add Sub Question</button>`
      : '',
});
function view(paper: OpenPaper, mayChange: boolean) {
  if (!paper.sections.length) {
    return noRows('worksheet', {
      text: 'This paper is empty',
      hint: mayChange ? 'It begins with a section, such as "Part A".' : '',
    });
  }
  return html`${paperView(paper.sections, numbered(paper.questions), {
    whenEmpty: html`<p class="hint">No questions in this section yet</p>`,
    options: ({ options, correct }) =>
      optionList(options, optionIndex => (optionIndex === correct ? { cssClass: 'right', note: 'Correct' } : {})),
    ...(mayChange ? authorTools(paper) : {}),
  })}`;
}

function authorActions(paper: OpenPaper) {
  const actions = [{ label: 'Add Section', run: () => addSection(paper) }];
  // A question needs a section to which it belongs.
  if (paper.sections.length) {
    actions.push({ label: 'Add Question', run: () => addQuestion(paper, undefined, paper.reload) });
  }
  return actions;
}

export async function openPaper(exam: ExamRow) {
  const paper = store<OpenPaper>({ exam, sections: [], questions: [], reload });
  async function reload() {
    const reply = await ask(exams.questions({ exam: exam.key }), { coversPage: true });
    if (reply) Object.assign(paper, { sections: reply.sections, questions: reply.questions });
    return !!reply;
  }
  if (!(await reload())) return;
  const mayChange = isAuthor(exam);
  go({
    title: headingOf(exam),
    cssClass: 'exam-paper',
    hidesMenu: true,
    refresh: reload,
    actions: () => (mayChange ? authorActions(paper) : []),
    view: () => view(paper, mayChange),
  });
}
