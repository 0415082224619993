/** The screen on which staff see the open questions of their subjects. */
import { html } from 'lit-html';
import { mostOpenQuestions, type QuestionRow } from '../../../../contract/services/questions.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { createReading } from '../../../kit/reading.ts';
import { figure } from '../../../kit/record-table.ts';
import { go, optionsButton, type Screen, screenAside } from '../../../kit/screens.ts';
import { refreshSubjects } from '../courses/subjects.ts';
import { loadStats } from '../home/stats.ts';
import { managesCourses, setManagesCourses } from '../rights.ts';
import { showOptions } from './manage.ts';
import { questionList, service, stateTags } from './rows.ts';
import { openQuestion } from './thread.ts';
import { shortCount, todayOrAgo } from './words.ts';

/** The open questions of the subjects that this person looks after. */
const waiting = createReading<readonly QuestionRow[]>();
const loadWaiting = () =>
  waiting.open(async () => {
    const reply = await ask(service.openQuestions());
    if (reply) setManagesCourses(reply.manages);
    return reply?.questions;
  });
/** Takes a question out of the list after it was deleted. */
function afterRemoval(question: QuestionRow) {
  waiting.value = waiting.value?.filter(one => one !== question);
}

/** `current` is the question that was opened last. A wide window shows it beside the list, and marks its row. */
const state = store({ current: undefined as QuestionRow | undefined });
function open(question: QuestionRow) {
  state.current = question;
  return openQuestion(question, afterRemoval);
}
const options = (question: QuestionRow) => showOptions(question, { questions: waiting.value ?? [], afterRemoval });
const columns = () => ({
  Question: (question: QuestionRow) => [question.text, ' ', stateTags(question)],
  Subject: ({ subject }: QuestionRow) => subject,
  Asked: ({ author, place, time }: QuestionRow) => {
    const details = [place, time && todayOrAgo(time)].filter(Boolean);
    return html`${author} ${details.map(text => html`<small>${text}</small>`)}`;
  },
  Answers: ({ answers }: QuestionRow) => figure(answers),
  Votes: ({ likes }: QuestionRow) => figure(likes),
  Views: ({ views }: QuestionRow) => figure(shortCount(views)),
  ...(managesCourses() && { '': (question: QuestionRow) => optionsButton(question.text, () => options(question)) }),
});

const rowsOf = (questions: readonly QuestionRow[]) =>
  questionList(
    questions,
    {
      open,
      options: managesCourses() ? options : undefined,
      current: WEB && screenAside() ? state.current : undefined,
    },
    {
      icon: 'check',
      table: WEB && { columns: columns(), open },
      whenEmpty: { text: 'Nothing is open', hint: 'New questions of your students appear here.' },
    },
  );
const view = (questions: readonly QuestionRow[]) =>
  questions.length < mostOpenQuestions
    ? rowsOf(questions)
    : html`${rowsOf(questions)}<p class="none">Older questions follow once some of these are closed.</p>`;
const screen: Screen = {
  title: 'Questions & Answers',
  staysBeside: true,
  view: () => waiting.view(view),
  afterLeaving() {
    // The home behind this screen shows the number of open questions and the subjects. Both may have changed meanwhile.
    void loadStats();
    void refreshSubjects();
  },
};
export function showOpenQuestions() {
  go(screen);
  return loadWaiting();
}
