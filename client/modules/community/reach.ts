/** Whom something in the community is for: the people of this branch, or of all. Some calls name them by their ids. */
import type { Field } from '../../kit/form.ts';

export const reachField = (branch = 'branch', institute = 'institute') =>
  ({
    name: 'reach',
    label: 'Applicable For',
    kind: 'choice',
    start: branch,
    options: [
      { value: branch, label: 'This Branch' },
      { value: institute, label: 'All Branches' },
    ],
    formerValues: { A: branch, B: branch, O: institute },
  }) as const satisfies Field;
