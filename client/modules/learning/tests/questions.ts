/** The way from a test to its questions: those of a quiz, or the key of an answer sheet. */
import './staff.css';
import type { Test } from '../../../../contract/services/tests.ts';

/** Of a scheduled test only the right answers can be changed. */
export const openQuestions = async (test: Test) =>
  test.type === 'quiz' ? (await import('./quiz.ts')).openQuiz(test) : (await import('./key.ts')).openKey(test);
