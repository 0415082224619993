/** For tests that keep something on a PostgreSQL server: a new database beside the one that they were given. */
import { randomBytes } from 'node:crypto';
import { settings } from '../settings.ts';
import { PostgresDatabase } from './postgres.ts';

/** Answers its address, or nothing where the tests run on SQLite. */
export function newDatabase() {
  if (!settings.database) return undefined;
  const name = `test_${randomBytes(8).toString('hex')}`;
  const given = new PostgresDatabase(settings.database);
  given.run(`create database ${name}`, []);
  given.close();
  const address = new URL(settings.database);
  address.pathname = name;
  return address.href;
}
