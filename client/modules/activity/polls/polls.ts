/** A few questions that the institute asks. They cover this page until they are answered; other modules can be used. */
import './polls.css';
import { html } from 'lit-html';
import { answerText, optionLetters, type PollQuestion, pollService } from '../../../../contract/services/polls.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { store, wait } from '../../../kit/draw.ts';
import { closeScreen, go, isOnTop, type Screen } from '../../../kit/screens.ts';

const server = serviceOf(pollService);

/** People see what they have chosen before the next question comes. */
const pauseMs = 300;

/** Some servers send this text in the place of an option that a question does not have. */
const noOption = 'XXX@123';
const isOption = (text: string | null) => !!text && text !== noOption;
/** The options that a question has, each with the place of its letter: there may be an A and a C without a B. */
const optionsOf = ({ a, b, c, d, e }: PollQuestion) =>
  [a, b, c, d, e].map((text, option) => ({ text, option })).filter(({ text }) => isOption(text));

interface Poll {
  id: string;
  text: string;
}
function screenOf({ id: poll, text }: Poll): Screen {
  const state = store({
    questions: [] as readonly PollQuestion[],
    /** The question on view; none before the start. */
    at: -1,
    /** The chosen option of each question. */
    chosen: {} as Readonly<Record<string, number>>,
    done: false,
  });
  async function start() {
    const reply = await ask(server.questions({ poll, answered: false }), { cover: true });
    if (reply) Object.assign(state, { questions: reply.questions, at: 0 });
  }
  async function choose(question: PollQuestion, option: number) {
    state.chosen = { ...state.chosen, [question.id]: option };
    const { at } = state;
    if (at === state.questions.length - 1) return;
    await wait(pauseMs);
    // The person may have gone back during the pause, or tapped two options.
    const isStillOnView = state.questions[at] === question && state.at === at;
    if (isStillOnView) state.at = at + 1;
  }
  async function submit() {
    const { questions, chosen } = state;
    const answers = questions.map(({ id }) => answerText(chosen[id]!));
    const saved = await ask(server.answer({ poll, questions: questions.map(({ id }) => id), answers }));
    if (saved) Object.assign(state, { done: true, questions: [] });
  }

  function questionView(question: PollQuestion) {
    const { at, questions, chosen } = state;
    return html`<small>${at + 1} of ${questions.length}</small>
    <h2 id="question">${question.text}</h2>
    <div class="options" role="radiogroup" aria-labelledby="question">${optionsOf(question).map(
      ({ text, option }) => html`<button role="radio" aria-checked=${chosen[question.id] === option}
        @click=${() => choose(question, option)}><b>${optionLetters[option]}</b>${text}</button>`,
    )}</div>`;
  }
  const isComplete = () => state.questions.every(({ id }) => id in state.chosen);
  const isAtLastQuestion = () => state.at >= 0 && state.at === state.questions.length - 1;
  const screen: Screen = {
    title: 'Feedback',
    look: 'poll',
    actions: () => (isAtLastQuestion() && isComplete() ? [{ label: 'Submit', run: submit }] : []),
    /** The back control leads to the question before. The first question has none, nor have the texts around them. */
    get hasNoWayBack() {
      return state.done || state.at < 1;
    },
    /** Called by the back control: the screen itself stays. */
    mayLeave() {
      state.at--;
      return false;
    },
    view() {
      const { done, at, questions } = state;
      if (done) {
        return html`<div class="panel-text"><h2>Thank You for your valuable time</h2>
        <p>For any suggestion, please write through the <b>Suggestion</b> section under <b>More</b>.</p>
        <button class="main" @click=${() => closeScreen(screen)}>Close</button></div>`;
      }
      const question = questions[at];
      if (question) return questionView(question);
      return html`<div class="panel-text"><h2>Please help us improve</h2><p>${text}</p>
      <button class="main" @click=${start}>Start</button></div>`;
    },
  };
  return screen;
}

let offered: Screen | undefined;
/** Opens a poll, unless one is open: somebody may be answering it. */
export function offerPoll(poll: Poll) {
  if (offered && isOnTop(offered)) return;
  offered = screenOf(poll);
  go(offered);
}
