/** The questionnaire of a branch, saved as a whole. */
import { questionNames, questionnaireService } from '../../contract/services/questionnaire.ts';
import { invalid, serve } from '../remoting.ts';
import { store } from '../store/store.ts';

serve(questionnaireService, {
  questions({ branch }) {
    const found = store.all<{ number: number; text: string }>(
      'select number, text from questionnaire where branch = ?',
      branch,
    );
    const texts = questionNames.map((name, index) => [name, found.find(({ number }) => number === index)?.text ?? '']);
    return { questions: [Object.fromEntries(texts) as Record<(typeof questionNames)[number], string>] };
  },
  saveQuestions({ branch }, questions) {
    const texts = questionNames.map(name => questions[name]);
    if (texts.some(text => text.length > 100)) return invalid;
    store.run('delete from questionnaire where branch = ?', branch);
    for (const [number, text] of texts.entries())
      if (text) store.run('insert into questionnaire(branch, number, text) values (?, ?, ?)', branch, number, text);
    return {};
  },
});
