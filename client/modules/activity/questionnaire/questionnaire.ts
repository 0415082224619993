/** The questions of a branch about itself, ten at most. No control of the app leads here: the workbench does, and others by its name. */
import { text } from '../../../../contract/rules.ts';
import { questionNames, questionnaireService } from '../../../../contract/services/questionnaire.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { say, texts } from '../../../kit/messages.ts';
import { createNames } from '../../../kit/names.ts';
import { go } from '../../../kit/screens.ts';
import type { CallOptions } from '../../../remote/remote.ts';

const server = serviceOf(questionnaireService);

/** Each has its number for good, whatever stands before it. */
type Place = (typeof questionNames)[number];
interface Question {
  id: Place;
  name: string;
}
const read = async () => (await ask(server.questions(), { cover: true }))?.questions[0];
/** They are saved together, so what a colleague has written meanwhile goes along. */
async function write(
  question: string,
  placeIn: (all: Record<Place, string>) => Place | undefined,
  options: CallOptions = {},
) {
  const all = await read();
  const id = all && placeIn(all);
  if (!id) return undefined;
  const saved = await ask(server.saveQuestions({ ...all, [id]: question }, options), { done: texts.updated });
  return saved && { id, name: question };
}

export async function showQuestionnaire() {
  const questions = createNames<Question>({
    what: 'Question',
    rule: text(1, 100),
    add(name, writtenIn) {
      const placeIn = (all: Record<Place, string>) => {
        const free = questionNames.find(id => !all[id]);
        if (!free) say('There are ten questions already');
        return free;
      };
      return write(name, placeIn, { ...writtenIn, effect: 'adds' });
    },
    rename: ({ id }, name) => write(name, () => id),
    remove: ({ id }) => write('', () => id, { effect: 'takesBack' }),
    none: { text: 'No questions yet', hint: 'Write the first one below.' },
  });
  const load = async () => {
    const all = await read();
    return all && questionNames.flatMap(id => (all[id] ? [{ id, name: all[id] }] : []));
  };
  if (await questions.load(load)) go({ title: 'Feedback', full: true, view: questions.view });
}
