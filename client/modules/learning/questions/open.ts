/** The questions that wait for the staff. */
import type { QuestionRow } from '../../../../contract/services/questions.ts';
import { ask } from '../../../kit/ask.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { createReading } from '../../../kit/reading.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { refreshSubjects } from '../courses/subjects.ts';
import { loadStats } from '../home/stats.ts';
import { learnRight, managesCourses } from '../rights.ts';
import { showOptions } from './manage.ts';
import { questionList, service } from './rows.ts';
import { openQuestion } from './thread.ts';

const waiting = createReading<readonly QuestionRow[]>();
const load = () =>
  waiting.open(async () => {
    const reply = await ask(service.openQuestions());
    if (reply) learnRight(reply.manages);
    return reply?.questions;
  });
function removed(question: QuestionRow) {
  waiting.value = waiting.value?.filter(one => one !== question);
}

const list = (questions: readonly QuestionRow[]) =>
  questions.length
    ? questionList(questions, {
        open: question => openQuestion(question, removed),
        options: managesCourses() ? question => showOptions(question, { questions, removed }) : undefined,
      })
    : noRows('check', true, { text: 'Nothing is open', hint: 'New questions of your students appear here.' });
const screen: Screen = {
  title: 'Questions & Answers',
  view: () => waiting.view(list),
  left() {
    void loadStats();
    void refreshSubjects();
  },
};
export function showOpenQuestions() {
  go(screen);
  return load();
}
