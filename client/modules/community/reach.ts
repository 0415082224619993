/** Whom something in the community is for: the people of this branch, or of all. `values` are what calls say for each. */
import type { Field } from '../../kit/form.ts';

export const reachField = (...[branch, all]: [branch: string, all: string]) =>
  ({
    name: 'reach',
    label: 'Applicable For',
    kind: 'choice',
    start: branch,
    options: [
      { value: branch, label: 'This Branch' },
      { value: all, label: 'All Branches' },
    ],
  }) as const satisfies Field;
