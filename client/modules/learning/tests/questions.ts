/** Opens the screen on which staff write the questions of a quiz or mark the right options of an answer sheet. */
import './staff.css';
import type { Test } from '../../../../contract/services/tests.ts';

/** In a scheduled test only the right answers can still be changed. */
export async function openQuestions(test: Test) {
  if (test.type === 'quiz') return (await import('./quiz.ts')).openQuiz(test);
  return (await import('./key.ts')).openAnswerKey(test);
}
