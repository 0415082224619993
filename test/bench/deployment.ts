/**
 * Measures a deployment with many institutes: schools that save at the same time through several server processes, the
 * start of a server with 2,000 institutes, and phones that connect again after a restart.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { connect, unwritten } from '../../client/remote/client.ts';
import type { Remote } from '../../client/remote/remote.ts';
import { roles } from '../../contract/records.ts';
import { chatService } from '../../contract/services/chat.ts';
import { courseService } from '../../contract/services/courses.ts';
import { feedService } from '../../contract/services/feed.ts';
import { noneChosen, schoolHome } from '../../contract/services/home.ts';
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
/** The number of the first school. The others have the numbers after it. */
const firstInstitute = 10_000;
/** Adds a school with one branch and an administrator. The first school has the index 0. */
const createSchool = (index: number) =>
  applyInstitute(`
number: ${firstInstitute + index}
name: School ${index}
kind: school
branches:
  Main:
    administrators:
      Rita Paul: ${7_000_000_000 + index}
`);

const schools = 30;
/** How many suggestions each pupil sends. */
const suggestionsEach = 5;
/** Adds all schools with their pupils, and signs the pupils in. Returns the cookies of each pupil. */
function enrolPupils(pupilsInSchool: number) {
  return Array.from({ length: schools }, (_, school) => {
    createSchool(school);
    return Array.from({ length: pupilsInSchool }, (_, index) => {
      const phone = String(8_000_000_000 + school * 1000 + index);
      store.run('insert into phone(number) values (?)', phone);
      const person = store.insert('insert into person(phone, first_name) values (?, ?)', phone, `Pupil ${index}`);
      store.insert(
        `insert into account(person, branch, role, since)
         select ?, id, '${roles.student}', 0 from branch where organisation = ?`,
        person,
        firstInstitute + school,
      );
      const session = startSession(phone, { byOtp: true });
      const [account] = accountsOf(phone);
      return `ovSession=${session}; ovUserLoginKey=${openAccount(sessionByKey(session)!, account!)}`;
    });
  }).flat();
}

/** Calls the server as the phone with these cookies. */
const remoteOf = (url: string, cookie: string) =>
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
/** The time within which 99 of 100 calls were answered. */
const percentile99 = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length * 0.99)]!;

/** How many server processes share the PostgreSQL database. */
const processes = 4;
/** All pupils of 30 schools send suggestions at the same time. */
async function saveAtOnce(): Promise<Figure[]> {
  const why = whyNoPostgres();
  if (why) {
    console.log(`Many schools on PostgreSQL were not tried: ${why}`);
    return [];
  }
  const { address, stop } = await startPostgres();
  const data = mkdtempSync(join(tmpdir(), 'orvellium-'));
  const environment = { ORVELLIUM_DATABASE: address, ORVELLIUM_DATA: data };
  // The first server adds the demo, which it would not do in a database that already has schools.
  const servers = [await startServer(environment)];
  settings.database = address;
  store.open(data);
  const cookies = enrolPupils(20);
  store.close();
  // The other measurements use SQLite.
  settings.database = undefined;
  while (servers.length < processes) servers.push(await startServer(environment));

  const times: number[] = [];
  let failed = 0;
  const began = performance.now();
  await Promise.all(
    cookies.map(async (cookie, index) => {
      const box = connect(suggestionBox, remoteOf(servers[index % servers.length]!.url, cookie));
      for (let n = 0; n < suggestionsEach; n++) {
        const start = performance.now();
        const suggestion = { title: 'Chess club', text: `Number ${n}`, sender: '' };
        await box.addSuggestion(suggestion, unwritten).catch(() => failed++);
        times.push(performance.now() - start);
      }
    }),
  );
  const seconds = (performance.now() - began) / 1000;
  for (const server of servers) await server.remove();
  await stop();
  rmSync(data, { recursive: true, force: true });
  return [
    [`${schools} schools save at once through ${processes} processes`, times.length / seconds, 'per second'],
    [`${schools} schools save at once: slowest (99 of 100)`, percentile99(times), 'ms'],
    [`${schools} schools save at once: failed`, failed, 'calls'],
  ];
}

/** How long a server with 2,000 institutes takes to start and answer. */
async function startWithMany(): Promise<Figure[]> {
  // The server is started once before, so that adding the demo doesn't count.
  const server = await startServer();
  await server.stop();
  store.open(server.data);
  store.transaction(() => {
    for (let index = 0; index < 2000; index++) createSchool(index);
  });
  store.close();
  const began = performance.now();
  await server.start();
  await fetch(`${server.url}/ping`);
  const time = performance.now() - began;
  await server.remove();
  return [['start of a server with 2,000 institutes', time, 'ms']];
}

/** Within this time after a restart each phone looks for news, at a random moment. */
const spreadMs = 25_000;
/**
 * Opens the stream of a phone for "Sovall", the topic to which all phones listen. The server refuses connections when
 * too many come at once, so the phone tries again.
 */
async function openStream(url: string, cookie: string): Promise<unknown> {
  const stream = fetch(`${url}/push?topics=Sovall`, { headers: { Cookie: cookie } });
  return stream.catch(() => wait(1000).then(() => openStream(url, cookie)));
}
/** All phones open their streams at once after a restart, and then look for news. */
async function comeBack(): Promise<Figure[]> {
  const server = await startServer();
  await server.stop();
  store.open(server.data);
  const cookies = enrolPupils(100);
  store.close();
  await server.start();
  const began = performance.now();
  /** The time until the last phone had its stream, in milliseconds. */
  let allOpenAfter = 0;
  const times: number[] = [];
  await Promise.all(
    cookies.map(async cookie => {
      await openStream(server.url, cookie);
      allOpenAfter = performance.now() - began;
      await wait(Math.random() * spreadMs);
      const remote = remoteOf(server.url, cookie);
      const start = performance.now();
      // Without a day, the home is that of today.
      await Promise.all([
        connect(schoolHome, remote).home({ day: '', session: noneChosen }),
        connect(feedService, remote).dashboard({ part: 'all' }),
        connect(chatService, remote).groups(),
        connect(courseService, remote).studiedSubjects(),
      ]);
      times.push(performance.now() - start);
    }),
  );
  await server.remove();
  const name = `${cookies.length} phones come back after a restart`;
  return [
    [`${name}: all streams open`, allOpenAfter, 'ms'],
    [`${name}: slowest news (99 of 100)`, percentile99(times), 'ms'],
  ];
}

export const bench = async () => [...(await saveAtOnce()), ...(await startWithMany()), ...(await comeBack())];
