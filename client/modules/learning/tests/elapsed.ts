/**
 * The clock of a chapter's test, which has no end. It counts up from the student's start until the test is submitted.
 */
import type { GivenTest } from '../../../../contract/services/tests.ts';
import { serverTime } from '../../../kit/dates.ts';
import { clock } from '../answering/clock.ts';

/** Whether this is a chapter's test. Only these have `hours`, the time that they should take. */
export const countsUp = (test: GivenTest) => 'hours' in test;

/** When the student started and submitted the open test, as times of the server. `submitted` is "" before that. */
let started = '';
let submitted = '';
export function noteTimes(startTime: string, submitTime: string) {
  started = startTime;
  submitted = submitTime;
}
export const noteSubmission = (submitTime: string) => noteTimes(started, submitTime);

const sinceStart = (moment: number) => Math.max(moment - serverTime(started).getTime(), 0);
/** How many milliseconds have passed since the student started. */
export const elapsedMs = () => sinceStart(clock.now());
/** How many milliseconds the student took for the test, or has taken so far. */
export const takenMs = () => sinceStart(submitted ? serverTime(submitted).getTime() : clock.now());
