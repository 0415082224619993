/** The errors with which a call to the server ends when there is no reply. */
import { accountNotOpen } from '../../contract/service.ts';
import type { Failure } from '../../contract/wire.ts';

/**
 * Why a call ended without a reply.
 *
 * - "server": the server has answered with an error.
 * - "refused": the server accepts no calls from the address at which the app was opened.
 * - "broken": the server can be reached, but its answer was incomplete or no answer to a call.
 * - "repeated": the same call was made a moment before, as after a double tap.
 * - "cancelled": the caller has given up, the page was closed, or another account was opened since.
 */
export type Reason = 'refused' | 'offline' | 'timeout' | 'cancelled' | 'repeated' | 'broken' | 'server';
export class CallError extends Error {
  readonly reason: Reason;
  constructor(message: string, reason: Reason) {
    super(message);
    this.name = 'CallError';
    this.reason = reason;
  }
}

/** Thrown when the server has no open account for the caller. */
export class AccountNotOpen extends CallError {}
/** Makes a `CallError` of an error with which the server has answered. */
export const answeredError = ({ name, message = '' }: Failure) =>
  name === accountNotOpen ? new AccountNotOpen(message, 'server') : new CallError(message, 'server');

/** The message that people see when a call has failed. */
export function inWords({ reason, message }: CallError) {
  if (reason === 'timeout') return 'The server did not answer in time. Please try again.';
  return reason === 'broken' ? 'The answer did not arrive. Please try again.' : message;
}
