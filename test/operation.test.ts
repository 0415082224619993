import { spawn } from 'node:child_process';
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, startServer, test } from './fixture.ts';

/** What a server says that ends by itself. */
const run = (environment: Record<string, string>) =>
  new Promise<string>(done => {
    const server = spawn(process.execPath, ['dist/server/main.js'], {
      env: { ...process.env, ORVELLIUM_DEMO: 'yes', ...environment },
    });
    let said = '';
    for (const stream of [server.stdout, server.stderr])
      stream.on('data', chunk => {
        said += chunk;
      });
    server.on('close', code => done(`${code} ${said}`));
  });

test('a port and a data folder belong to one server', async () => {
  const server = await startServer();
  const port = new URL(server.url).port;
  expect(await run({ PORT: port, ORVELLIUM_DATA: server.data })).toMatch(/^1 The port \d+ is taken/);
  if (!process.env.ORVELLIUM_DATABASE) {
    expect(await run({ PORT: '0', ORVELLIUM_DATA: server.data })).toMatch(/^1 Another server works with/);
    expect(statSync(join(server.data, 'orvellium.sqlite')).mode & 0o077).toBe(0);
  }
  // The lock goes with a process that was killed.
  await server.stop();
  await server.start();
  await server.end();
});
