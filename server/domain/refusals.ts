/** How a call is refused: handlers and rules answer one of these. Only what breaks the wire's own rules is thrown. */
import { activityCodes, commonCodes } from '../../contract/codes.ts';
import type { Refusal } from '../../contract/service.ts';

/** With a reason that the person reads. */
export const refuse = (reason: string): Refusal => ({ errorCode: commonCodes.withReason, reason });
/** The caller's right is missing. */
export const notAllowed = { errorCode: commonCodes.notAllowed };
/** Nobody learns whether it was deleted or never theirs. */
export const notFound = { ...notAllowed, reason: 'This is not there any more. Please open the list again.' };
/** A value that no page of ours sends. */
export const invalid = { errorCode: commonCodes.notValid };
/** What belongs to an academic session is asked for before there is one. */
export const noSession = refuse('Add a session first');
/** The person should read what somebody else has written there: `withSeenChanges` found it. */
export const outdated = { errorCode: commonCodes.changedMeanwhile };
export const nobodyChosen = { errorCode: commonCodes.chooseOne };
/** The chat's page has the same number for it. */
export const nothingWritten = { errorCode: activityCodes.nothingToPost };
export const tooManyFiles = { errorCode: activityCodes.tooManyFiles };
/** The gateway did not take a one-time password. */
export const codeNotSent = refuse('The password could not be sent. Please try again later.');
