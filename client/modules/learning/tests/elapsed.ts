/**
 * The clock of a chapter's test, which has no end: it counts up from the student's start, and a submitted test says how
 * long it took.
 */
import type { GivenTest } from '../../../../contract/services/tests.ts';
import { serverTime } from '../../../kit/dates.ts';
import { clock } from '../answering/clock.ts';

export const countsUp = (test: GivenTest) => 'hours' in test;

let started = '';
let submitted = '';
export function noteTimes(start: string, end: string) {
  [started, submitted] = [start, end];
}
export const noteEnd = (end: string) => noteTimes(started, end);

const passed = (until: number) => Math.max(until - serverTime(started).getTime(), 0);
export const elapsed = () => passed(clock.now());
export const taken = () => passed(submitted ? serverTime(submitted).getTime() : clock.now());
