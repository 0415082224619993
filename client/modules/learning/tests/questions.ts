/** Opens what staff write for a test: the questions of a quiz, or the right answers of an answer sheet. */
import './staff.css';
import type { Test } from '../../../../contract/services/tests.ts';

/** A scheduled test opens too, but only its right answers can still be changed. */
export async function openQuestions(test: Test) {
  if (test.type === 'quiz') return (await import('./quiz.ts')).openQuiz(test);
  return (await import('./key.ts')).openKey(test);
}
