/**
 * The tools that staff open from the card of a group: buttons on the card, and entries of the card's menu. A new tool
 * needs an entry in the list `tools`, and its screens in this folder. Screens are loaded when they are opened.
 */
import { isAdmin, isSchool, isStudent } from '../../../frame/session.ts';
import { openHomework } from '../post.ts';
import { type Group, rights } from '../state.ts';

interface Tool {
  /** Whether the tool is a button on the group's card or an entry of its menu. */
  shownIn: 'card' | 'menu';
  label: string;
  /** What a short label means, for the legend: "homework" for "HW". */
  meaning?: string;
  /** The full name that screen readers say: "Homework for 7 B". */
  fullName(group: Group): string;
  isFor(group: Group): boolean;
  open(group: Group): unknown;
}
const isClass = ({ kind }: Group) => kind === 'class';
const isPrimaryClass = (group: Group) => isClass(group) && !!group.primary;
const isStaffGroupOfSchool = (group: Group) => isSchool && !isClass(group);

const tools: Tool[] = [
  {
    shownIn: 'card',
    label: 'HW',
    meaning: 'homework',
    fullName: ({ name }) => `Homework for ${name}`,
    isFor: isClass,
    open: openHomework,
  },
  {
    shownIn: 'menu',
    label: 'Exam',
    fullName: ({ name }) => `Marks of ${name}`,
    isFor: isClass,
    open: async group => (await import('./marks.ts')).enterMarks(group),
  },
  {
    shownIn: 'menu',
    // The meeting of parents and teachers, for which the students are rated.
    label: 'PTM',
    fullName: ({ name }) => `Ratings of ${name}`,
    isFor: group => isSchool && isClass(group),
    open: async group => (await import('./ratings.ts')).enterRatings(group),
  },
  {
    shownIn: 'card',
    label: 'ATT',
    meaning: 'attendance',
    fullName: ({ name }) => `Attendance of ${name}`,
    isFor: isClass,
    open: async group => (await import('./class-attendance.ts')).takeAttendance(group),
  },
  {
    shownIn: 'card',
    label: 'WS',
    meaning: 'worksheets',
    fullName: ({ name }) => `Worksheets of ${name}`,
    isFor: group => isSchool && isPrimaryClass(group),
    open: async group => (await import('./worksheets.ts')).showWorksheets(group),
  },
  {
    shownIn: 'card',
    label: 'ATT',
    fullName: () => 'My attendance',
    isFor: group => isStaffGroupOfSchool(group) && !isAdmin,
    open: async () => (await import('./own-attendance.ts')).showOwnAttendance(),
  },
  {
    shownIn: 'card',
    label: 'ATT RPT',
    fullName: ({ name }) => `Attendance of ${name}`,
    isFor: group => isStaffGroupOfSchool(group) && rights.takesStaffAttendance,
    open: async group => (await import('./staff-attendance.ts')).takeStaffAttendance(group),
  },
];

export const toolsOf = (group: Group, shownIn: Tool['shownIn']) =>
  isStudent ? [] : tools.filter(tool => tool.shownIn === shownIn && tool.isFor(group));

/**
 * Explains the short labels on the cards, and that marks are entered from the menu behind a card's three dots: "HW:
 * homework, dots: marks".
 */
export function legend(groups: readonly Group[]) {
  const onCards = isStudent ? [] : tools.filter(({ meaning, isFor }) => meaning && groups.some(isFor));
  if (!onCards.length) return undefined;
  return [...onCards.map(({ label, meaning }) => `${label}:\u00a0${meaning}`), 'dots:\u00a0marks'].join(', ');
}
