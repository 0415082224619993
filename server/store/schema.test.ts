import assert from 'node:assert/strict';
import { test } from 'node:test';
import { steps } from './schema.ts';
import { SqliteDatabase } from './sqlite.ts';

test('whatever refers to a record is found by an index, however large its table is', () => {
  const database = new SqliteDatabase();
  for (const step of Object.values(steps)) database.build(step);
  const tables = database.all("select name from sqlite_master where type = 'table'", []) as { name: string }[];
  const references = tables.flatMap(({ name }) => database.references(name));
  assert.ok(references.length > 200);
  const searched = references.filter(({ name, column }) => {
    const [plan] = database.all(`explain query plan select 1 from ${name} where ${column} = ?`, [1]);
    return !(plan as { detail: string }).detail.startsWith('SEARCH');
  });
  assert.deepEqual(searched, []);
  database.close();
});
