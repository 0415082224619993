/** The questions on a lesson. */
import { html } from 'lit-html';
import { account, isStudent } from '../../../frame/session.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { checkRule } from '../../../kit/rules.ts';
import { content, type OpenLesson, refreshLesson } from '../courses/lesson.ts';
import { addQuestion, askQuestion } from './ask.ts';
import { showOptions } from './manage.ts';
import { questionList } from './rows.ts';
import { openQuestion } from './thread.ts';

const quick = store({ text: '', problem: '' });
const send = (lesson: OpenLesson) => async (event: SubmitEvent) => {
  event.preventDefault();
  const text = quick.text.trim();
  if (!text) return (event.target as HTMLFormElement).querySelector('input')!.focus();
  quick.problem = checkRule(text, 'O_X_X_10_500') ?? '';
  if (!quick.problem && (await addQuestion(lesson, text))) quick.text = '';
};
/** For teachers, who often note a question that came up in class. */
const quickBox = (lesson: OpenLesson) => html`
  <form class="say" @submit=${send(lesson)}>
    <input class="input" aria-label="Add Question" placeholder="Add Question" autocomplete="off" enterkeyhint="send"
      aria-invalid=${quick.problem ? 'true' : 'false'} .value=${quick.text} @input=${(event: Event) => {
        Object.assign(quick, { text: (event.target as HTMLInputElement).value, problem: '' });
      }}>
    <button class="tool" aria-label="Send question">${icon('send')}</button>
    ${quick.problem ? html`<p class="problem" role="alert">${quick.problem}</p>` : ''}
  </form>`;

export const questionsView = (lesson: OpenLesson) =>
  content.view(({ quesList: questions }) => {
    const removed = () => void refreshLesson();
    return html`
      <div class="asking"><button class="main soft" @click=${() => askQuestion(lesson)}>Ask Question</button></div>
      ${
        questions.length
          ? questionList(questions, {
              open: question => openQuestion(question, removed),
              options: isStudent ? undefined : question => showOptions(question, { questions, removed }),
            })
          : html`<div class="nothing">${icon('question')}<b>No questions yet</b>
              <p>What is not clear to you is not clear to others: ask.</p></div>`
      }
      ${isStudent || account.role === 'A' ? '' : quickBox(lesson)}`;
  });
