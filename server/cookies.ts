/** Who sent a request, as its cookies say: the app's, or those of the portal, which has a session of its own. */
import type { FastifyRequest } from 'fastify';
import { callerAt, callerOfPage } from './domain/callers.ts';
import { sessionByKey } from './domain/signin.ts';

/** What the cookies are called. */
export interface CookieNames {
  session: string;
  login: string;
}
export function cookieReaders(names: CookieNames) {
  const keysIn = ({ cookies }: FastifyRequest) => ({ session: cookies[names.session], login: cookies[names.login] });
  const sessionIn = (request: FastifyRequest) => sessionByKey(keysIn(request).session);
  const callerIn = (request: FastifyRequest) =>
    callerAt(request.headers.referer, sessionIn(request), keysIn(request).login);
  /** Who sends a file. `page` is the address of the page, which says for which account it was opened. */
  const senderIn = (request: FastifyRequest, page: string) =>
    callerOfPage(page, sessionIn(request), keysIn(request).login);
  return { keysIn, sessionIn, callerIn, senderIn };
}
