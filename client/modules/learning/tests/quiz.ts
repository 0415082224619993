/**
 * The questions of a quiz, one at a time. What is typed outlives the page, and leaving a right answer that was changed
 * saves it. A scheduled quiz keeps its texts.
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

const draftOf = ({ id }: TestQuestion) => `test question ${id}`;

function createQuiz(test: Test) {
  const state = store({
    questions: [] as readonly TestQuestion[],
    /** The plain id of the question in the form; none while a new one is written. */
    current: undefined as number | undefined,
    saved: false,
  });
  const isFixed = () => isScheduled(test);
  const form = createForm([
    {
      name: 'text',
      label: 'Question',
      kind: 'area',
      placeholder: 'Enter question here',
      rule: text(1, limits.question),
      locked: isFixed,
    },
    // Drawn below: the texts as a list, and the number of the right one.
    {
      name: 'options',
      label: 'Options',
      words: texts => (JSON.parse(texts) as string[]).join(' / '),
      check: () => wrong().problem,
      focus: () => optionBoxes()[wrong().at]?.focus(),
    },
    {
      name: 'correct',
      label: 'Correct',
      words: number => `Answer: ${number}`,
      check: number => (number ? undefined : 'Please select answer'),
    },
  ]);
  const optionTexts = () => {
    const texts = JSON.parse(form.values.options || '[]') as string[];
    return Array.from({ length: test.options }, (_, at) => texts[at] ?? '');
  };
  const number = (at: number) => at + 1;
  const wrong = () => wrongOption(optionTexts(), limits.option, number);
  const place = () => state.questions.findIndex(({ id }) => id === state.current);

  async function load() {
    const reply = await ask(server.questions({ test: test.key }), { cover: true });
    if (reply) state.questions = reply.questions;
    // A colleague has deleted the one that is open: its text stays, as a new question.
    if (reply && place() < 0) state.current = undefined;
    return !!reply;
  }
  /** Opens a question, or an empty form for the next one. */
  function open(question?: TestQuestion) {
    Object.assign(state, { current: question?.id, saved: false });
    if (!question) {
      form.begin(`test ${test.id} question`);
      if (!isFixed()) void drawn().then(() => document.querySelector<HTMLElement>('.quiz-question textarea')?.focus());
      return;
    }
    form.begin(draftOf(question), fieldsOf(question));
  }
  function fieldsOf({ text, option1, option2, option3, option4, option5, answer }: TestQuestion) {
    const options = [option1, option2, option3, option4, option5]
      .slice(0, test.options)
      .map(one => (one === noOption ? '' : one));
    return { text, options: JSON.stringify(options), correct: String(answer ?? '') };
  }
  /** A save had no answer, and what it has changed could not be read: that comes before the next one. */
  let unsure = false;
  async function save() {
    if (!form.isValid() || (unsure && !(await meetNewer()))) return false;
    const { current } = state;
    const sent = { ...form.values };
    const options = optionTexts().map(text => text.trim());
    const [option1, option2, option3 = noOption, option4 = noOption, option5 = noOption] = options;
    const typed = { text: sent.text.trim(), option1, option2, option3, option4, option5, correct: sent.correct };
    const row = { text: typed.text, option1: option1!, option2: option2!, option3, option4, option5 };
    const entry = { ...row, answer: Number(sent.correct) };
    const question = state.questions[place()];
    if (question) {
      const written = { changed: form.changed(), seen: form.seen() };
      const call = server.changeQuestion({ ...typed, question: question.key, ...written });
      form.doubt();
      if (!(await ask(call, { failed: meetNewer }))) return false;
      state.questions = state.questions.map(one => (one === question ? { ...one, ...entry } : one));
      form.settle(sent);
      state.saved = current === state.current;
      return true;
    }
    const call = server.addQuestion({ ...typed, test: test.key }, form);
    const made = await ask(call, { failed: load });
    if (!made) return false;
    state.questions = [...state.questions, { ...entry, id: made.id, key: made.key }];
    form.reset(sent);
    open();
    return true;
  }
  /** A colleague may have written there meanwhile. */
  async function meetNewer() {
    unsure = !(await load());
    const newer = state.questions[place()];
    if (newer && !unsure) form.takeNewer(fieldsOf(newer));
    return !unsure;
  }
  async function remove() {
    const question = state.questions[place()];
    if (!question || !(await askSure(`Delete: Q${place() + 1}`, true))) return;
    const deleted = await ask(server.deleteQuestion({ question: question.key }), { failed: load });
    // Only the answer may have been lost.
    if (!deleted && state.questions.some(({ id }) => id === question.id)) return;
    form.reset();
    state.questions = state.questions.filter(one => one !== question);
    open();
  }
  /** A right answer that was changed is saved on every way out; what can't be saved now is still there the next time. */
  async function settle() {
    if (isFixed() && form.isChanged()) await save();
    return true;
  }
  async function move(by: 1 | -1) {
    const { length } = state.questions;
    await settle();
    if (length) open(state.questions[(Math.max(place(), by < 0 ? 0 : -1) + by + length) % length]);
  }

  const quick = () => {
    const close = showOverlay('Questions', () =>
      cellList(
        state.questions.map((question, at) => ({
          label: String(at + 1),
          ...(readDraft(draftOf(question)) ? { look: 'review', text: 'not saved yet' } : { look: 'open', text: '' }),
          current: question.id === state.current,
          async open() {
            close();
            await settle();
            open(question);
          },
        })),
      ),
    );
  };
  const counter = () => {
    const count = state.questions.length;
    return place() < 0 ? `${count + 1} of ${count + 1}` : `${place() + 1} of ${count}`;
  };
  const screen: Screen = {
    title: test.title,
    look: 'quiz-question',
    full: true,
    actions() {
      const isOpen = place() >= 0;
      return [
        ...(isOpen && !isFixed() ? [{ label: 'Delete', icon: 'bin' as const, run: remove }] : []),
        ...(state.questions.length ? [{ label: 'Quick', icon: 'menu' as const, run: quick }] : []),
        ...(isFixed() ? [{ label: 'Previous', run: () => move(-1) }] : []),
        { label: 'Save', run: save },
        ...(isFixed() ? [{ label: 'Next', run: () => move(1) }] : []),
        ...(isOpen && !isFixed() ? [{ label: 'Add New', run: () => open() }] : []),
      ];
    },
    view: () => html`<div class="form">
    <p class="standing"><b>${counter()}</b> <span role="status">${form.isChanged() ? 'Not saved yet' : state.saved ? 'Saved' : ''}</span></p>
    ${form.fields(['text'])}
    <div class="field"><span class="label">Tap on question number to mark correct answer.</span>
      ${optionsToWrite({
        texts: optionTexts(),
        mark: number,
        placeholder: 'Enter option here ...',
        correct: Number(form.values.correct) - 1,
        choose: at => form.write('correct', String(at + 1)),
        write: isFixed() ? undefined : texts => form.write('options', JSON.stringify(texts)),
      })}${form.notes(['options', 'correct'])}</div></div>`,
    mayLeave: settle,
  };
  return { load, screen, begin: () => open(isFixed() ? state.questions[0] : undefined) };
}

export async function openQuiz(test: Test) {
  const quiz = createQuiz(test);
  if (!(await quiz.load())) return;
  go(quiz.screen);
  quiz.begin();
}
