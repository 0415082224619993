/** What the record of a test says of it. */
import type { Test } from '../../../../contract/services/tests.ts';

export const kindOf = ({ type }: Test) => (type === 'A' ? 'Quiz' : 'OMR');
export const isScheduled = ({ starts }: Test) => starts !== null;
