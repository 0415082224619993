/** The service of questions about chapters, with their answers, comments and likes. */
import { limits, newAnswer, noQuestion, questionService } from '../../contract/services/questions.ts';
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
  questionList,
  removeComment,
  removeQuestion,
  reopenQuestion,
  tellAsker,
} from '../domain/questions.ts';
import { invalid, notAllowed, refuse } from '../domain/refusals.ts';
import { idOfKey, signedKey } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';

const refusedAsClosed = refuse('This question is closed.');
const refusedAsDuplicate = refuse('This question is a duplicate. Please go to the first one.');
/**
 * Whether the question is a duplicate, and the caller can open the question that was asked first. Somebody who can't,
 * because the first question belongs to another class or an unpublished chapter, can still answer the duplicate.
 */
const repeatsAnother = (caller: Caller, { duplicate_of: original }: Question) =>
  !!original && !!questionByKey(caller, signedKey('question', original));

serve(questionService, {
  openQuestions: caller => ({
    questions: openQuestions(caller),
    manages: managesCourses(caller),
    session: caller.academicSession === null ? null : String(caller.academicSession),
  }),

  ask(caller, { lesson, text: typed, files: fileList, topics }) {
    if (!mayAsk(caller)) return notAllowed;
    const text = typed.trim();
    const files = ownFiles(caller, fileList, limits.files);
    if (!text || text.length > limits.maxText || files === undefined) return invalid;
    // Without a topic that was chosen in the form, the question is about the open lesson.
    const [chosenTopic] = topics;
    if (topics.length > 1 || (chosenTopic && chosenTopic.chapter !== lesson.chapter)) return invalid;
    const about = chosenTopic ? { chapter: lesson.chapter, topic: chosenTopic.id } : lesson;
    const id = addQuestion(caller, about, text, files);
    return { id: String(id), key: signedKey('question', id) };
  },

  question(caller, { question }) {
    countView(question);
    const answers = answersTo(caller, question);
    return {
      questions: questionList(caller, question),
      answers,
      // The first answer in this order counts as the accepted one.
      accepted: answers.slice(0, 1),
      comments: commentsOn(caller, question),
    };
  },
  moreComments: (caller, { question, last }) => ({ comments: commentsOn(caller, question, last) }),

  comment(caller, { question, text: typed }) {
    const text = typed.trim();
    if (text.length < limits.comment.minLength || text.length > limits.comment.maxLength) return invalid;
    if (question.closed) return refusedAsClosed;
    if (repeatsAnother(caller, question)) return refusedAsDuplicate;
    const id = addComment(caller, question, text);
    return { id: String(id), key: signedKey('question comment', id) };
  },

  deleteComment(_, { comment }) {
    removeComment(comment);
    return {};
  },

  saveAnswer(caller, { text: typed, files: fileList, question, answer }) {
    const text = typed.trim();
    const files = ownFiles(caller, fileList, limits.files);
    if (!text || text.length > limits.maxText || files === undefined) return invalid;
    const isNew = answer === newAnswer;
    // A closed question takes no new answers, but people can still correct theirs.
    if (question.closed && isNew) return refusedAsClosed;
    if (repeatsAnother(caller, question)) return refusedAsDuplicate;
    const existing = ownAnswer(caller, question);
    if (!isNew) {
      if (!existing || idOfKey('answer', answer) !== String(existing.id)) return notAllowed;
      changeAnswer(existing, text, files);
      return {};
    }
    if (existing) return refuse('You have answered this question already.');
    addAnswer(caller, question, text, files);
    tellAsker(caller, question);
    return {};
  },

  like(caller, { contribution }) {
    like(caller, contribution);
    return {};
  },

  closeQuestion(caller, { closed: isClosed, question }) {
    if (isClosed) closeQuestion(caller, question);
    else reopenQuestion(question);
    return {};
  },

  markDuplicate(caller, { original: originalKey, question }) {
    if (originalKey === noQuestion) {
      // The question is no duplicate after all.
      markDuplicate(question, null);
      return {};
    }
    const original = questionByKey(caller, originalKey);
    if (!original) return notAllowed;
    // Two questions that are duplicates of each other would send people round in a circle.
    if (leadsTo(original, question)) return refuse('That question is a duplicate of this one.');
    markDuplicate(question, original);
    return {};
  },

  deleteQuestion(_, { question }) {
    removeQuestion(question);
    return {};
  },
});
