/** What to do first in a school where nobody learns yet: from the first session to the first student. */
import { html } from 'lit-html';
import { isAdmin, isSchool } from '../../../frame/session.ts';
import { icon } from '../../../kit/icons.ts';
import { shown } from '../entries.ts';
import { institute } from '../institute.ts';

interface Step {
  label: string;
  hint: string;
  done: boolean;
  open(): unknown;
}
const entry = (place: 'add' | 'more' | 'counter', label: string) => () =>
  shown(place)
    .find(one => one.label === label)
    ?.open?.();
const classes = () => import('../classes/classes.ts');

function steps(): Step[] {
  const { sessions, figures } = institute;
  const count = (figure: 'sections' | 'staff') => Number(figures?.[figure] ?? 0);
  return [
    { label: 'Session', hint: 'The school year', done: sessions.length > 0, open: entry('more', 'Session') },
    {
      label: 'Classes',
      hint: 'Those of this year',
      done: institute.classes.length > 0,
      open: async () => (await classes()).showClasses(),
    },
    {
      label: 'Sections',
      hint: 'The groups of each class, as A and B',
      done: count('sections') > 0,
      open: async () => (await classes()).showSections(),
    },
    { label: 'Staff', hint: 'Colleagues and their rights', done: count('staff') > 1, open: entry('counter', 'Staff') },
    {
      label: 'First student',
      hint: 'Signs in with the number that you enter',
      done: false,
      open: entry('add', 'Student'),
    },
  ];
}

/** Where others learnt before, they can be taken along. */
const promotion = (): Step[] =>
  institute.sessions.length > 1
    ? [{ label: 'Promote Students', hint: 'Those of last year', done: false, open: entry('more', 'Promote Students') }]
    : [];

export function guide() {
  const { figures, session } = institute;
  // Before the first answer nobody knows, and a year that is over or still to come needs nothing.
  if (!isAdmin || !isSchool || figures?.students !== '0' || session?.current === null) return '';
  const all = [...steps(), ...promotion()];
  const next = all.findIndex(({ done }) => !done);
  return html`<section class="guide" aria-label="Set up your school">
    <h2>Set up your school</h2>
    <ol>${all.map(
      (
        { label, hint, done, open },
        at,
      ) => html`<li><button class="row" @click=${open} aria-current=${at === next ? 'step' : 'false'}>
        <span class="step">${done ? icon('check') : at + 1}</span>
        <span class="text"><b>${label}</b><small>${done ? 'Done' : hint}</small></span>${icon('next')}</button></li>`,
    )}</ol></section>`;
}
