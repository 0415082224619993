/** Finds out from a request's cookies who has sent it. The portal has cookies of its own, beside those of the app. */
import type { FastifyRequest } from 'fastify';
import { callerOfCall, callerOfPage } from './domain/callers.ts';
import { sessionByKey } from './domain/signin.ts';

/** The names of the cookies with the keys of the session and of the open account. */
export interface CookieNames {
  session: string;
  login: string;
}
/** Functions that read the cookies with these names. */
export function cookieReaders(names: CookieNames) {
  const keysIn = ({ cookies }: FastifyRequest) => ({ session: cookies[names.session], login: cookies[names.login] });
  const sessionIn = (request: FastifyRequest) => sessionByKey(keysIn(request).session);
  /** The open account. In the web edition, each window can have an account of its own. */
  const callerIn = (request: FastifyRequest) =>
    callerOfCall(request.headers.referer, sessionIn(request), keysIn(request).login);
  /**
   * The account that uploads a file. `page` is the address of the page, which names the account that it was opened for.
   */
  const senderIn = (request: FastifyRequest, page: string) =>
    callerOfPage(page, sessionIn(request), keysIn(request).login);
  return { keysIn, sessionIn, callerIn, senderIn };
}
