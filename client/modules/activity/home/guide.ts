/** The steps that the home suggests to an institute without students, and at the start of a new school year. */
import { html } from 'lit-html';
import { isAdmin, isSchool } from '../../../frame/session.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { icon } from '../../../kit/icons.ts';
import { studentCount } from '../../../kit/people.ts';
import { institute } from '../institute.ts';
import { wayTo } from '../ways.ts';

interface Step {
  label: string;
  hint: string;
  done: boolean;
  /** Opens the screen for this step. Undefined if the account doesn't have that screen. */
  open: (() => unknown) | undefined;
}
type SchoolClass = (typeof institute.classes)[number];
const loadClassScreens = () => import('../classes/classes.ts');

const staffStep = (): Step => ({
  label: 'Staff',
  hint: 'Colleagues and their rights',
  // The administrator who reads this is one of the staff.
  done: (institute.figures?.staff ?? 0) > 1,
  open: wayTo('staff'),
});
const firstStudentStep = (): Step => ({
  label: 'First student',
  hint: 'Signs in with the number that you enter',
  done: !!institute.figures?.students,
  open: wayTo('addStudent'),
});

/** A step that the office takes for each class. Once some classes have it, the hint names the others. */
function stepForClasses(isMissing: (schoolClass: SchoolClass) => boolean, { hint, ...step }: Omit<Step, 'done'>): Step {
  const { classes } = institute;
  const missing = classes.filter(isMissing);
  const hasBegun = missing.length < classes.length;
  return {
    ...step,
    hint: hasBegun ? `Still missing in ${missing.map(({ name }) => name).join(', ')}` : hint,
    done: hasBegun && !missing.length,
  };
}
const lacksSubjects = ({ subjects }: SchoolClass) => !subjects;
const lacksTeachers = ({ untaught }: SchoolClass) => !!untaught;

const schoolSteps = (): Step[] => [
  {
    label: 'Session',
    hint: 'The school year',
    done: institute.sessions.length > 0,
    open: wayTo('sessions'),
  },
  {
    label: 'Classes',
    hint: 'Those of this year',
    done: institute.classes.length > 0,
    open: async () => (await loadClassScreens()).showClasses(),
  },
  {
    label: 'Sections',
    hint: 'The groups of each class, as A and B',
    done: !!institute.figures?.sections,
    open: async () => (await loadClassScreens()).showSections(),
  },
  stepForClasses(lacksSubjects, {
    label: 'Subjects',
    hint: 'Homework and marks are given in them',
    open: async () => (await loadClassScreens()).showSubjects(),
  }),
  staffStep(),
  stepForClasses(lacksTeachers, {
    label: 'Teachers',
    hint: 'Who takes attendance and gives homework in each class',
    open: async () => (await loadClassScreens()).showTeachers(),
  }),
  firstStudentStep(),
];
const coachingSteps = (): Step[] => [
  {
    label: 'Courses',
    hint: 'What you teach, each with its subjects',
    done: institute.classes.length > 0,
    open: wayTo('courses'),
  },
  {
    label: 'Batches',
    hint: 'With their days, fees and lessons',
    done: institute.classes.some(({ batches }) => batches),
    open: wayTo('addBatch'),
  },
  staffStep(),
  firstStudentStep(),
];

/**
 * Suggested when a new school year begins, as long as there are students in last year's classes. Not everybody who
 * promotes students can also add a session.
 */
function newYearSteps(): Step[] {
  const openSessions = wayTo('sessions');
  return [
    {
      label: 'Session',
      hint: openSessions
        ? 'The new school year, with the classes of the last one'
        : 'Your administrator adds the new school year',
      done: institute.sessions.some(({ ends }) => schoolDay() <= ends),
      open: openSessions,
    },
    {
      label: 'Promote Students',
      hint: `${studentCount(institute.unpromoted)} still in last year's classes`,
      done: false,
      open: wayTo('promotion'),
    },
  ];
}

function stepRow({ label, hint, done, open }: Step, number: number, isNext: boolean) {
  const current = isNext ? 'step' : 'false';
  const text = html`<span class="step">${done ? icon('check') : number}</span>
    <span class="text"><b>${label}</b><small>${done ? 'Done' : hint}</small></span>`;
  return html`<li>${
    open
      ? html`<button class="row" @click=${open} aria-current=${current}>${text}${icon('next')}</button>`
      : html`<div class="row" aria-current=${current}>${text}</div>`
  }</li>`;
}
function stepList(title: string, steps: readonly Step[]) {
  const nextIndex = steps.findIndex(({ done }) => !done);
  return html`<section class="guide" aria-label=${title}>
    <h2>${title}</h2>
    <ol>${steps.map((step, index) => stepRow(step, index + 1, index === nextIndex))}</ol></section>`;
}
/** A school with more students is set up. If it still has no subjects or teachers, it wants none. */
const mostOfNewSchool = 10;
/** Whether there is something left to do. The first students can come before the subjects and teachers. */
function needsSteps(students: number) {
  if (!students) return true;
  const hasGaps = institute.classes.some(schoolClass => lacksSubjects(schoolClass) || lacksTeachers(schoolClass));
  return isSchool && students <= mostOfNewSchool && hasGaps;
}
export function guide() {
  const { figures, session, unpromoted, isOffice } = institute;
  if (unpromoted) return stepList('A new school year', newYearSteps());
  // The home shows a school year that is not the current one.
  const isOtherYear = !!session && !session.current;
  // A head branch whose students are all in other branches (`isOffice`) needs no setting up.
  if (!isAdmin || isOffice || isOtherYear) return '';
  // The home has not loaded its figures yet, or this account may not see the number of students.
  if (typeof figures?.students !== 'number' || !needsSteps(figures.students)) return '';
  if (!isSchool) return stepList('Set up your institute', coachingSteps());
  // Beside its first students a school needs the figures and buttons below, and may never want the steps that are left.
  const steps = schoolSteps().filter(({ done }) => !done || !figures.students);
  return stepList('Set up your school', steps);
}
