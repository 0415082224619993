/** The tab of a lesson that lists its questions. */
import { html } from 'lit-html';
import { text } from '../../../../contract/rules.ts';
import { limits } from '../../../../contract/services/questions.ts';
import { isAdmin, isStudent } from '../../../frame/session.ts';
import { lessonContent, type OpenLesson } from '../courses/open-lesson.ts';
import { mayAsk } from '../courses/subjects.ts';
import { openQuestionForm, saveQuestion } from './ask.ts';
import { oneLineForm } from './line.ts';
import { showOptions } from './manage.ts';
import { questionList } from './rows.ts';
import { openQuestion } from './thread.ts';

/** A one-line form below the list, in which teachers note a question that came up in class. */
const quickQuestionForm = (lesson: OpenLesson) =>
  oneLineForm({
    draft: `quick question ${lesson.id}`,
    label: 'Add Question',
    button: 'Send question',
    rule: text(limits.quickQuestion.minLength, limits.quickQuestion.maxLength),
    ignoresBlanks: true,
    send: (text, writtenIn) => saveQuestion(lesson, text, writtenIn),
  });

const isTeacher = !isStudent && !isAdmin;

export const questionsView = (lesson: OpenLesson) =>
  lessonContent.view(({ questions }) => {
    const afterRemoval = () => {
      void lessonContent.renew();
    };
    return html`
      ${
        mayAsk()
          ? html`<div class="asking"><button class="main soft" @click=${() => openQuestionForm(lesson)}>Ask Question</button></div>`
          : ''
      }
      ${questionList(
        questions,
        {
          open: question => openQuestion(question, afterRemoval),
          options: isStudent ? undefined : question => showOptions(question, { questions, afterRemoval }),
        },
        {
          icon: 'question',
          whenEmpty: {
            text: 'No questions yet',
            hint: mayAsk() ? 'What is not clear to you is not clear to others: ask.' : undefined,
          },
        },
      )}
      ${isTeacher ? quickQuestionForm(lesson) : ''}`;
  });
