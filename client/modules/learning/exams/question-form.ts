/**
 * One question of a paper. The form stays for the next one, and what stands in it outlives the page: a paper is written
 * on a phone, in between.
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
import { type Composer, composerFor } from '../../../kit/composer.ts';
import { drawn } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { go } from '../../../kit/screens.ts';
import { type Option, optionsFromLabels, optionsOf } from '../../../kit/select.ts';
import { optionBoxes, optionsToWrite, wrongOption } from '../options-to-write.ts';
import { filesOf } from '../paper-view.ts';
import type { Paper } from './editor.ts';
import { exams } from './staff.ts';

/** A check that something is chosen, with what is said if not. */
const wanted = (problem: string) => (value: string) => (value ? undefined : problem);
/** In the place of the right option. */
const noneCorrect = '-1';
const emptyOptions = JSON.stringify(['', '', '', '']);
/** "part": a question below a stem. */
type Mode = 'question' | 'part' | 'edit';
/**
 * `stem` says whether the question can be one: a question below a stem never is, and a stem with questions below it
 * stays one.
 */
function createQuestionForm(paper: Paper, mode: Mode, stem: 'may' | 'must' | 'never') {
  const stems = (): Option[] =>
    numbered(paper.questions)
      .filter(({ question }) => isStem(question) && question.section === form.values.section)
      .map(({ question, label }) => ({ value: question.key, label: `${label} ${question.text}` }));
  const marks = (): Option[] =>
    marksScale
      .filter(marks => stem === 'may' || isStem({ marks }) === (stem === 'must'))
      .map(marks => ({ value: String(marks), label: marks || isShared() ? String(marks) : '0 (shared text)' }));

  const form = createForm([
    {
      name: 'section',
      label: 'Section',
      kind: 'select',
      keptAfterSave: true,
      options: () => optionsOf(paper.sections),
      changed: () => form.fill({ parent: '' }),
      check: wanted('Please Select Section'),
    },
    { name: 'marks', label: 'Marks', kind: 'select', options: marks, check: wanted('Please Select Marks') },
    {
      name: 'parent',
      label: 'Part of',
      kind: 'select',
      keptAfterSave: true,
      options: stems,
      when: () => mode === 'part',
      check: wanted('Please Select Part Of'),
    },
    {
      name: 'type',
      label: 'Define question',
      kind: 'choice',
      start: 'words',
      options: optionsFromLabels({ options: 'Objective', words: 'Subjective' }),
      formerValues: { O: 'options', S: 'words' },
    },
    { name: 'text', label: 'Text', kind: 'area', placeholder: 'Type your question here', rule: text(1, 3000) },
    // The next three are drawn by `optionRows`: the texts of the options, the place of the right one, and one more
    // option.
    {
      name: 'options',
      label: 'Options',
      start: emptyOptions,
      when: isObjective,
      check: () => wrong().problem,
      focus: () => optionBoxes()[wrong().at]?.focus(),
    },
    {
      name: 'correct',
      label: 'Correct',
      start: noneCorrect,
      when: isObjective,
      check: correct => (Number(correct) in options() ? undefined : 'Please select correct answer'),
    },
    {
      name: 'more',
      label: 'Add option',
      rule: text(0, limits.option),
      when: isObjective,
      focus: () => optionBoxes().at(-1)?.focus(),
    },
  ]);
  /** A stem: its text is shared by the questions below it. */
  function isShared(): boolean {
    return form.values.marks === '0';
  }
  function isObjective(): boolean {
    return form.values.type === 'options' && !isShared();
  }
  const options = (): string[] => JSON.parse(form.values.options || emptyOptions);
  const wrong = () => wrongOption(options(), limits.option, letter);
  const write = (texts: readonly string[]) => form.write('options', JSON.stringify(texts));

  function addOption() {
    const text = form.values.more.trim();
    if (!text) return form.showProblem('more', 'Cannot Be Empty');
    write([...options(), text]);
    form.write('more', '');
  }
  function removeOption(at: number) {
    const correct = Number(form.values.correct);
    write(options().filter((_, index) => index !== at));
    if (correct >= at) form.write('correct', correct === at ? noneCorrect : String(correct - 1));
  }
  const optionRows = () => html`<div class="field"><span class="label">Options: tap the letter of the correct one</span>
  ${optionsToWrite({
    texts: options(),
    mark: letter,
    correct: Number(form.values.correct),
    choose: at => form.write('correct', String(at)),
    write,
    remove: removeOption,
    next: { text: form.values.more, write: text => form.write('more', text), add: addOption },
  })}${form.notes(['options', 'correct', 'more'])}</div>`;

  /** The question as the server takes it. */
  function entry() {
    // A text that was typed for one more option counts, even if "Add" was not tapped.
    if (isObjective() && form.values.more.trim()) addOption();
    const { section: id, marks, text } = form.read();
    const section = paper.sections.find(one => one.id === id)!.key;
    const type = isObjective() ? 'options' : 'words';
    const choice = {
      correct: isObjective() ? form.values.correct : noneCorrect,
      options: toOptions(isObjective() ? options().map(one => one.trim()) : []),
    };
    return { section, marks, text, type, ...choice };
  }

  return { form, entry, isShared, isObjective, optionRows };
}

const hasFiles = (composer: Composer) => composer.hasPendingFiles || composer.files.length > 0;

/** Adds a question below a stem, or on its own. */
export function addQuestion(paper: Paper, stem: QuestionRow | undefined, reload: () => unknown) {
  const mode = stem ? 'part' : 'question';
  const { form, entry, isShared, isObjective, optionRows } = createQuestionForm(paper, mode, stem ? 'never' : 'may');
  const draft = `exam ${paper.exam.id} ${mode}`;
  const composer = composerFor(`${draft} items`, {
    module: 'LMSASMTQ',
    sources: ['camera', 'gallery', 'document'],
    maxFiles: limits.files,
  });
  const section = stem?.section ?? paper.sections.at(-1)?.id ?? '';
  form.begin(draft, { section, parent: stem?.key ?? '' });
  if (stem) form.fill({ section, parent: stem.key });
  // A question that was begun earlier may stand in a section that is deleted by now.
  else if (!paper.sections.some(({ id }) => id === form.values.section)) form.fill({ section });
  go(
    formScreen({
      look: 'question-form',
      form,
      keepsDraft: true,
      title: stem ? 'Add Sub Question' : 'Add Question',
      async save() {
        const question = entry();
        if (hasFiles(composer) && !(await composer.isReady())) return false;
        const call = exams.addQuestion(
          {
            ...question,
            exam: paper.exam.key,
            parent: stem ? form.values.parent : noStem,
            files: composer.filesText(),
          },
          form,
        );
        if (!(await ask(call, { done: texts.created, failed: reload }))) return false;
        composer.reset();
        void reload();
        void drawn().then(() => document.querySelector<HTMLElement>('.question-form textarea')?.focus());
        return true;
      },
      view: () => html`<div class="form">${form.fields(['section', 'marks', 'parent'])}
        ${isShared() ? html`<p class="hint">The sub questions that you add to it share this text.</p>` : form.fields(['type'])}
        ${form.fields(['text'])}${isObjective() ? optionRows() : ''}
        <div class="field"><span class="label">Add Item</span>${composer.view()}</div></div>`,
    }),
  );
}
/** A question keeps its type, its stem and its files. The questions below a stem move to another section with it. */
export function changeQuestion(paper: Paper, question: QuestionRow, reload: () => unknown) {
  const { id, key, section, marks, type, text, correct, files } = question;
  const isPart = question.parent !== noStem;
  const hasParts = paper.questions.some(({ parent }) => parent === id);
  const stem = hasParts ? 'must' : 'may';
  const { form, entry, isObjective, optionRows } = createQuestionForm(paper, 'edit', isPart ? 'never' : stem);
  const options = JSON.stringify(readOptions(question.options));
  form.begin(`exam question ${id}`, { section, marks: String(marks), type, text, correct, options });
  go(
    formScreen({
      look: 'question-form',
      form,
      title: 'Edit Question',
      editsRecord: true,
      async save() {
        const { type: _, ...values } = entry();
        const call = exams.changeQuestion({ ...values, question: key });
        const saved = await ask(call, { done: texts.updated });
        if (saved) void reload();
        return saved;
      },
      view: () =>
        html`<div class="form">${form.fields(isPart ? ['marks', 'text'] : ['section', 'marks', 'text'])}${isObjective() ? optionRows() : ''}${filesOf(files)}</div>`,
    }),
  );
}
