/** The questionnaire of a branch. All its questions are saved together. */
import { questionIds, questionnaireService } from '../../contract/services/questionnaire.ts';
import { questionsOf, saveQuestions } from '../domain/questionnaire.ts';
import { invalid } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

serve(questionnaireService, {
  questions(caller) {
    // All questions are sent in one row, { q1: 'Was the room quiet?', q2: '', ... }. The table numbers them from 0.
    const textsByNumber = new Map(questionsOf(caller).map(({ number, text }) => [number, text]));
    const texts = questionIds.map((id, number) => [id, textsByNumber.get(number) ?? '']);
    return { questions: [Object.fromEntries(texts) as Record<(typeof questionIds)[number], string>] };
  },
  saveQuestions(caller, questions) {
    const texts = questionIds.map(id => questions[id]);
    if (texts.some(text => text.length > 100)) return invalid;
    saveQuestions(caller, texts);
    return {};
  },
});
