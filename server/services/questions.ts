/** The service of questions and answers. Who writes and what is accepted, the server knows; calls only bring texts. */
import { limits, questionService } from '../../contract/services/questions.ts';
import type { Caller } from '../domain/accounts.ts';
import { managesCourses } from '../domain/courses.ts';
import { ownFiles } from '../domain/files.ts';
import {
  addAnswer,
  addComment,
  addQuestion,
  answersTo,
  changeAnswer,
  closeQuestion,
  commentsOn,
  countView,
  leadsTo,
  like,
  markDuplicate,
  mayAsk,
  openQuestions,
  ownAnswer,
  type Question,
  questionByKey,
  removeComment,
  removeQuestion,
  rowOf,
  tellAsker,
} from '../domain/questions.ts';
import { invalid, notAllowed, refuse } from '../domain/refusals.ts';
import { opaque, reveal } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';

/** Why nothing can be said to a question any more. What was said can still be put right after it was closed. */
function ended(caller: Caller, { closed, duplicate_of: primary }: Question, changes = false) {
  if (closed && !changes) return refuse('This question is closed.');
  return primary && questionByKey(caller, opaque('question', primary))
    ? refuse('This question is a duplicate. Please go to the first one.')
    : undefined;
}

serve(questionService, {
  openQuestions: caller => ({
    questions: openQuestions(caller),
    manages: managesCourses(caller),
    session: caller.academicSession === null ? null : String(caller.academicSession),
  }),

  ask(caller, { lesson, text: typed, files: list, topics }) {
    if (!mayAsk(caller)) return notAllowed;
    const text = typed.trim();
    const files = ownFiles(caller, list, limits.files);
    const [topic = null] = topics.map(({ id }) => id);
    if (!text || text.length > limits.longest || files === undefined || topics.length > 1) return invalid;
    if (topics.some(({ chapter }) => chapter !== lesson.chapter)) return invalid;
    const id = addQuestion(caller, { ...lesson, topic: topic ?? lesson.topic }, text, files);
    return { id: String(id), key: opaque('question', id) };
  },

  question(caller, { question }) {
    countView(question);
    const answers = answersTo(caller, question);
    return {
      questions: rowOf(caller, question),
      answers,
      accepted: answers.slice(0, 1),
      comments: commentsOn(caller, question),
    };
  },
  moreComments: (caller, { question, last }) => ({ comments: commentsOn(caller, question, last) }),

  comment(caller, { question, text: typed }) {
    const text = typed.trim();
    if (text.length < limits.comment.least || text.length > limits.comment.most) return invalid;
    const refusal = ended(caller, question);
    if (refusal) return refusal;
    const id = addComment(caller, question, text);
    return { id: String(id), key: opaque('question comment', id) };
  },

  deleteComment(_, { comment }) {
    removeComment(comment);
    return {};
  },

  saveAnswer(caller, { text: typed, files: list, question, answer }) {
    const text = typed.trim();
    const files = ownFiles(caller, list, limits.files);
    const own = ownAnswer(caller, question);
    if (!text || text.length > limits.longest || files === undefined) return invalid;
    const refusal = ended(caller, question, answer !== '-1');
    if (refusal) return refusal;
    if (answer !== '-1') {
      if (!own || reveal('answer', answer) !== String(own.id)) return notAllowed;
      changeAnswer(own, text, files);
      return {};
    }
    if (own) return refuse('You have answered this question already.');
    addAnswer(caller, question, text, files);
    tellAsker(caller, question);
    return {};
  },

  like(caller, { item }) {
    like(caller, item);
    return {};
  },

  closeQuestion(caller, { closed, question }) {
    closeQuestion(question, closed ? caller : undefined);
    return {};
  },

  markDuplicate(caller, { primary: key, question }) {
    const primary = key === '0' ? null : questionByKey(caller, key);
    if (primary === undefined) return notAllowed;
    if (primary && leadsTo(primary, question)) return refuse('That question is a duplicate of this one.');
    markDuplicate(question, primary);
    return {};
  },

  deleteQuestion(_, { question }) {
    removeQuestion(question);
    return {};
  },
});
