/**
 * The questionnaire with which a branch of a coaching institute asks for feedback, in ten questions at most. No button
 * of the app opens this screen. The workbench and separately installed pages do, by the page's function
 * `cGetFdbckQues`.
 */
import { text } from '../../../../contract/rules.ts';
import { questionIds, questionnaireService } from '../../../../contract/services/questionnaire.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { say, texts } from '../../../kit/messages.ts';
import { createNames } from '../../../kit/names.ts';
import { go } from '../../../kit/screens.ts';
import type { CallOptions } from '../../../remote/remote.ts';

const server = serviceOf(questionnaireService);

/** A question keeps its id, as "q3", also when an earlier question is deleted. */
type QuestionId = (typeof questionIds)[number];
interface Question {
  id: QuestionId;
  name: string;
}
/** The texts of all ten questions. An unused question has an empty text. */
type QuestionTexts = Record<QuestionId, string>;
/** The reply is a list with a single row, which has the texts of all questions. */
const loadTexts = async () => (await ask(server.questions(), { coversPage: true }))?.questions[0];
/**
 * Saves the text of one question. `chooseId` returns the id of this question. The server can only store all questions
 * at once, so they are read first. Without that, a save would undo the changes of a colleague.
 * The `effect` in `options` says whether the save adds a question or deletes one.
 */
async function saveQuestion(
  newText: string,
  chooseId: (allTexts: QuestionTexts) => QuestionId | undefined,
  options: CallOptions = {},
) {
  const allTexts = await loadTexts();
  const id = allTexts && chooseId(allTexts);
  if (!id) return undefined;
  const call = server.saveQuestions({ ...allTexts, [id]: newText }, options);
  const saved = await ask(call, { successText: texts.updated });
  return saved && { id, name: newText };
}

export async function showQuestionnaire() {
  const questions = createNames<Question>({
    rowKind: 'Question',
    rule: text(1, 100),
    add(name, writtenIn) {
      const findFreeId = (allTexts: QuestionTexts) => {
        const freeId = questionIds.find(id => !allTexts[id]);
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
    const allTexts = await loadTexts();
    return allTexts && questionIds.map(id => ({ id, name: allTexts[id] })).filter(({ name }) => name);
  };
  if (await questions.load(load)) go({ title: 'Feedback', hidesMenu: true, view: questions.view });
}
