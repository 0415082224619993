/** The rows of a student's profile that open the student's leave, fees and results, and the card with the balance. */
import { html } from 'lit-html';
import { amount } from '../../../kit/amounts.ts';
import { icon } from '../../../kit/icons.ts';
import { may } from '../institute.ts';
import type { Student } from './student.ts';

interface ProfileLink {
  label: string;
  open(student: Student): unknown;
}
export const profileLinks: ProfileLink[] = [
  { label: 'Leave Application', open: async student => (await import('../leave/leave.ts')).showLeave(student) },
  { label: 'Fee Summary', open: async student => (await import('../fees/receipts.ts')).showReceipts(student) },
  { label: 'Exam', open: async student => (await import('../results/results.ts')).showResults(student) },
  { label: 'PTM', open: async student => (await import('../results/results.ts')).showStudentMeetings(student) },
];

/** The student's balance, with buttons that receive a fee or add a transaction. Only people who take fees see it. */
export function feeCard(student: Student, balance: string) {
  if (!may('addFee')) return '';
  const owesFees = Number(balance) > 0;
  return html`<div class="card line">${icon('money')}<span><b>Fee : ${amount(balance)}</b></span>
    <button class="chip ${owesFees ? 'highlighted' : ''}" @click=${async () =>
      (await import('../fees/counter.ts')).receiveFee(student)}>Receive Fee</button>
    <button class="tool" aria-label="Add Transaction" @click=${async () =>
      (await import('../fees/transaction.ts')).addTransaction(student, balance)}>${icon('plus')}</button></div>`;
}
