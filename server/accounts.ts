/** Serves the addresses for opening an account, for push messages and for logging out. */
import type { FastifyInstance } from 'fastify';
import { orgTypes } from '../contract/records.ts';
import { cookieOptions } from './calls.ts';
import { type CookieNames, cookieReaders } from './cookies.ts';
import { addPhone } from './domain/alerts.ts';
import { openAccount } from './domain/callers.ts';
import { owesTooMuch } from './domain/fees.ts';
import { openStream } from './domain/push.ts';
import { idOfKey } from './domain/secrets.ts';
import { endSession, sessionLife } from './domain/signin.ts';
import { log } from './log.ts';
import { type Phone, pushKey } from './push-service.ts';
import { settings } from './settings.ts';

/** The app's cookies are sent to all its hosts and paths. */
const everywhere = { path: '/', domain: settings.domain };
/**
 * The address that opens an account: "/School/admin/A/ID/ID/KEY" for an administrator of a school. ID is the account's
 * signed id. Installed apps write it twice, so the address has to stay like this.
 */
interface LoginAddress {
  Params: { context: string; role: string; id: string; sameId: string; key: string };
}

export async function serveAccounts(server: FastifyInstance, cookies: CookieNames) {
  const { keysIn, sessionIn } = cookieReaders(cookies);
  server.get<LoginAddress>('/:context/admin/:role/:id/:sameId/:key', async (request, reply) => {
    const { context, role, id: loginId, key: loginKey } = request.params;
    const type = { School: orgTypes.school, Coaching: orgTypes.coaching }[context];
    const session = sessionIn(request);
    const keys = keysIn(request);
    // If this account is open already, it keeps its key, `keys.login`.
    const accountKey = type && session && openAccount(session, { type, role, loginId, loginKey }, keys.login);
    if (!accountKey) {
      log('refused', { where: 'login' });
      return reply.code(403).type('text/plain').send('This account can not be opened. Please refresh your accounts.');
    }
    // The cookies last for another year, so people who open an account once a year stay signed in. The answer
    // "dues" limits a student to the Activity page, which has the fees.
    return reply
      .setCookie(cookies.session, keys.session!, cookieOptions(request))
      .setCookie(cookies.login, accountKey, { ...everywhere, sameSite: 'lax', maxAge: sessionLife / 1000 })
      .header('Cache-Control', 'no-store')
      .type('text/plain')
      .send(owesTooMuch(Number(idOfKey('account', loginId))) ? 'dues' : 'ok');
  });

  server.get<{ Querystring: { topics?: string | string[] } }>('/push', (request, reply) => {
    const session = sessionIn(request);
    // With any other status the browser would go on asking for the stream.
    if (!session) return reply.code(204).send();
    // An address can have several parameters `topics`, and each can have several topics joined by ",".
    const topics = [request.query.topics ?? []].flat().join(',').split(',');
    openStream(session, topics, reply);
  });

  // To get notifications while the app is closed, a phone subscribes at its browser's push service with the server's
  // key, and then posts the address that it got there.
  server.get('/push/key', async () => pushKey());
  const shortText = { type: 'string', maxLength: 1000 };
  // Without a list of `properties`, the rule in `additionalProperties` is for all of them.
  const phoneSchema = { type: 'object', required: ['address', 'key', 'secret'], additionalProperties: shortText };
  server.post<{ Body: Phone }>('/push', { schema: { body: phoneSchema } }, async (request, reply) => {
    const session = sessionIn(request);
    return reply.code(session && addPhone(session, request.body) ? 204 : 403).send();
  });

  server.post('/logout', async (request, reply) => {
    const session = sessionIn(request);
    if (session) endSession(session);
    // The browser has cached the files that it showed. The next person at this computer must not find them there.
    return reply
      .clearCookie(cookies.session, everywhere)
      .clearCookie(cookies.login, everywhere)
      .header('Clear-Site-Data', '"cache"')
      .code(204)
      .send();
  });
}
