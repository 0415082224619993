/**
 * The form for a question of an exam. After a save it stays open for the next question. A new question that isn't saved
 * yet stays on the phone when the teacher leaves the form, because papers are written bit by bit.
 */
import { html } from 'lit-html';
import {
  isStem,
  letter,
  limits,
  marksScale,
  noStem,
  numbered,
  readOptions,
  toOptions,
} from '../../../../contract/paper.ts';
import { text } from '../../../../contract/rules.ts';
import type { QuestionRow } from '../../../../contract/services/exams.ts';
import { ask } from '../../../kit/ask.ts';
import { type Composer, composerFor, writtenWithFiles } from '../../../kit/composer.ts';
import { drawn } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { go } from '../../../kit/screens.ts';
import { type Option, optionsFromLabels, optionsOf } from '../../../kit/select.ts';
import { findInvalidOption, optionBoxes, optionsToWrite } from '../options-to-write.ts';
import { filesOf } from '../paper-view.ts';
import type { Paper } from './editor.ts';
import { exams } from './staff.ts';

/** The value of `correct` if no option is marked as the right one. */
const noOption = '-1';
const emptyOptions = JSON.stringify(['', '', '', '']);

type Values = Readonly<Record<string, string>>;
/** Whether the question becomes a stem with the chosen marks. */
const makesStem = ({ marks }: Values) => marks === '0';
const isObjective = (values: Values) => values.type === 'options' && !makesStem(values);

/**
 * What the form is for. A stem is a text that several questions share: "part" is a new question that belongs to a stem,
 * "question" any other new question, and "edit" an existing one. Phones keep drafts under the first two names, so these
 * can't change.
 */
type Mode = 'question' | 'part' | 'edit';
/**
 * Whether the question of a form may itself be a stem. A question that belongs to a stem never is one, and a stem that
 * has questions must stay one.
 */
type StemRule = 'may' | 'must' | 'never';
/** Whether a question can have these marks: 0 marks make it a stem. */
const areMarksPossible: Record<StemRule, (marks: number) => boolean> = {
  may: () => true,
  must: marks => isStem({ marks }),
  never: marks => !isStem({ marks }),
};
const marksOptions = (stemRule: StemRule, values: Values): Option[] =>
  marksScale.filter(areMarksPossible[stemRule]).map(marks => {
    // The list explains what 0 marks mean. Once they are chosen, the field shows only the number.
    const needsRemark = marks === 0 && !makesStem(values);
    return { value: String(marks), label: needsRemark ? '0 (shared text)' : String(marks) };
  });
/** The stems of a section, to which a question can belong. */
const stemOptions = (paper: Paper, sectionId: string): Option[] =>
  numbered(paper.questions)
    .filter(({ question }) => isStem(question) && question.section === sectionId)
    .map(({ question, label }) => ({ value: question.key, label: `${label} ${question.text}` }));

/** Makes a check that returns `problem` if nothing is chosen. */
const requireChoice = (problem: string) => (value: string) => (value ? undefined : problem);

function createQuestionForm(paper: Paper, mode: Mode, stemRule: StemRule) {
  const form = createForm([
    {
      name: 'section',
      label: 'Section',
      kind: 'select',
      keptAfterSave: true,
      options: () => optionsOf(paper.sections),
      onChange: () => form.fill({ parent: '' }),
      check: requireChoice('Please Select Section'),
    },
    {
      name: 'marks',
      label: 'Marks',
      kind: 'select',
      options: (): Option[] => marksOptions(stemRule, form.values),
      check: requireChoice('Please Select Marks'),
    },
    // In this form `parent` is the key of the stem. In a saved question it is the stem's id.
    {
      name: 'parent',
      label: 'Part of',
      kind: 'select',
      keptAfterSave: true,
      options: (): Option[] => stemOptions(paper, form.values.section),
      isShown: () => mode === 'part',
      check: requireChoice('Please Select Part Of'),
    },
    {
      name: 'type',
      label: 'Define question',
      kind: 'choice',
      initialValue: 'words',
      options: optionsFromLabels({ options: 'Objective', words: 'Subjective' }),
      oldDraftValues: { O: 'options', S: 'words' },
    },
    { name: 'text', label: 'Text', kind: 'area', placeholder: 'Type your question here', rule: text(1, 3000) },
    // `optionRows` draws the next three fields: the texts of the options as a JSON list, the index of the right option,
    // and a further option that is still being typed.
    {
      name: 'options',
      label: 'Options',
      initialValue: emptyOptions,
      isShown: isObjective,
      check: () => firstInvalidOption().problem,
      focus: () => optionBoxes()[firstInvalidOption().index]?.focus(),
    },
    {
      name: 'correct',
      label: 'Correct',
      initialValue: noOption,
      isShown: isObjective,
      check: correct => (options()[Number(correct)] === undefined ? 'Please select correct answer' : undefined),
    },
    {
      name: 'more',
      label: 'Add option',
      rule: text(0, limits.option),
      isShown: isObjective,
      focus: () => optionBoxes().at(-1)?.focus(),
    },
  ]);

  const options = (): string[] => JSON.parse(form.values.options || emptyOptions);
  const firstInvalidOption = () => findInvalidOption(options(), limits.option, letter);
  const writeOptions = (texts: readonly string[]) => form.write('options', JSON.stringify(texts));
  function addOption() {
    const text = form.values.more.trim();
    if (!text) return form.showProblem('more', 'Cannot Be Empty');
    writeOptions([...options(), text]);
    form.write('more', '');
  }
  function removeOption(removedIndex: number) {
    const correct = Number(form.values.correct);
    writeOptions(options().filter((_, index) => index !== removedIndex));
    if (correct === removedIndex) form.write('correct', noOption);
    else if (correct > removedIndex) form.write('correct', String(correct - 1));
  }
  /** The options of an objective question. Other questions have none. */
  function optionRows() {
    if (!isObjective(form.values)) return '';
    return html`<div class="field"><span class="label">Options: tap the letter of the correct one</span>
      ${optionsToWrite({
        texts: options(),
        labelOf: letter,
        correctIndex: Number(form.values.correct),
        choose: index => form.write('correct', String(index)),
        write: writeOptions,
        remove: removeOption,
        next: { text: form.values.more, write: text => form.write('more', text), add: addOption },
      })}${form.notes(['options', 'correct', 'more'])}</div>`;
  }

  return {
    form,
    optionRows,
    /** The typed values as parameters of the call that saves the question. */
    readQuestion() {
      // The text of a further option counts even if the teacher didn't tap "Add".
      if (isObjective(form.values) && form.values.more.trim()) addOption();
      const { section: sectionId, marks, text } = form.read();
      const section = paper.sections.find(({ id }) => id === sectionId)!.key;
      const common = { section, marks, text };
      if (!isObjective(form.values)) return { ...common, type: 'words', correct: noOption, options: toOptions([]) };
      const optionTexts = options().map(option => option.trim());
      return { ...common, type: 'options', correct: form.values.correct, options: toOptions(optionTexts) };
    },
  };
}

/** The module code of the files that belong to questions. */
const filesModule = 'LMSASMTQ';
/** Waits for the question's files. A question needs none, but `isReady` would refuse a composer without any. */
async function areFilesReady(composer: Composer) {
  const hasFiles = composer.hasPendingFiles || composer.files.length > 0;
  return !hasFiles || (await composer.isReady());
}

/** Opens the form for a new question. If `stem` is given, the new question belongs to this stem. */
export function addQuestion(paper: Paper, stem: QuestionRow | undefined, reload: () => unknown) {
  const mode = stem ? 'part' : 'question';
  const stemRule = stem ? 'never' : 'may';
  const { form, readQuestion, optionRows } = createQuestionForm(paper, mode, stemRule);
  const draft = `exam ${paper.exam.id} ${mode}`;
  const composer = composerFor(`${draft} items`, {
    module: filesModule,
    sources: ['camera', 'gallery', 'document'],
    maxFiles: limits.files,
  });
  const section = stem?.section ?? paper.sections.at(-1)?.id ?? '';
  form.openDraft(draft);
  // The draft of a sub question may have been written for another stem.
  if (stem) form.fill({ section, parent: stem.key });
  // Without a draft, no section is chosen yet. That of a draft may have been deleted since.
  else if (!paper.sections.some(({ id }) => id === form.values.section)) form.fill({ section });
  go(
    formScreen({
      cssClass: 'question-form',
      form,
      keepsDraft: true,
      title: stem ? 'Add Sub Question' : 'Add Question',
      async save() {
        const question = readQuestion();
        if (!(await areFilesReady(composer))) return false;
        const call = exams.addQuestion(
          {
            ...question,
            exam: paper.exam.key,
            parent: stem ? form.values.parent : noStem,
            files: composer.filesText(),
          },
          writtenWithFiles(form, composer),
        );
        // If only the reply was lost, the paper now has the question.
        if (!(await ask(call, { successText: texts.created, onFailure: reload }))) return false;
        composer.reset();
        void reload();
        // On a slow line, the person may be writing in another module by now.
        if (document.hasFocus())
          void drawn().then(() => document.querySelector<HTMLElement>('.question-form textarea')?.focus());
        return true;
      },
      view: () => html`<div class="form">${form.fields(['section', 'marks', 'parent'])}
        ${makesStem(form.values) ? html`<p class="hint">The sub questions that you add to it share this text.</p>` : form.fields(['type'])}
        ${form.fields(['text'])}${optionRows()}
        <div class="field"><span class="label">Add Item</span>${composer.view()}</div></div>`,
    }),
  );
}
function stemRuleFor({ questions }: Paper, { id, parent }: QuestionRow): StemRule {
  if (parent !== noStem) return 'never';
  return questions.some(question => question.parent === id) ? 'must' : 'may';
}
/**
 * Opens the form for an existing question. Its type, its stem and its files can't be changed. If a stem moves to
 * another section, its questions move with it.
 */
export function changeQuestion(paper: Paper, question: QuestionRow, reload: () => unknown) {
  const { id, key, section, marks, type, text, correct, files } = question;
  const isSubQuestion = question.parent !== noStem;
  const stemRule = stemRuleFor(paper, question);
  const { form, readQuestion, optionRows } = createQuestionForm(paper, 'edit', stemRule);
  const options = JSON.stringify(readOptions(question.options));
  // A question that belongs to a stem stays in its section.
  const fieldNames = isSubQuestion ? (['marks', 'text'] as const) : (['section', 'marks', 'text'] as const);
  form.openDraft(`exam question ${id}`, { section, marks: String(marks), type, text, correct, options });
  go(
    formScreen({
      cssClass: 'question-form',
      form,
      title: 'Edit Question',
      editsRecord: true,
      async save() {
        const { type: _, ...values } = readQuestion();
        const call = exams.changeQuestion({ ...values, question: key });
        const saved = await ask(call, { successText: texts.updated });
        if (saved) void reload();
        return saved;
      },
      view: () => html`<div class="form">${form.fields(fieldNames)}${optionRows()}${filesOf(files)}</div>`,
    }),
  );
}
