/**
 * The questionnaire with which a branch of a coaching institute asks for feedback, in ten questions at most. No button
 * of the app opens this screen. The workbench and separately installed pages do, by the page's function
 * `cGetFdbckQues`.
 */
import { text } from '../../../../contract/rules.ts';
import { questionNames, questionnaireService } from '../../../../contract/services/questionnaire.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { say, texts } from '../../../kit/messages.ts';
import { createNames } from '../../../kit/names.ts';
import { go } from '../../../kit/screens.ts';
import type { CallOptions } from '../../../remote/remote.ts';

const server = serviceOf(questionnaireService);

/** A question keeps its id, as "q3", also when an earlier question is deleted. */
type QuestionId = (typeof questionNames)[number];
interface Question {
  id: QuestionId;
  name: string;
}
const loadQuestions = async () => (await ask(server.questions(), { coversPage: true }))?.questions[0];
/**
 * Saves the text of one question. The server can only store all questions at once, so all questions are read first.
 * Without that, a save would undo the changes of a colleague.
 */
async function saveQuestion(
  question: string,
  chooseId: (all: Record<QuestionId, string>) => QuestionId | undefined,
  options: CallOptions = {},
) {
  const all = await loadQuestions();
  const id = all && chooseId(all);
  if (!id) return undefined;
  const saved = await ask(server.saveQuestions({ ...all, [id]: question }, options), { successText: texts.updated });
  return saved && { id, name: question };
}

export async function showQuestionnaire() {
  const questions = createNames<Question>({
    rowKind: 'Question',
    rule: text(1, 100),
    add(name, writtenIn) {
      const findFreeId = (all: Record<QuestionId, string>) => {
        const freeId = questionNames.find(id => !all[id]);
        if (!freeId) say('There are ten questions already');
        return freeId;
      };
      return saveQuestion(name, findFreeId, { ...writtenIn, effect: 'adds' });
    },
    rename: ({ id }, name) => saveQuestion(name, () => id),
    remove: ({ id }) => saveQuestion('', () => id, { effect: 'takesBack' }),
    whenEmpty: { text: 'No questions yet', hint: 'Write the first one below.' },
  });
  const load = async () => {
    const all = await loadQuestions();
    return all && questionNames.flatMap(id => (all[id] ? [{ id, name: all[id] }] : []));
  };
  if (await questions.load(load)) go({ title: 'Feedback', hidesMenu: true, view: questions.view });
}
