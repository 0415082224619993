/** Whom a page or a promotion is for: the people of this branch, or of all. */
import { account } from '../../frame/session.ts';
import type { Field } from '../../kit/form.ts';

export const reachField = {
  name: 'reach',
  label: 'Applicable For',
  kind: 'choice',
  start: 'N',
  options: [
    { value: 'N', label: 'This Branch' },
    { value: 'Y', label: 'All Branches' },
  ],
} as const satisfies Field;
/** The id that stands for them in calls, and back. */
export const reachId = (value: string) => (value === 'Y' ? account.oid : account.bid);
export const reachOf = (id: string) => (id === account.oid && id !== account.bid ? 'Y' : 'N');
