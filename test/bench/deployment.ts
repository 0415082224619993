/**
 * Many institutes on one deployment: schools that save in the same seconds through several processes and one PostgreSQL
 * server, a start with the files of 2,000 institutes, and phones that come back after a restart.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { connect } from '../../client/remote/client.ts';
import type { Remote } from '../../client/remote/remote.ts';
import { chatService } from '../../contract/services/chat.ts';
import { courseService } from '../../contract/services/courses.ts';
import { feedService } from '../../contract/services/feed.ts';
import { schoolHome } from '../../contract/services/home.ts';
import { suggestionBox } from '../../contract/services/suggestions.ts';
import { callKey, decodeReply, encodeRequest } from '../../contract/wire.ts';
import { accountsOf } from '../../server/domain/accounts.ts';
import { openAccount } from '../../server/domain/callers.ts';
import { applyInstitute } from '../../server/domain/institutes.ts';
import { sessionByKey, startSession } from '../../server/domain/signin.ts';
import { settings } from '../../server/settings.ts';
import { store } from '../../server/store/store.ts';
import { startServer } from '../fixture.ts';
import { startPostgres, whyNoPostgres } from '../postgres.ts';

type Figure = [name: string, value: number, unit: string];
const firstInstitute = 10_000;
const foundSchool = (index: number) =>
  applyInstitute(
    `number: ${firstInstitute + index}\nname: School ${index}\nkind: school\nbranches:\n  Main:\n    administrators:\n      Rita Paul: ${7_000_000_000 + index}\n`,
  );

const schools = 30;
const suggestionsEach = 5;
/** So many pupils of every school, signed in. */
function enrolPupils(pupils: number) {
  return Array.from({ length: schools }, (_, school) => {
    foundSchool(school);
    return Array.from({ length: pupils }, (_, index) => {
      const remoteOf = String(8_000_000_000 + school * 1000 + index);
      store.run('insert into phone(number) values (?)', remoteOf);
      const person = store.insert('insert into person(phone, first_name) values (?, ?)', remoteOf, `Pupil ${index}`);
      store.insert(
        "insert into account(person, branch, role, since) select ?, id, 'S', 0 from branch where organisation = ?",
        person,
        firstInstitute + school,
      );
      const session = startSession(remoteOf, true);
      const { type, role, loginId: id, loginKey: key } = accountsOf(remoteOf)[0]!;
      return `ovSession=${session}; ovUserLoginKey=${openAccount(sessionByKey(session)!, { type, role, id, key })}`;
    });
  }).flat();
}

/** What a phone asks, as its cookie says whose it is. */
const phone = (url: string, cookie: string) =>
  ({
    async call(path: string, service: string, method: string, args: unknown[]) {
      const answer = await fetch(`${url}${path}/call/plaincall/${service}.${method}.dwr`, {
        method: 'POST',
        headers: { 'Content-Type': 'text/plain', Cookie: cookie, [callKey]: randomUUID() },
        body: encodeRequest([{ service, method, args }], { batchId: 0 }),
      });
      const [reply] = decodeReply(await answer.text(), 0).answers;
      if (!reply || !('result' in reply)) throw new Error(reply?.error.message);
      return reply.result;
    },
  }) as unknown as Remote;
/** What all but one of a hundred took less than. */
const slowestOf99 = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length * 0.99)]!;

async function saveAtOnce(): Promise<Figure[]> {
  const why = whyNoPostgres();
  if (why) {
    console.log(`Many schools on PostgreSQL were not tried: ${why}`);
    return [];
  }
  const { address, stop } = await startPostgres();
  const data = mkdtempSync(join(tmpdir(), 'orvellium-'));
  const environment = { ORVELLIUM_DATABASE: address, ORVELLIUM_DATA: data };
  const servers = [await startServer(environment)];
  settings.database = address;
  store.open(data);
  const cookies = enrolPupils(20);
  store.close();
  settings.database = undefined;
  while (servers.length < 4) servers.push(await startServer(environment));

  const times: number[] = [];
  let failed = 0;
  const began = performance.now();
  await Promise.all(
    cookies.map(async (cookie, index) => {
      const box = connect(suggestionBox, phone(servers[index % servers.length]!.url, cookie));
      for (let n = 0; n < suggestionsEach; n++) {
        const start = performance.now();
        const entry = { entry: undefined };
        await box.addSuggestion({ title: 'Chess club', text: `Number ${n}`, sender: '' }, entry).catch(() => failed++);
        times.push(performance.now() - start);
      }
    }),
  );
  const seconds = (performance.now() - began) / 1000;
  for (const server of servers) await server.end();
  await stop();
  return [
    [`${schools} schools save at once through 4 processes`, times.length / seconds, 'per second'],
    [`${schools} schools save at once: slowest (99 of 100)`, slowestOf99(times), 'ms'],
    [`${schools} schools save at once: failed`, failed, 'calls'],
  ];
}

async function startWithMany(): Promise<Figure[]> {
  const server = await startServer();
  await server.stop();
  store.open(server.data);
  store.transaction(() => {
    for (let index = 0; index < 2000; index++) foundSchool(index);
  });
  store.close();
  const began = performance.now();
  await server.start();
  await fetch(`${server.url}/ping`);
  const time = performance.now() - began;
  await server.end();
  rmSync(server.data, { recursive: true, force: true });
  return [['start of a server with 2,000 institutes', time, 'ms']];
}

/** Milliseconds in which each phone finds a moment to look for news. */
const spread = 25_000;
/** A phone asks for its stream again until it has one: a server takes so many connections at once, and no more. */
async function openStream(url: string, cookie: string): Promise<unknown> {
  const asked = fetch(`${url}/push?topics=Sovall`, { headers: { Cookie: cookie } });
  return asked.catch(() => wait(1000).then(() => openStream(url, cookie)));
}
/** All streams open in the same second. */
async function comeBack(): Promise<Figure[]> {
  const server = await startServer();
  await server.stop();
  store.open(server.data);
  const cookies = enrolPupils(100);
  store.close();
  await server.start();
  const began = performance.now();
  let opened = 0;
  const times: number[] = [];
  await Promise.all(
    cookies.map(async cookie => {
      await openStream(server.url, cookie);
      opened = performance.now() - began;
      await wait(Math.random() * spread);
      const own = phone(server.url, cookie);
      const start = performance.now();
      await Promise.all([
        connect(schoolHome, own).home({ day: '', session: 'null' }),
        connect(feedService, own).dashboard({ part: 'all' }),
        connect(chatService, own).groups(),
        connect(courseService, own).studiedSubjects(),
      ]);
      times.push(performance.now() - start);
    }),
  );
  await server.end();
  const name = `${cookies.length} phones come back after a restart`;
  return [
    [`${name}: all streams open`, opened, 'ms'],
    [`${name}: slowest news (99 of 100)`, slowestOf99(times), 'ms'],
  ];
}

export const bench = async () => [...(await saveAtOnce()), ...(await startWithMany()), ...(await comeBack())];
