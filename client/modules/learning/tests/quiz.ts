/**
 * The screen on which staff write the questions of a quiz, one at a time. Typed texts are kept as drafts. In a
 * scheduled quiz only the right answers can be changed, and a change is saved when the person leaves the question.
 */
import { html } from 'lit-html';
import type { Test, TestQuestion } from '../../../../contract/services/tests.ts';
import { ask } from '../../../kit/ask.ts';
import { readDraft } from '../../../kit/drafts.ts';
import { drawn, store } from '../../../kit/draw.ts';
import { askSure, go, type HeadingAction, showOverlay } from '../../../kit/screens.ts';
import { questionButtons } from '../answering/views.ts';
import { copiesNote } from './facts.ts';
import { createQuestionForm, numberOf } from './quiz-form.ts';
import { server } from './server.ts';

/** The name of the draft that keeps what was changed in a question. */
const draftNameOf = ({ id }: TestQuestion) => `test question ${id}`;

/** The questions of a quiz, one of which is in the form. */
function createQuiz(test: Test) {
  const state = store({
    questions: [] as readonly TestQuestion[],
    /** The `id` of the question in the form. Undefined while a new one is written. */
    current: undefined as number | undefined,
    /** Whether the screen says "Saved". */
    saved: false,
  });
  const questionForm = createQuestionForm(test);
  const { form, areTextsFixed, valuesOf, typedTexts } = questionForm;
  /** The index of the question in the form, or -1 for a new one. */
  const currentIndex = () => state.questions.findIndex(({ id }) => id === state.current);

  async function load() {
    const reply = await ask(server.questions({ test: test.key }), { coversPage: true });
    if (reply) state.questions = reply.questions;
    // If a colleague has deleted the question in the form, its text stays there as a new question.
    if (reply && currentIndex() < 0) state.current = undefined;
    return !!reply;
  }
  /** Set when a save has failed and the questions could not be loaded after it. The next save loads them first. */
  let mustLoadFirst = false;
  /**
   * Loads the questions again and shows in the form what a colleague may have changed. Returns whether they could be
   * loaded.
   */
  async function showNewer() {
    const hasLoaded = await load();
    mustLoadFirst = !hasLoaded;
    const newer = state.questions[currentIndex()];
    if (newer && hasLoaded) form.takeNewer(valuesOf(newer));
    return hasLoaded;
  }

  function open(question: TestQuestion) {
    Object.assign(state, { current: question.id, saved: false });
    form.openDraft(draftNameOf(question), valuesOf(question));
  }
  /** Opens an empty form for a new question. */
  function openNew() {
    Object.assign(state, { current: undefined, saved: false });
    form.openDraft(`test ${test.id} question`);
    if (areTextsFixed()) return;
    void drawn().then(() => document.querySelector<HTMLElement>('.quiz-question textarea')?.focus());
  }

  async function save() {
    if (!form.isValid()) return false;
    if (mustLoadFirst && !(await showNewer())) return false;
    const question = state.questions[currentIndex()];
    return question ? saveChanges(question) : addQuestion();
  }
  async function saveChanges(question: TestQuestion) {
    const sent = { ...form.values };
    const texts = typedTexts();
    const call = server.changeQuestion({
      ...texts,
      correct: sent.correct,
      question: question.key,
      changed: form.changed(),
      seen: form.seen(),
    });
    // If only the reply is lost, the server has these values, and `showNewer` loads them. Without this line, the form
    // would show them as those of a colleague.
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
    const texts = typedTexts();
    const call = server.addQuestion({ ...texts, correct: sent.correct, test: test.key }, form);
    const added = await ask(call, { onFailure: load });
    if (!added) return false;
    const newQuestion = { ...texts, answer: Number(sent.correct), id: added.id, key: added.key };
    // If the reply to the first save was lost, `load` has brought the question already.
    const otherQuestions = state.questions.filter(({ id }) => id !== added.id);
    state.questions = [...otherQuestions, newQuestion];
    form.reset(sent);
    openNew();
    return true;
  }
  /**
   * Saves a changed right answer of a scheduled quiz. Returns true even if that fails: the change stays as a draft, so
   * the person may leave the question.
   */
  async function saveRightAnswer() {
    if (areTextsFixed() && form.isChanged()) await save();
    return true;
  }

  return {
    state,
    questionForm,
    currentIndex,
    load,
    open,
    openNew,
    save,
    saveRightAnswer,
    async remove() {
      const question = state.questions[currentIndex()];
      if (!question || !(await askSure(`Delete: Q${currentIndex() + 1}`, { danger: true }))) return;
      const deleted = await ask(server.deleteQuestion({ question: question.key }), { onFailure: load });
      // If only the reply was lost, the question is deleted all the same, and the loaded list doesn't have it any more.
      if (!deleted && state.questions.some(({ id }) => id === question.id)) return;
      form.reset();
      state.questions = state.questions.filter(one => one !== question);
      openNew();
    },
    /** Opens the next or the previous question. The first question comes after the last one. */
    async move(by: 1 | -1) {
      await saveRightAnswer();
      const { questions } = state;
      const index = currentIndex() + by;
      const question = index < 0 ? questions.at(-1) : questions[index % questions.length];
      if (question) open(question);
    },
  };
}
type Quiz = ReturnType<typeof createQuiz>;

/** Shows the numbers of all questions. A tap on one opens it. */
function showNavigator(quiz: Quiz) {
  const { state } = quiz;
  const buttonOf = (question: TestQuestion, index: number) => {
    const hasDraft = !!readDraft(draftNameOf(question));
    return {
      label: String(numberOf(index)),
      // "review" puts a warning sign on the question's number.
      status: hasDraft ? ('review' as const) : ('open' as const),
      statusText: hasDraft ? 'not saved yet' : '',
      current: question.id === state.current,
      async open() {
        close();
        await quiz.saveRightAnswer();
        quiz.open(question);
      },
    };
  };
  const close = showOverlay('Questions', () => questionButtons(state.questions.map(buttonOf)));
}

/** "3 of 12". A new question is counted as the last one. */
function counterText({ state, currentIndex }: Quiz) {
  const count = state.questions.length;
  return currentIndex() < 0 ? `${count + 1} of ${count + 1}` : `${currentIndex() + 1} of ${count}`;
}
function savedText({ state, questionForm }: Quiz) {
  if (questionForm.form.isChanged()) return 'Not saved yet';
  return state.saved ? 'Saved' : '';
}
function actionsOf(quiz: Quiz): HeadingAction[] {
  const { state, questionForm, currentIndex, openNew, save, remove, move } = quiz;
  const quick: HeadingAction[] = state.questions.length
    ? [{ label: 'Quick', icon: 'menu', run: () => showNavigator(quiz) }]
    : [];
  const saveAction = { label: 'Save', run: save };
  if (questionForm.areTextsFixed())
    return [...quick, { label: 'Previous', run: () => move(-1) }, saveAction, { label: 'Next', run: () => move(1) }];
  const isNew = currentIndex() < 0;
  if (isNew) return [...quick, saveAction];
  return [{ label: 'Delete', icon: 'bin', run: remove }, ...quick, saveAction, { label: 'Add New', run: openNew }];
}

export async function openQuiz(test: Test) {
  const quiz = createQuiz(test);
  const { state, questionForm, open, openNew } = quiz;
  if (!(await quiz.load())) return;
  go({
    title: test.title,
    cssClass: 'quiz-question',
    hidesMenu: true,
    actions: () => actionsOf(quiz),
    view: () => html`<div class="form">
      <p class="standing"><b>${counterText(quiz)}</b> <span role="status">${savedText(quiz)}</span></p>
      ${copiesNote(test)}
      ${questionForm.view()}</div>`,
    mayLeave: quiz.saveRightAnswer,
  });
  // A scheduled quiz opens with its first question, any other with an empty form for a new one.
  const firstQuestion = questionForm.areTextsFixed() ? state.questions[0] : undefined;
  if (firstQuestion) open(firstQuestion);
  else openNew();
}
