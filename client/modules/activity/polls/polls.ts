/** A poll of the institute, which covers the Activity page until its answers are sent. Other pages can be used. */
import './polls.css';
import { html } from 'lit-html';
import { commonCodes } from '../../../../contract/codes.ts';
import { answerText, optionLetters, type PollQuestion, pollService } from '../../../../contract/services/polls.ts';
import { serviceOf } from '../../../frame/server.ts';
import { accountIfSeveral } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { store, wait } from '../../../kit/draw.ts';
import { say } from '../../../kit/messages.ts';
import { closeScreen, go, isOnTop, type Screen } from '../../../kit/screens.ts';

const server = serviceOf(pollService);

/** People see what they have chosen before the next question comes. */
const pauseMs = 300;

/** Some servers send this text for an option that a question doesn't have. */
const noOption = 'XXX@123';
const isOption = (text: string | null) => !!text && text !== noOption;
/** The options of a question, each with the index of its letter. A question can have options A and C without a B. */
const optionsOf = ({ a, b, c, d, e }: PollQuestion) =>
  [a, b, c, d, e].map((text, option) => ({ text, option })).filter(({ text }) => isOption(text));

interface Poll {
  id: string;
  /** The text above the Start button. */
  text: string;
}
function screenOf({ id: poll, text }: Poll): Screen {
  const state = store({
    questions: [] as readonly PollQuestion[],
    /** The index of the question that is shown, or -1 before the start. */
    index: -1,
    /** The index of the chosen option, by the question's id. */
    chosen: {} as Readonly<Record<string, number>>,
    done: false,
  });
  /**
   * Closes a poll that is for another class, since the student has moved or the institute has changed the poll. Nobody
   * could leave its screen otherwise.
   */
  const closeIfNotAsked = {
    [commonCodes.notAllowed]() {
      say('This feedback is not needed any more.');
      void closeScreen(screen);
    },
  };
  async function start() {
    // `answered` is always false, because the page offers nobody a poll that he or she has answered.
    const call = server.questions({ poll, answered: false });
    const reply = await ask(call, { coversPage: true, onErrorCode: closeIfNotAsked });
    if (reply) Object.assign(state, { questions: reply.questions, index: 0, chosen: {} });
  }
  async function choose(question: PollQuestion, option: number) {
    state.chosen = { ...state.chosen, [question.id]: option };
    const { index } = state;
    const isLastQuestion = index === state.questions.length - 1;
    if (isLastQuestion) return;
    await wait(pauseMs);
    // The person may have gone back during the pause, or tapped two options.
    const isStillOnView = state.questions[index] === question && state.index === index;
    if (isStillOnView) state.index = index + 1;
  }
  async function submit() {
    const { questions, chosen } = state;
    const answers = questions.map(({ id }) => answerText(chosen[id]!));
    const saved = await ask(server.answer({ poll, questions: questions.map(({ id }) => id), answers }), {
      onErrorCode: {
        ...closeIfNotAsked,
        // The institute has changed the questions meanwhile. Without the new ones nobody could submit the poll.
        [commonCodes.notValid]() {
          say('The questions have changed. Please answer them again.');
          void start();
        },
      },
    });
    // Without questions, the Submit button disappears too.
    if (saved) Object.assign(state, { done: true, questions: [] });
  }

  function questionView(question: PollQuestion) {
    const { index, questions, chosen } = state;
    return html`<small>${index + 1} of ${questions.length}</small>
    <h2 id="question">${question.text}</h2>
    <div class="options" role="radiogroup" aria-labelledby="question">${optionsOf(question).map(
      ({ text, option }) => html`<button role="radio" aria-checked=${chosen[question.id] === option}
        @click=${() => choose(question, option)}><b>${optionLetters[option]}</b>${text}</button>`,
    )}</div>`;
  }
  const isComplete = () => state.questions.every(({ id }) => id in state.chosen);
  const isAtLastQuestion = () => state.index >= 0 && state.index === state.questions.length - 1;
  const screen: Screen = {
    title: 'Feedback',
    // The poll covers the home, which otherwise says whose account is open.
    subtitle: accountIfSeveral,
    cssClass: 'poll',
    actions: () => (isAtLastQuestion() && isComplete() ? [{ label: 'Submit', run: submit }] : []),
    /** The welcome, the first question and the thanks at the end have no Back button. */
    get hasNoWayBack() {
      return state.done || state.index < 1;
    },
    hasUnsaved: () => state.index > 0 && !state.done,
    /** Called when somebody taps Back: shows the question before and keeps the screen open. */
    mayLeave() {
      state.index--;
      return false;
    },
    view() {
      const { done, index, questions } = state;
      if (done) {
        return html`<div class="panel-text"><h2>Thank You for your valuable time</h2>
        <p>For any suggestion, please write through the <b>Suggestion</b> section under <b>More</b>.</p>
        <button class="main" @click=${() => closeScreen(screen)}>Close</button></div>`;
      }
      const question = questions[index];
      if (question) return questionView(question);
      return html`<div class="panel-text"><h2>Please help us improve</h2><p>${text}</p>
      <button class="main" @click=${start}>Start</button></div>`;
    },
  };
  return screen;
}

/** The screen of the poll that was opened last. */
let offered: Screen | undefined;
/** Opens a poll, unless a poll is already open, which somebody may be answering. */
export function offerPoll(poll: Poll) {
  if (offered && isOnTop(offered)) return;
  offered = screenOf(poll);
  go(offered);
}
