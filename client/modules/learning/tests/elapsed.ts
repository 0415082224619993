/**
 * The clock of a chapter's test, which has no end: it counts up from the student's start, and a submitted test says how
 * long it took.
 */
import type { GivenTest } from '../../../../contract/services/tests.ts';
import { serverTime } from '../../../kit/dates.ts';
import { clock } from '../answering/clock.ts';

/** Whether it is a chapter's test: those alone say how long they should take. */
export const countsUp = (test: GivenTest) => 'hours' in test;

let started = '';
let submitted = '';
export function noteTimes(start: string, end: string) {
  started = start;
  submitted = end;
}
export const noteEnd = (end: string) => noteTimes(started, end);

const sinceStart = (moment: number) => Math.max(moment - serverTime(started).getTime(), 0);
/** How many milliseconds the student has taken so far, and in the end. */
export const elapsedMs = () => sinceStart(clock.now());
export const takenMs = () => sinceStart(submitted ? serverTime(submitted).getTime() : clock.now());
