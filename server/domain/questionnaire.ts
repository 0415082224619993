/** The questions that a coaching institute asks about itself. */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';

export const questionsOf = ({ branch }: Caller) =>
  store.all<{ number: number; text: string }>('select number, text from questionnaire where branch = ?', branch);
/** Puts these in the place of those that were there; an empty text is none. */
export function saveQuestions({ branch }: Caller, texts: readonly string[]) {
  store.run('delete from questionnaire where branch = ?', branch);
  for (const [number, text] of texts.entries()) {
    if (text) store.addWithoutId('questionnaire', { branch, number, text });
  }
}
