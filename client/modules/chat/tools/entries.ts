/**
 * The tools that staff open from the card of a group: buttons on the card, and entries of its menu. To add a tool, add
 * it to the list `tools` and put its screens into this folder. They are loaded when they are opened.
 */
import { isAdmin, isSchool, isStudent } from '../../../frame/session.ts';
import { openHomework } from '../post.ts';
import { type Group, rights } from '../state.ts';

interface Tool {
  place: 'card' | 'menu';
  label: string;
  /** Explains a short label in the legend: "homework" for "HW". */
  word?: string;
  /** The full name that screen readers say: "Homework for 7 B". */
  about(group: Group): string;
  /** Whether a group has this tool. */
  when(group: Group): boolean;
  open(group: Group): unknown;
}
const isClass = ({ kind }: Group) => kind === 'class';
const isStaffGroupOfSchool = (group: Group) => isSchool && !isClass(group);

const tools: Tool[] = [
  {
    place: 'card',
    label: 'HW',
    word: 'homework',
    about: ({ name }) => `Homework for ${name}`,
    when: isClass,
    open: openHomework,
  },
  {
    place: 'menu',
    label: 'Exam',
    about: ({ name }) => `Marks of ${name}`,
    when: isClass,
    open: async group => (await import('./marks.ts')).enterMarks(group),
  },
  {
    place: 'menu',
    label: 'PTM',
    about: ({ name }) => `Ratings of ${name}`,
    when: group => isSchool && isClass(group),
    open: async group => (await import('./ratings.ts')).enterRatings(group),
  },
  {
    place: 'card',
    label: 'ATT',
    word: 'attendance',
    about: ({ name }) => `Attendance of ${name}`,
    when: isClass,
    open: async group => (await import('./class-attendance.ts')).takeAttendance(group),
  },
  {
    place: 'card',
    label: 'WS',
    word: 'worksheets',
    about: ({ name }) => `Worksheets of ${name}`,
    when: group => isSchool && isClass(group) && !!group.primary,
    open: async group => (await import('./worksheets.ts')).showWorksheets(group),
  },
  {
    place: 'card',
    label: 'ATT',
    about: () => 'My attendance',
    when: group => isStaffGroupOfSchool(group) && !isAdmin,
    open: async () => (await import('./own-attendance.ts')).showOwnAttendance(),
  },
  {
    place: 'card',
    label: 'ATT RPT',
    about: ({ name }) => `Attendance of ${name}`,
    when: group => isStaffGroupOfSchool(group) && rights.takesStaffAttendance,
    open: async group => (await import('./staff-attendance.ts')).takeStaffAttendance(group),
  },
];

export const toolsOf = (group: Group, place: Tool['place']) =>
  isStudent ? [] : tools.filter(tool => tool.place === place && tool.when(group));

/** Explains the short labels on the cards: "HW: homework, ATT: attendance, dots: marks". */
export function legend(groups: readonly Group[]) {
  const onCards = isStudent ? [] : tools.filter(({ word, when }) => word && groups.some(when));
  if (!onCards.length) return undefined;
  return [...onCards.map(({ label, word }) => `${label}:\u00a0${word}`), 'dots:\u00a0marks'].join(', ');
}
