/** Two figures each of what waits, on top of the home. They lead to what they count. */
import { html } from 'lit-html';
import { byMenu } from '../../../kit/menu.ts';
import { type Entry, isOffered, may } from '../rights.ts';
import { type Stats, stats } from './stats.ts';

interface Counter extends Entry {
  figures(stats: Stats): readonly string[];
  open(): unknown;
}
const all: Counter[] = [
  {
    name: 'questions',
    label: 'Q&A',
    right: 'staff',
    figures: ({ questions: [questions] }) => [`${questions?.pending ?? 0} Pending`, `${questions?.open ?? 0} Open`],
    open: async () => (await import('../questions/waiting.ts')).showOpenQuestions(),
  },
  {
    name: 'assignments',
    label: 'Assignment',
    right: 'anyone',
    figures: ({ assignments: [assignments] }) => [
      `${assignments?.active ?? 0} Active`,
      `${assignments?.total ?? 0} Total`,
    ],
    open: async () =>
      may('student')
        ? (await import('../assignments/given.ts')).showGiven()
        : (await import('../assignments/written.ts')).showWritten(),
  },
  {
    name: 'exams',
    label: 'Assessment',
    right: 'staff',
    figures({ exams }) {
      const count = (state: string) => exams.find(one => one.state === state)?.count ?? 0;
      return [`${count('D')} Draft`, `${count('P')} Published`];
    },
    open: async () => (await import('../exams/written.ts')).showWritten(),
  },
  {
    name: 'exams',
    label: 'Assessment',
    right: 'student',
    figures: ({ exams }) => [`${exams.at(-1)?.count ?? 0} Active`, `${exams.at(-1)?.state ?? 0} Total`],
    open: async () => (await import('../sittings/given.ts')).showGivenExams(),
  },
];

const row = ({ label, figures, open }: Counter) => html`<li><button @click=${byMenu(open)}>
  <b>${label}</b>${(stats.reply ? figures(stats.reply) : ['Loading...']).map(text => html`<span>${text}</span>`)}
</button></li>`;
/** Those of this account. */
export const counters = () => all.filter(isOffered);
export const countersView = () => html`<ul class="figures" aria-label="Figures">${counters().map(row)}</ul>`;
