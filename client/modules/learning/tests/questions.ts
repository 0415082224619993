/** The way from a test to its questions: those of a quiz, or the key of an answer sheet. */
import './staff.css';
import type { Test } from '../../../../contract/services/tests.ts';

/** In a scheduled test only the right answers can be changed. */
export async function openQuestions(test: Test) {
  if (test.type === 'quiz') return (await import('./quiz.ts')).openQuiz(test);
  return (await import('./key.ts')).openKey(test);
}
