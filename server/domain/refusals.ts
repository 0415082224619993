/** How a call is refused: handlers and rules answer one of these. Only what breaks the wire's own rules is thrown. */
import { changedMeanwhile, type Refusal } from '../../contract/service.ts';

/** With a reason that the person reads. */
export const refuse = (reason: string): Refusal => ({ errorCode: 2000, reason });
/** The caller's right is missing. */
export const notAllowed = { errorCode: 1001 };
/** Nobody learns whether it was deleted or never theirs. */
export const notFound = { ...notAllowed, reason: 'This is not there any more. Please open the list again.' };
/** A value that no page of ours sends. */
export const invalid = { errorCode: 1002 };
/** What belongs to an academic session is asked for before there is one. */
export const noSession = refuse('Add a session first');
/** The person should read what somebody else has written there: `withSeenChanges` found it. */
export const outdated = { errorCode: changedMeanwhile };
/** Codes that the app has a text for. */
export const nothingWritten = { errorCode: 26 };
export const tooManyFiles = { errorCode: 27 };
export const nobodyChosen = { errorCode: 21 };
/** The gateway did not take a one-time password. */
export const codeNotSent = refuse('The password could not be sent. Please try again later.');
