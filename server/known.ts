/** Who sent a request, as its cookies say: the app's, or those of the portal, which has a session of its own. */
import type { FastifyRequest } from 'fastify';
import { callerAt } from './domain/accounts.ts';
import { sessionByKey } from './domain/signin.ts';

/** What the cookies are called. */
export interface Cookies {
  session: string;
  login: string;
}
export function knownBy(names: Cookies) {
  const keysIn = ({ cookies }: FastifyRequest) => ({ session: cookies[names.session], login: cookies[names.login] });
  const sessionIn = (request: FastifyRequest) => sessionByKey(keysIn(request).session);
  const callerIn = (request: FastifyRequest, login = keysIn(request).login) =>
    callerAt(request.headers.referer, sessionIn(request), login);
  return { keysIn, sessionIn, callerIn };
}
