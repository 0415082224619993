import assert from 'node:assert/strict';
import { afterEach, before, test } from 'node:test';
import cookies from '@fastify/cookie';
import fastify from 'fastify';
import { serveAccounts } from './accounts.ts';
import { now, setClock } from './domain/clock.ts';
import { sessionLife } from './domain/signin.ts';
import { actAs, demoPhones, openDemo } from './testing.ts';

before(openDemo);
afterEach(() => setClock(Date.now()));

test('a phone stays signed in for as long as an account is opened there once a year', async () => {
  const server = fastify();
  await server.register(cookies);
  await serveAccounts(server, { session: 'session', login: 'login' });
  const { account, sender } = actAs(demoPhones.meera);
  const { role, loginId, loginKey } = account;
  // The app's pages send the login's id twice.
  const address = `/School/admin/${role}/${loginId}/${loginId}/${loginKey}`;
  /** Opens the account after `time` milliseconds, and returns the cookies that the server sets. */
  const openAfter = async (time: number) => {
    setClock(now() + time);
    const { session = '', login = '' } = sender;
    const answer = await server.inject({ url: address, cookies: { session, login } });
    return answer.cookies.map(({ name, value, maxAge }) => [name, value, maxAge]);
  };
  // The server has to set both cookies again, because the browser deletes each when its time is over.
  const bothCookies = [
    ['session', sender.session, sessionLife / 1000],
    ['login', sender.login, sessionLife / 1000],
  ];
  for (let year = 0; year < 3; year++) assert.deepEqual(await openAfter(0.9 * sessionLife), bothCookies);
  // For a whole year nobody has opened an account, so the phone is signed out.
  assert.deepEqual(await openAfter(sessionLife), []);
  await server.close();
});
