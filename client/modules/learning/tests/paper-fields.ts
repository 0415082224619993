/** The form fields that the tests of a subject and those of a chapter have in common. */
import { digits, required, text } from '../../../../contract/rules.ts';
import { limits } from '../../../../contract/services/tests.ts';
import type { Field } from '../../../kit/form.ts';
import { optionsFromLabels } from '../../../kit/select.ts';

/** The choice between a quiz and an answer sheet ("OMR"). */
export const typeField = ({ quizLabel }: { quizLabel: string }) =>
  ({
    name: 'type',
    label: 'Type',
    kind: 'choice',
    initialValue: 'quiz',
    options: optionsFromLabels({ quiz: quizLabel, sheet: 'OMR' }),
    oldDraftValues: { A: 'quiz', O: 'sheet' },
  }) as const satisfies Field;
export const paperFields = [
  {
    name: 'options',
    label: 'No of Options',
    kind: 'select',
    rule: required,
    options: limits.optionCounts.map(count => ({ value: String(count), label: String(count) })),
  },
  {
    name: 'rows',
    label: 'No of questions',
    kind: 'number',
    placeholder: 'No of questions',
    rule: digits(1, 3),
    isShown: ({ type }) => type === 'sheet',
  },
  { name: 'text', label: 'Description', kind: 'area', placeholder: 'Description', rule: text(1, limits.text) },
] as const satisfies readonly Field[];
