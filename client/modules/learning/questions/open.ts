/** The questions that wait for the staff. */
import { html } from 'lit-html';
import type { QuestionRow } from '../../../../contract/services/questions.ts';
import { ask } from '../../../kit/ask.ts';
import { blankRows } from '../../../kit/blank.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { refreshSubjects } from '../courses/subjects.ts';
import { loadStats } from '../home/stats.ts';
import { learnRight, managesCourses } from '../rights.ts';
import { showOptions } from './manage.ts';
import { questionList, service } from './rows.ts';
import { openQuestion } from './thread.ts';

const state = store({ questions: undefined as QuestionRow[] | undefined, failed: false });

async function load() {
  state.failed = false;
  const reply = await ask(service.getOpenDoubts());
  if (!reply) return void Object.assign(state, { failed: true });
  state.questions = reply.quesList;
  learnRight(reply.access);
}
function removed(question: QuestionRow) {
  state.questions = state.questions?.filter(one => one !== question);
}

function list() {
  const { questions, failed } = state;
  if (!questions)
    return failed
      ? html`<div class="nothing" role="status">${icon('refresh')}<b>The questions could not be loaded.</b>
          <button class="main soft" @click=${load}>Try again</button></div>`
      : blankRows('Loading questions');
  if (!questions.length)
    return html`<div class="nothing">${icon('check')}<b>Nothing is open</b><p>New questions of your students appear here.</p></div>`;
  return questionList(questions, {
    open: question => openQuestion(question, removed),
    options: managesCourses() ? question => showOptions(question, { questions, removed }) : undefined,
  });
}
const screen: Screen = {
  title: 'Questions & Answers',
  view: list,
  left() {
    void loadStats();
    void refreshSubjects();
  },
};
export function showOpenQuestions() {
  go(screen);
  return load();
}
