/**
 * The form field that asks whether something is for this branch or for all branches. Its values are "branch" and
 * "institute". A form whose call needs ids instead passes the ids of the branch and of the institute.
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
    // For a branch, old drafts of pages have "A", and old drafts of videos "B".
    oldDraftValues: { A: branch, B: branch, O: institute },
  }) as const satisfies Field;
