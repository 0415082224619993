/**
 * The screen on which staff write the questions of a quiz, one at a time. Typed texts are kept as drafts. In a
 * scheduled quiz only the right answers can be changed, and a change is saved when the person leaves the question.
 */
import { html } from 'lit-html';
import { text } from '../../../../contract/rules.ts';
import { limits, noOption, type Test, type TestQuestion } from '../../../../contract/services/tests.ts';
import { ask } from '../../../kit/ask.ts';
import { readDraft } from '../../../kit/drafts.ts';
import { drawn, store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { askSure, go, type Screen, showOverlay } from '../../../kit/screens.ts';
import { cellList } from '../answering/views.ts';
import { optionBoxes, optionsToWrite, wrongOption } from '../options-to-write.ts';
import { isScheduled } from './facts.ts';
import { server } from './server.ts';

/** The name of the draft that keeps what was changed in a question. */
const draftNameOf = ({ id }: TestQuestion) => `test question ${id}`;

function createQuiz(test: Test) {
  const state = store({
    questions: [] as readonly TestQuestion[],
    /** The `id` of the question in the form. Undefined while a new one is written. */
    current: undefined as number | undefined,
    /** Whether the screen says "Saved". */
    saved: false,
  });
  const areTextsFixed = () => isScheduled(test);
  const form = createForm([
    {
      name: 'text',
      label: 'Question',
      kind: 'area',
      placeholder: 'Enter question here',
      rule: text(1, limits.question),
      isReadOnly: areTextsFixed,
    },
    // The form doesn't draw the next two fields. The screen's `view` has a list of options for them, in which the right
    // one is tapped.
    {
      name: 'options',
      label: 'Options',
      toText: texts => (JSON.parse(texts) as string[]).join(' / '),
      check: () => findWrongOption().problem,
      focus: () => optionBoxes()[findWrongOption().index]?.focus(),
    },
    {
      name: 'correct',
      label: 'Correct',
      toText: number => `Answer: ${number}`,
      check: number => (number ? undefined : 'Please select answer'),
    },
  ]);
  /** The typed options. Empty texts fill the list up to the number of options that the test has. */
  const optionTexts = () => {
    const texts = JSON.parse(form.values.options || '[]') as string[];
    return Array.from({ length: test.options }, (_, index) => texts[index] ?? '');
  };
  /** Questions and options are numbered from 1. */
  const numberOf = (index: number) => index + 1;
  const findWrongOption = () => wrongOption(optionTexts(), limits.option, numberOf);
  /** The index of the question in the form, or -1 for a new one. */
  const currentIndex = () => state.questions.findIndex(({ id }) => id === state.current);

  async function load() {
    const reply = await ask(server.questions({ test: test.key }), { coversPage: true });
    if (reply) state.questions = reply.questions;
    // If a colleague has deleted the question in the form, its text stays there as a new question.
    if (reply && currentIndex() < 0) state.current = undefined;
    return !!reply;
  }
  /** Opens a question, or an empty form for the next one. */
  function open(question?: TestQuestion) {
    Object.assign(state, { current: question?.id, saved: false });
    if (!question) {
      form.openDraft(`test ${test.id} question`);
      if (!areTextsFixed())
        void drawn().then(() => document.querySelector<HTMLElement>('.quiz-question textarea')?.focus());
      return;
    }
    form.openDraft(draftNameOf(question), fieldsOf(question));
  }
  /** The values that the form shows for a stored question. */
  function fieldsOf({ text, option1, option2, option3, option4, option5, answer }: TestQuestion) {
    const options = [option1, option2, option3, option4, option5]
      .slice(0, test.options)
      .map(option => (option === noOption ? '' : option));
    return { text, options: JSON.stringify(options), correct: String(answer ?? '') };
  }
  /** The typed texts, by the names that they have in calls and in `state.questions`. */
  function textsToSave() {
    const options = optionTexts().map(text => text.trim());
    // Every question has two options at least.
    const [option1 = '', option2 = '', option3 = noOption, option4 = noOption, option5 = noOption] = options;
    return { text: form.values.text.trim(), option1, option2, option3, option4, option5 };
  }
  /** Set when a save has failed and the questions could not be loaded after it. The next save loads them first. */
  let mustLoadFirst = false;
  async function save() {
    if (!form.isValid()) return false;
    if (mustLoadFirst && !(await showNewer())) return false;
    const question = state.questions[currentIndex()];
    return question ? saveChanges(question) : addQuestion();
  }
  async function saveChanges(question: TestQuestion) {
    const sent = { ...form.values };
    const texts = textsToSave();
    const call = server.changeQuestion({
      ...texts,
      correct: sent.correct,
      question: question.key,
      changed: form.changed(),
      seen: form.seen(),
    });
    // If only the reply is lost, `showNewer` loads the values of this save. They must not look like a colleague's.
    form.markUnconfirmed();
    if (!(await ask(call, { onFailure: showNewer }))) return false;
    const savedQuestion = { ...question, ...texts, answer: Number(sent.correct) };
    state.questions = state.questions.map(one => (one === question ? savedQuestion : one));
    form.markSaved(sent);
    // Another question may have been opened during the save, and the screen must not say "Saved" for it.
    state.saved = question.id === state.current;
    return true;
  }
  /** Saves a new question, and opens an empty form for the next one. */
  async function addQuestion() {
    const sent = { ...form.values };
    const texts = textsToSave();
    const call = server.addQuestion({ ...texts, correct: sent.correct, test: test.key }, form);
    const added = await ask(call, { onFailure: load });
    if (!added) return false;
    const newQuestion = { ...texts, answer: Number(sent.correct), id: added.id, key: added.key };
    state.questions = [...state.questions, newQuestion];
    form.reset(sent);
    open();
    return true;
  }
  /**
   * Loads the questions again and shows in the form what a colleague may have changed. Returns whether they could be
   * loaded.
   */
  async function showNewer() {
    const hasLoaded = await load();
    mustLoadFirst = !hasLoaded;
    const newer = state.questions[currentIndex()];
    if (newer && hasLoaded) form.takeNewer(fieldsOf(newer));
    return hasLoaded;
  }
  async function remove() {
    const question = state.questions[currentIndex()];
    if (!question || !(await askSure(`Delete: Q${currentIndex() + 1}`, { danger: true }))) return;
    const deleted = await ask(server.deleteQuestion({ question: question.key }), { onFailure: load });
    // If only the reply was lost, the question is deleted all the same, and the loaded list doesn't have it any more.
    if (!deleted && state.questions.some(({ id }) => id === question.id)) return;
    form.reset();
    state.questions = state.questions.filter(one => one !== question);
    open();
  }
  /**
   * Saves a changed right answer of a scheduled quiz. Returns true even if that fails: the change stays as a draft, so
   * the person may leave the question.
   */
  async function saveRightAnswer() {
    if (areTextsFixed() && form.isChanged()) await save();
    return true;
  }
  /** Opens the next or the previous question. The first question comes after the last one. */
  async function move(by: 1 | -1) {
    await saveRightAnswer();
    const { questions } = state;
    if (!questions.length) return;
    const index = currentIndex() + by;
    open(index < 0 ? questions.at(-1) : questions[index % questions.length]);
  }

  const showNavigator = () => {
    const close = showOverlay('Questions', () =>
      cellList(
        state.questions.map((question, index) => {
          const hasDraft = !!readDraft(draftNameOf(question));
          return {
            label: String(numberOf(index)),
            // "review" puts a warning sign on the question's number.
            status: hasDraft ? 'review' : 'open',
            statusText: hasDraft ? 'not saved yet' : '',
            current: question.id === state.current,
            async open() {
              close();
              await saveRightAnswer();
              open(question);
            },
          };
        }),
      ),
    );
  };
  /** "3 of 12". A new question is counted as the last one. */
  const counter = () => {
    const count = state.questions.length;
    return currentIndex() < 0 ? `${count + 1} of ${count + 1}` : `${currentIndex() + 1} of ${count}`;
  };
  const saveText = () => {
    if (form.isChanged()) return 'Not saved yet';
    return state.saved ? 'Saved' : '';
  };
  const screen: Screen = {
    title: test.title,
    cssClass: 'quiz-question',
    hidesMenu: true,
    actions() {
      const isSavedQuestion = currentIndex() >= 0;
      return [
        ...(isSavedQuestion && !areTextsFixed() ? [{ label: 'Delete', icon: 'bin' as const, run: remove }] : []),
        ...(state.questions.length ? [{ label: 'Quick', icon: 'menu' as const, run: showNavigator }] : []),
        ...(areTextsFixed() ? [{ label: 'Previous', run: () => move(-1) }] : []),
        { label: 'Save', run: save },
        ...(areTextsFixed() ? [{ label: 'Next', run: () => move(1) }] : []),
        ...(isSavedQuestion && !areTextsFixed() ? [{ label: 'Add New', run: () => open() }] : []),
      ];
    },
    view: () => html`<div class="form">
    <p class="standing"><b>${counter()}</b> <span role="status">${saveText()}</span></p>
    ${form.fields(['text'])}
    <div class="field"><span class="label">Tap on question number to mark correct answer.</span>
      ${optionsToWrite({
        texts: optionTexts(),
        labelOf: numberOf,
        placeholder: 'Enter option here ...',
        correct: Number(form.values.correct) - 1,
        choose: index => form.write('correct', String(numberOf(index))),
        write: areTextsFixed() ? undefined : texts => form.write('options', JSON.stringify(texts)),
      })}${form.notes(['options', 'correct'])}</div></div>`,
    mayLeave: saveRightAnswer,
  };
  /** A scheduled quiz opens with its first question, any other with an empty form for a new one. */
  const begin = () => open(areTextsFixed() ? state.questions[0] : undefined);
  return { load, screen, begin };
}

export async function openQuiz(test: Test) {
  const quiz = createQuiz(test);
  if (!(await quiz.load())) return;
  go(quiz.screen);
  quiz.begin();
}
