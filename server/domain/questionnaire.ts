/** The questionnaire with which a branch of a coaching institute asks for feedback. */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';

export const questionsOf = ({ branch }: Caller) =>
  store.all<{ number: number; text: string }>('select number, text from questionnaire where branch = ?', branch);
/** Replaces all questions of the branch. An empty text leaves its number without a question. */
export function saveQuestions({ branch }: Caller, texts: readonly string[]) {
  store.run('delete from questionnaire where branch = ?', branch);
  for (const [number, text] of texts.entries()) {
    if (text) store.addWithoutId('questionnaire', { branch, number, text });
  }
}
