/**
 * What staff do with a group from its card, beside reading it: buttons on the card, and what stands behind its options.
 * A new tool is a new row; its screens lie in this folder and are loaded when they are opened.
 */
import { isStudent } from '../../../frame/session.ts';
import { openHomework } from '../post.ts';
import type { Group } from '../state.ts';

interface Tool {
  place: 'card' | 'menu';
  label: string;
  /** In full, for those who hear it: "Homework for 7 B". */
  about(group: Group): string;
  /** On which cards. */
  when(group: Group): boolean;
  open(group: Group): unknown;
}
const isClass = ({ appType }: Group) => appType === 'S';

const tools: Tool[] = [
  { place: 'card', label: 'HW', about: ({ name }) => `Homework for ${name}`, when: isClass, open: openHomework },
];

export const toolsOf = (group: Group, place: Tool['place']) =>
  isStudent ? [] : tools.filter(tool => tool.place === place && tool.when(group));
