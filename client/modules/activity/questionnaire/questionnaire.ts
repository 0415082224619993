/** The ten questions of a branch about itself. No control leads here: others open it by its name. */
import { text } from '../../../../contract/rules.ts';
import { questionNames, questionnaireService } from '../../../../contract/services/questionnaire.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { go } from '../../../kit/screens.ts';

const server = serviceOf(questionnaireService);

const form = createForm(
  questionNames.map((name, index) => ({
    name,
    label: `Question ${index + 1}`,
    rule: text(0, 100),
    placeholder: 'Question',
  })),
);
const screen = formScreen({
  title: 'Feedback',
  form,
  edits: true,
  save: questions => ask(server.saveQuestions(questions), { done: texts.updated }),
});
export async function showQuestionnaire() {
  const reply = await ask(server.questions(), { cover: true });
  if (!reply?.questions[0]) return;
  form.fill(reply.questions[0]);
  go(screen);
}
