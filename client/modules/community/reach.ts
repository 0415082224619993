/**
 * The form field that asks whether something is for this branch or for all branches. Its values are "branch" and
 * "institute", unless a form passes the ids of both, which its call needs.
 */
import type { Field } from '../../kit/form.ts';

export const reachField = (branch = 'branch', institute = 'institute') =>
  ({
    name: 'reach',
    label: 'Applicable For',
    kind: 'choice',
    initialValue: branch,
    options: [
      { value: branch, label: 'This Branch' },
      { value: institute, label: 'All Branches' },
    ],
    oldDraftValues: { A: branch, B: branch, O: institute },
  }) as const satisfies Field;
