/** The counters on top of the home: questions, assignments and exams, each with two figures. A tap opens the list. */
import { html } from 'lit-html';
import { readStudentExams } from '../../../../contract/services/courses.ts';
import { openViaMenu } from '../../../kit/menu.ts';
import { isOffered, may, type RestrictedItem } from '../rights.ts';
import { examCount, type Stats, stats } from './stats.ts';

interface Counter extends RestrictedItem {
  /** The two texts of the counter. In the reply, the figures of questions and of assignments are lists with one row. */
  figures(reply: Stats): readonly string[];
  open(): unknown;
}
const allCounters: Counter[] = [
  {
    name: 'questions',
    label: 'Q&A',
    right: 'staff',
    figures: reply => [`${reply.questions[0]?.pending ?? 0} Pending`, `${reply.questions[0]?.open ?? 0} Open`],
    open: async () => (await import('../questions/waiting.ts')).showOpenQuestions(),
  },
  {
    name: 'assignments',
    label: 'Assignment',
    right: 'anyone',
    figures: reply => [`${reply.assignments[0]?.active ?? 0} Active`, `${reply.assignments[0]?.total ?? 0} Total`],
    open: async () =>
      may('student')
        ? (await import('../assignments/given.ts')).showGiven()
        : (await import('../assignments/written.ts')).showWritten(),
  },
  {
    name: 'exams',
    label: 'Assessment',
    right: 'staff',
    figures: reply => [`${examCount(reply, 'draft')} Draft`, `${examCount(reply, 'published')} Published`],
    open: async () => (await import('../exams/written.ts')).showWritten(),
  },
  {
    name: 'exams',
    label: 'Assessment',
    right: 'student',
    figures(reply) {
      const { active, total } = readStudentExams(reply.exams);
      return [`${active} Active`, `${total} Total`];
    },
    open: async () => (await import('../sittings/given.ts')).showGivenExams(),
  },
];

function row({ label, figures, open }: Counter) {
  const texts = stats.reply ? figures(stats.reply) : ['Loading...'];
  return html`<li><button @click=${openViaMenu(open)}>
    <b>${label}</b>${texts.map(text => html`<span>${text}</span>`)}
  </button></li>`;
}
/** The counters that this account may see. */
export const counters = () => allCounters.filter(isOffered);
export const countersView = () => html`<ul class="figures" aria-label="Figures">${counters().map(row)}</ul>`;
