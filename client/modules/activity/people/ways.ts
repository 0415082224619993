/** Where a student's profile leads: the subjects that know more of the student add their rows here. */
import type { TemplateResult } from 'lit-html';
import type { Student } from './profile.ts';

interface Way {
  label: string;
  open(student: Student): unknown;
}
export const ways: Way[] = [];

/** Beside the fee: what can be done about it. */
export const feeBlock = (_student: Student): TemplateResult | string => '';
