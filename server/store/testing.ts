/** For tests that run on PostgreSQL: creates databases on the server that `ORVELLIUM_DATABASE` names. */
import { randomBytes } from 'node:crypto';
import { settings } from '../settings.ts';
import { PostgresDatabase } from './postgres.ts';

/** Creates an empty database and returns its address. Returns undefined where the tests run on SQLite. */
export function newDatabase() {
  if (!settings.database) return undefined;
  const name = `test_${randomBytes(8).toString('hex')}`;
  const server = new PostgresDatabase(settings.database);
  server.run(`create database ${name}`, []);
  server.close();
  const address = new URL(settings.database);
  address.pathname = name;
  return address.href;
}
