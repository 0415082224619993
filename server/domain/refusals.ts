/** Replies that refuse a call. Handlers and rules return them instead of throwing errors. */
import { activityCodes, commonCodes } from '../../contract/codes.ts';
import type { Refusal } from '../../contract/service.ts';

/** Refuses a call with a reason that the person reads. */
export const refuse = (reason: string): Refusal => ({ errorCode: commonCodes.withReason, reason });
/** Whether a function has returned a refusal in place of its result. */
export const isRefusal = (result: object): result is { errorCode: number } => 'errorCode' in result;
/** The caller lacks the right for this. */
export const notAllowed = { errorCode: commonCodes.notAllowed };
/**
 * The record was deleted, or it isn't the caller's. Both have the same text, so that nobody can find out whether others
 * have such a record. The app shows this text in place of the usual one for `notAllowed`.
 */
export const notFound = { ...notAllowed, reason: 'This is not there any more. Please open the list again.' };
/** An argument has a value that the app's pages never send. */
export const invalid = { errorCode: commonCodes.notValid };
/** The call needs an academic session, and the school has none yet. */
export const noSession = refuse('Add a session first');
/** A colleague has changed the same text meanwhile (`withSeenChanges`). The person should read the new text first. */
export const outdated = { errorCode: commonCodes.changedMeanwhile };
export const nobodyChosen = { errorCode: commonCodes.chooseOne };
export const nothingWritten = { errorCode: activityCodes.nothingToPost };
export const tooManyFiles = { errorCode: activityCodes.tooManyFiles };
/** The SMS gateway has refused a one-time password. */
export const codeNotSent = refuse('The password could not be sent. Please try again later.');
